#pragma once

#include "gui/controls/dialogs/LitDialog.h"

#include "platform/WindowHold.h"

class QLabel;
class QPrinter;

/// Says what is being printed where, and lets the user cancel. Other windows take no input while it
/// is shown.
class CLitDlgPrinting : public CLitDialog {
public:
    enum Control { ID_DOCUMENT = 201, ID_PRINTER = 202, ID_PORT = 203, ID_PAGE = 204 };

    CLitDlgPrinting(const QPrinter& printer, QWidget* parent);

    void SetPage(int page);
    /// Handles waiting events; false once the user has cancelled.
    bool MayContinue();

private:
    const platform::WindowHold m_hold;
    QLabel* m_pPage = nullptr; // a child
};
