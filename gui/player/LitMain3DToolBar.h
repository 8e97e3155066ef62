#pragma once

#include "gui/controls/frame/LitToolBar.h"

/// The main 3D toolbar: one of its buttons lists the document's views.
class CLitPWMain3DToolBar : public CLitToolBar {
public:
    CLitPWMain3DToolBar(CLitCommands& commands, QWidget* parent);

    bool LoadDropDownMenu(int command, int menu, CLitMenu& popup) override;
};
