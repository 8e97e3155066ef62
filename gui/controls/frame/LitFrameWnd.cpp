/*
 * Joins a main window with a command target: its CLitCommands sends each command and each question
 * for a state to OnCmdMsg. Full screen changes in two steps: ToggleFullScreen first asks the
 * window manager, and changeEvent calls it again once the window has really changed, which flips
 * m_bFullScreen. Context menus are built afresh by createPopupMenu from what SetContextMenu has
 * noted.
 */
#include "gui/controls/frame/LitFrameWnd.h"

#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/frame/LitWidgetDrag.h"
#include "platform/FullScreen.h"
#include "platform/WindowHold.h"

#include <QContextMenuEvent>

#include <memory>

CLitFrameWnd::CLitFrameWnd()
    : m_commands(this,
                 [this](int command, CLitUICommand* state) { return OnCmdMsg(command, state); }) {
    LitTakeBackWidgetDrags();
}

CLitFrameWnd::~CLitFrameWnd() = default;

CLitFrameWnd* CLitFrameWnd::FindAbove(const QWidget* widget) {
    // Begins with the parent, so a frame that is passed in doesn't find itself. The widget mustn't
    // be null.
    for (QWidget* above = widget->parentWidget(); above; above = above->parentWidget())
        if (auto* const frame = dynamic_cast<CLitFrameWnd*>(above)) return frame;
    return nullptr;
}

void CLitFrameWnd::ToggleFullScreen() {
    if (!AskForFullScreen()) m_bFullScreen = !m_bFullScreen;
}

void CLitFrameWnd::changeEvent(QEvent* event) {
    QMainWindow::changeEvent(event);
    // Minimizing and maximizing send this event too; only a difference from the noted mode counts
    // as a switch.
    if (event->type() == QEvent::WindowStateChange && isFullScreen() != m_bFullScreen)
        ToggleFullScreen();
}

bool CLitFrameWnd::AskForFullScreen() {
    // If window and flag differ, the window has changed already and only the flag has to follow.
    // Asking again here would send it back to the old mode.
    if (isFullScreen() != m_bFullScreen) return false;
    platform::askForFullScreen(*this, !m_bFullScreen);
    return true;
}

void CLitFrameWnd::SetContextMenu(int menu, int position, int withoutCommand) {
    m_nContextMenu = menu;
    m_nContextPosition = position;
    m_nContextWithout = withoutCommand;
}

bool CLitFrameWnd::ShowContextMenu(const QPoint& globalPosition) {
    const std::unique_ptr<QMenu> menu(createPopupMenu());
    if (!menu) return false;
    const platform::WindowHold hold(this);
    menu->exec(globalPosition);
    return true;
}

QMenu* CLitFrameWnd::createPopupMenu() {
    const LitMenuItems& menus =
        m_nContextMenu < 0 ? LitMenuItems() : GetMenuResource(m_nContextMenu);
    // Without SetContextMenu the menu is -1 and the list empty, so every position fails and no
    // menu is shown.
    if (m_nContextPosition < 0 || std::size_t(m_nContextPosition) >= menus.size()) return nullptr;
    LitMenuItems items = menus[m_nContextPosition].m_items;
    // Works on a copy, since the resource is shared. Taking out a command may leave two separators
    // side by side or one at an end, hence the cleaning afterwards.
    std::erase_if(items,
                  [this](const LitMenuItem& item) { return item.m_nId == m_nContextWithout; });
    CleanSeparators(items);
    auto* const menu = new CLitMenu(m_commands, this);
    menu->AddItems(items);
    return menu;
}

void CLitFrameWnd::contextMenuEvent(QContextMenuEvent* event) {
    if (ShowContextMenu(event->globalPos())) event->accept();
}
