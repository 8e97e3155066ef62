#pragma once

#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitCommandTarget.h"

#include <QMainWindow>

/// Main window with menus, toolbars and panes: sends commands on their way, goes to full screen and
/// back, and shows one context menu wherever bars are docked.
class CLitFrameWnd : public QMainWindow, public CLitCommandTarget {
public:
    CLitFrameWnd();
    ~CLitFrameWnd() override;

    /// The frame to which a window belongs, also while its bar floats; null without one.
    static CLitFrameWnd* FindAbove(const QWidget* widget);

    CLitCommands& GetCommands() { return m_commands; }

    /// Full screen is without title bar, and comes back exactly as the window was. The window
    /// manager begins and ends it, also by keys and menus of its own; bars and panes follow when it
    /// has.
    /// @{
    bool IsFullScreenMode() const { return m_bFullScreen; }
    virtual void ToggleFullScreen();
    /// @}

    /// Of bars and of the places where they dock: the submenu at a position of a menu, without one
    /// of its commands.
    void SetContextMenu(int menu, int position = 0, int withoutCommand = -1);
    /// False when there is none.
    bool ShowContextMenu(const QPoint& globalPosition);

    QMenu* createPopupMenu() override;

protected:
    /// Whether the window manager is asked for the other mode. Once the window has changed,
    /// ToggleFullScreen comes again, and this is false.
    virtual bool AskForFullScreen();
    void changeEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    bool m_bFullScreen = false;

private:
    CLitCommands m_commands;
    int m_nContextMenu = -1;
    int m_nContextPosition = 0;
    int m_nContextWithout = -1;
};
