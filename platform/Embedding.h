#pragma once

#include <QPointer>
#include <QRect>
#include <QWidget>
#include <QWindow>

#include <cstdint>
#include <memory>
#include <optional>

class QApplication;

namespace platform {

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
    /// The window system doesn't do that for a click into a part of somebody's window.
    void takeKeyboard();
    /// The widget has the keyboard, or something in it, or a window that it has opened.
    bool hasKeyboard() const;
    /// Keeps a window that the widget opens above the host's window. To be called when it is shown.
    void addDialog(QWidget& dialog);
    /// When a window of the widget's that has the keyboard is hidden: the window system passes the
    /// keyboard on to the host's window, from where the widget takes it.
    void expectKeyboard();

    /// Nothing when there is no such window.
    static std::optional<QSize> sizeOf(std::uintptr_t host);

private:
    /// Notices when the host's window gets the keyboard.
    class KeyboardWatch;

    explicit Embedding(QWidget& widget);
    void giveKeyboard(const QWindow& window);
    void findHostTop();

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
    /// Had the keyboard before the widget opened a window.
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
