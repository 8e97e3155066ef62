#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitFileDialog.h"

/// Save Image As: asks for the name, and lets the user set the image's anti-aliasing.
class CLitDlgSaveImage : public CLitFileDialog, public CLitVornicHandler {
public:
    CLitDlgSaveImage(const QString& proposedPath, QWidget* owner);

protected:
    void OnInitDialog(QFileDialog& dialog) override;
};
