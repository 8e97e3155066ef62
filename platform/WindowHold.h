#pragma once

#include <QPointer>
#include <QWidget>

namespace platform {

/// Keeps what a window shows while code of that window waits for the user in an event loop of its
/// own, in a dialog or a menu, and then goes on with it. User-interface thread only.
class WindowHold {
public:
    /// Any widget of the window, or a parent that it shares with others, whose windows are then
    /// held too. Null holds all windows.
    explicit WindowHold(const QWidget* user);
    ~WindowHold();
    WindowHold(const WindowHold&) = delete;
    WindowHold& operator=(const WindowHold&) = delete;

    static bool isOn(const QWidget& window);

private:
    const bool m_isForAll;
    /// Null again once the widget is gone: its window is too.
    const QPointer<const QWidget> m_user;
};

} // namespace platform
