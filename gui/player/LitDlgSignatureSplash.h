#pragma once

#include "gui/controls/dialogs/LitDialog.h"

/// The picture and the terms of a signed document, shown when it has been opened.
class CLitDlgSignatureSplash : public CLitDialog {
public:
    enum Control { ID_PICTURE = 13500, ID_AGREEMENT = 13665 };

    /// Unless it `asks` whether the user agrees, it has only an OK button.
    CLitDlgSignatureSplash(const QString& picturePath, const QString& agreement, bool asks,
                           QWidget* parent = nullptr);
};
