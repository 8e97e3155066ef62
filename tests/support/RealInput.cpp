#include "tests/support/RealInput.h"

#include <QAbstractNativeEventFilter>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QThread>
#include <QWidget>
#include <QWindow>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

#include <xcb/xcb.h>

bool waitFor(const std::function<bool()>& condition) {
    QElapsedTimer timer;
    timer.start();
    while (!condition()) {
        if (timer.elapsed() > 60'000) return false; // however busy the machine is
        runEvents(5);
    }
    return true;
}

void runEvents(int milliseconds) {
    // On a busy machine the time may pass without the program: it gets some rounds in any case.
    constexpr int LONGEST_ROUND = 10;
    QElapsedTimer timer;
    timer.start();
    for (int round = 0; round * LONGEST_ROUND < milliseconds || timer.elapsed() < milliseconds;
         ++round) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
        QThread::msleep(1); // leaves the processor to whoever is waited for
    }
}

bool showActive(QWidget& window) {
    window.show();
    return waitFor([&] {
        if (window.isActiveWindow()) return true;
        window.activateWindow(); // a window manager that is busy placing it may overhear the first
        runEvents(20);
        return false;
    });
}

namespace {

/// Sees when the program has read all that the X server told it before the window manager answered
/// a question. Each press of a button goes to the window manager first, and what the mouse does
/// next waits meanwhile.
class Mark : QAbstractNativeEventFilter {
public:
    Mark() {
        m_window.create();
        QCoreApplication::instance()->installNativeEventFilter(this);
    }
    void send() {
        m_isSeen = false;
        xcb_client_message_event_t question{};
        question.response_type = XCB_CLIENT_MESSAGE;
        question.format = 32;
        question.window = xcb_window_t(m_window.winId());
        question.type = getAtom("_NET_REQUEST_FRAME_EXTENTS");
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(getServer())).data->root;
        xcb_send_event(getServer(), false, root,
                       XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                       reinterpret_cast<const char*>(&question));
        xcb_flush(getServer());
    }
    bool isSeen() const { return m_isSeen; }

private:
    static xcb_connection_t* getServer() {
        return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    }
    static xcb_atom_t getAtom(const std::string& name) {
        const auto question =
            xcb_intern_atom(getServer(), false, std::uint16_t(name.size()), name.c_str());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
            xcb_intern_atom_reply(getServer(), question, nullptr), &std::free);
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        const auto* const event = static_cast<const xcb_property_notify_event_t*>(message);
        m_isSeen |= (event->response_type & 0x7f) == XCB_PROPERTY_NOTIFY &&
                    event->window == m_window.winId() && event->atom == m_answer;
        return false;
    }

    QWindow m_window;
    const xcb_atom_t m_answer = getAtom("_NET_FRAME_EXTENTS");
    bool m_isSeen = false;
};

int countPresses(const QStringList& arguments) {
    int presses = 0;
    for (qsizetype i = 0; i < arguments.size(); ++i)
        if (arguments[i] == "--repeat")
            presses += arguments.value(i + 1).toInt();
        else if (arguments[i] == "click" || arguments[i] == "mousedown")
            ++presses;
    return presses;
}

} // namespace

bool sendAndHandle(const QStringList& arguments) {
    if (QProcess::execute("xdotool", arguments) != 0) return false;
    Mark mark;
    bool handled = true;
    for (int asked = 0; asked <= countPresses(arguments) && handled; ++asked) {
        mark.send();
        handled = waitFor([&] { return mark.isSeen(); });
    }
    runEvents(30); // what follows from it
    return handled;
}

QStringList toCommands(const QWidget& window, const QStringList& actions) {
    QStringList arguments;
    for (const QString& action : actions) {
        if (action.startsWith("at ")) {
            const QStringList place = action.mid(3).split(',');
            arguments += {"mousemove", "--window", QString::number(window.winId()), place.value(0),
                          place.value(1)};
        } else if (&action == &actions.back() && action.startsWith("click ") &&
                   !action.contains("--")) {
            // Else xdotool rests for a tenth of a second after it. What comes next needs that: a
            // pointer that goes elsewhere doesn't wait until the window manager has passed the
            // click on, and would take it along.
            arguments += {"click", "--delay", "0", action.mid(6)};
        } else {
            arguments += action.split(' ');
        }
    }
    return arguments;
}

bool sendInput(const QWidget& window, const QStringList& actions) {
    return QProcess::execute("xdotool", toCommands(window, actions)) == 0;
}
