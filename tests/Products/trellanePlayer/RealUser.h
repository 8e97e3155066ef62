#pragma once

#include <QElapsedTimer>
#include <QPoint>
#include <QStringList>

#include <functional>
#include <utility>

class QWidget;

/// Somebody at the mouse and the keys of this program, who sends real events through the X server.
/// Acts on a thread of its own, so that whatever waits for events (dialogs, menus, animations) gets
/// them, and looks at the program only between its events.
class RealUser {
public:
    /// Runs the event loop until `act` has returned. Dialogs are shown, for the user to answer.
    static void Run(const std::function<void(RealUser&)>& act);

    /// Commands of xdotool in turn, such as "key ctrl+o" or "sleep 0.1".
    void Do(const QStringList& commands);
    void Type(const QString& text);

    /// Runs `look` on the thread of the windows and answers what it finds.
    template <class Look>
    auto See(Look look) {
        if constexpr (std::is_void_v<decltype(look())>) {
            RunThere(look);
        } else {
            decltype(look()) found{};
            RunThere([&] { found = look(); });
            return found;
        }
    }
    /// False when it doesn't hold within a minute.
    bool WaitUntil(const std::function<bool()>& condition);

    /// Returns when the window manager has done what it had to do, such as finding another window
    /// for the keyboard after a dialog. `window` is any that it manages.
    void WaitForWindowManager(const QWidget& window);

    /// Places are pixels of the screen.
    /// @{
    /// In the middle of the widget, or that far from it.
    QPoint FindPlace(QWidget* widget, QPoint fromCenter = {});
    void Click(QPoint place, int button = 1);
    void DoubleClick(QPoint place);
    /// In small steps, and resting at the end, so that nothing is thrown. `keys` are held.
    void Drag(QPoint from, QPoint to, int button, const QString& keys = {});
    /// @}

    /// Clicks through menus by what they say: {"Camera", "Zoom Fit All"}.
    bool Choose(const QStringList& captions);

    /// Writes what the screen shows to the folder that LIT_PICTURES names, if any.
    void TakePicture(const QString& name);

private:
    static void RunThere(const std::function<void()>& look);

    /// Commands that begin by pressing a button there.
    void Press(QPoint place, const QStringList& commands);

    QElapsedTimer m_sincePress;
    QPoint m_pressed;
    int m_nPictures = 0;
};
