#pragma once

#include "gui/controls/dialogs/LitDialog.h"

#include <QUrl>

/// Says that the XML parser can't be used, with a link to its installer if there is an address.
class CLitDlgMSXMLError : public CLitDialog {
public:
    enum Control { ID_PROBLEM = 13500, ID_LINK = 13501, ID_RESTART = 13502 };

    explicit CLitDlgMSXMLError(const QUrl& installer = {}, QWidget* parent = nullptr);
};
