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

    /// Full screen is without title bar, and comes back exactly as the window was.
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
    /// Gives the window the place that the present mode asks for.
    virtual void RestorePlacement();
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    bool m_bFullScreen = false;

private:
    CLitCommands m_commands;
    Qt::WindowStates m_savedState;
    /// Full screen has begun, not only been asked for.
    bool m_bFillsScreen = false;
    int m_nContextMenu = -1;
    int m_nContextPosition = 0;
    int m_nContextWithout = -1;
};
