#pragma once

#include <QList>
#include <QPointer>
#include <QRect>
#include <QWidget>
#include <QWindow>

#include <cstdint>
#include <memory>
#include <optional>

class QApplication;

namespace platform {

/// Where there is none, nobody gives the keyboard to windows that open.
bool hasWindowManager();

/// A widget of ours inside a window of another program, or of another part of this one. Windows are
/// known by the window system's number, places and sizes are in its pixels.
class Embedding {
public:
    /// Shows the widget at this place in the host's window. Null when there is no such window.
    static std::unique_ptr<Embedding> create(QWidget& widget, std::uintptr_t host,
                                             const QRect& place);
    ~Embedding();
    Embedding(const Embedding&) = delete;
    Embedding& operator=(const Embedding&) = delete;

    /// Hides the widget and takes it out: the host may destroy its window now. Windows that the
    /// widget opens later lie where it was, and above the host's window while that is there.
    void leave();
    bool isInHost() const { return m_isInHost; }

    void setPlace(const QRect& place);
    /// For a click into this window or widget, if that is in the host: the window system gives the
    /// keyboard only to whole windows, and the toolkit takes it for given.
    void takeKeyboard(const QObject& clicked);
    /// The widget has the keyboard, or something in it, or a window that it has opened.
    bool hasKeyboard() const;
    /// Keeps a window that the widget opens above the host's window. To be called when it is shown.
    void addDialog(QWidget& dialog);
    /// When a window of the widget's that has the keyboard is hidden: the window system passes the
    /// keyboard on to the host's window, from where the widget takes it if it had it before.
    /// Without a window manager it takes it at once.
    void expectKeyboard();

    /// Nothing when there is no such window.
    static std::optional<QSize> sizeOf(std::uintptr_t host);

private:
    /// Notices who gets the keyboard.
    class KeyboardWatch;

    explicit Embedding(QWidget& widget);
    /// Nothing of these is for a host that is a widget.
    /// @{
    void watchKeyboard();
    void giveKeyboard(const QWindow& window);
    /// The widget's window, and those in it.
    QList<QWindow*> getWindows() const;
    QWindow* findWindow(std::uintptr_t id) const;
    /// The window system sends keys to what lies under the pointer, if that is anywhere in the
    /// window that has the keyboard. While the host has it, the widget's windows don't ask for
    /// keys, so that the host gets them.
    void askForKeys(bool on);
    void followKeyboard();
    /// The widget has lost the keyboard, to the host or to another program.
    void onLeft();
    /// This window has the keyboard, and another program or a dialog had it before.
    void onCameBack(std::uintptr_t id, bool isExpected);
    void findHostTop();
    /// @}

    QPointer<QWidget> m_widget;
    bool m_isInHost = true;
    /// On the desktop, once the host is left.
    QPoint m_formerPlace;
    /// The host's window, if it is a widget that was left.
    QPointer<QWidget> m_widgetTop;
    /// Stands for a window that another program owns; null when the host is a widget.
    std::unique_ptr<QWindow> m_host;
    /// The same for the window that has the host's title and border.
    std::unique_ptr<QWindow> m_hostTop;
    /// Had the keyboard last, if the host hasn't taken it since.
    QPointer<QWindow> m_receiver;
    std::unique_ptr<KeyboardWatch> m_watch;
};

/// False while it, or a window around it, is hidden or minimised, also if that is a host's.
bool isSeen(const QWindow& window);

/// The application object of a guest in a process that has none. The process keeps its locale and
/// its handling of X errors. On the thread that runs its event loop.
std::unique_ptr<QApplication> makeGuestApplication();

/// Says that this widget is ours in a program that belongs to somebody else.
void addGuest(QWidget& widget);
/// False for what goes to windows of the host program. Without guests the whole program is ours.
bool isOurs(const QObject& receiver, const QEvent& event);

} // namespace platform
