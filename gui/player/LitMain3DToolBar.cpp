/*
 * Fills the drop-down of the view button from the frame's 3D view and leaves other drop-downs to
 * the base toolbar.
 */
#include "gui/player/LitMain3DToolBar.h"

#include "engine/commands/LitCommandIds.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"

CLitPWMain3DToolBar::CLitPWMain3DToolBar(CLitCommands& commands, QWidget* parent)
    : CLitToolBar(commands, parent) {
    // The buttons of playback stand as their arrows point.
    setLayoutDirection(Qt::LeftToRight);
}

bool CLitPWMain3DToolBar::LoadDropDownMenu(int command, int menu, CLitMenu& popup) {
    if (command != COMMAND_CHOOSE_VIEW) return CLitToolBar::LoadDropDownMenu(command, menu, popup);
    const auto* const frame = dynamic_cast<CLitPWFrameWnd*>(CLitFrameWnd::FindAbove(this));
    // Without a frame or a view the result is false, as there is nothing to list the views from.
    return frame && frame->GetView() && frame->GetView()->FillViewsMenu(popup);
}
