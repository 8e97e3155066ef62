#include "tests/support/RealInput.h"

#include <QAbstractNativeEventFilter>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QThread>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <utility>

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
    const auto isActive = [&window] { return window.isActiveWindow(); };
    const bool wasActive = waitFor([&] {
        if (isActive()) return true;
        window.activateWindow(); // a window manager that is busy placing it may overhear the first
        runEvents(20);
        return false;
    });
    // It may take the keyboard away and give it back for each time that it was asked.
    if (!wasActive || !waitForWindowManager(2)) return false;
    runEvents();
    return waitFor(isActive);
}

namespace {

const xcb_screen_t& getScreen(xcb_connection_t* server) {
    return *xcb_setup_roots_iterator(xcb_get_setup(server)).data;
}

xcb_atom_t getAtom(xcb_connection_t* server, const std::string& name) {
    const auto question = xcb_intern_atom(server, false, std::uint16_t(name.size()), name.c_str());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(server, question, nullptr), &std::free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

/// The window manager answers by a property of the window.
void askWindowManager(xcb_connection_t* server, xcb_window_t window) {
    xcb_client_message_event_t question{};
    question.response_type = XCB_CLIENT_MESSAGE;
    question.format = 32;
    question.window = window;
    question.type = getAtom(server, "_NET_REQUEST_FRAME_EXTENTS");
    xcb_send_event(server, false, getScreen(server).root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&question));
    xcb_flush(server);
}

bool isAnswer(const void* message, xcb_window_t window, xcb_atom_t answer) {
    const auto* const event = static_cast<const xcb_property_notify_event_t*>(message);
    return (event->response_type & 0x7f) == XCB_PROPERTY_NOTIFY && event->window == window &&
           event->atom == answer;
}

/// Sees when the program has read all that the X server told it before the window manager answered
/// a question.
class Mark : QAbstractNativeEventFilter {
public:
    Mark() {
        m_window.create();
        QCoreApplication::instance()->installNativeEventFilter(this);
        askWindowManager(getServer(), xcb_window_t(m_window.winId()));
    }
    bool isSeen() const { return m_isSeen; }

private:
    static xcb_connection_t* getServer() {
        return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    }
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        m_isSeen |= isAnswer(message, xcb_window_t(m_window.winId()), m_answer);
        return false;
    }

    QWindow m_window;
    const xcb_atom_t m_answer = getAtom(getServer(), "_NET_FRAME_EXTENTS");
    bool m_isSeen = false;
};

/// Each press of a button ends a part, with its options and its button.
QList<QStringList> splitAfterPresses(const QStringList& commands) {
    QList<QStringList> parts{{}};
    bool isPress = false, isOption = false;
    for (const QString& word : commands) {
        parts.back() << word;
        const bool isValue = std::exchange(isOption, word.startsWith("--"));
        if (word == "click" || word == "mousedown") {
            isPress = true;
        } else if (isPress && !isOption && !isValue) {
            isPress = false;
            parts.emplace_back();
        }
    }
    if (parts.back().isEmpty()) parts.pop_back();
    return parts;
}

} // namespace

bool waitForWindowManager(int rounds) {
    // By a connection of its own: the program's events stay where they are.
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> connection(
        xcb_connect(nullptr, nullptr), &xcb_disconnect);
    xcb_connection_t* const server = connection.get();
    if (xcb_connection_has_error(server)) return false;
    const xcb_window_t window = xcb_generate_id(server);
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(server, XCB_COPY_FROM_PARENT, window, getScreen(server).root, 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK,
                      &events);
    const xcb_atom_t answer = getAtom(server, "_NET_FRAME_EXTENTS");
    while (rounds-- > 0) {
        askWindowManager(server, window);
        for (bool isAnswered = false; !isAnswered;) {
            const std::unique_ptr<xcb_generic_event_t, decltype(&std::free)> event(
                xcb_wait_for_event(server), &std::free);
            if (!event) return false;
            isAnswered = isAnswer(event.get(), window, answer);
        }
    }
    return true;
}

bool sendCommands(const QStringList& commands) {
    return std::ranges::all_of(splitAfterPresses(commands), [](const QStringList& part) {
        if (QProcess::execute("xdotool", part) != 0) return false;
        // The window manager gets each press first. What the mouse does next may not wait until it
        // has passed that on, and keys never do.
        const bool isPress = part.contains("click") || part.contains("mousedown");
        const qsizetype repeat = part.indexOf("--repeat");
        return !isPress || waitForWindowManager(repeat < 0 ? 2 : part[repeat + 1].toInt() + 1);
    });
}

bool sendAndHandle(const QStringList& commands) {
    if (!sendCommands(commands)) return false;
    // What follows from it may be for the window manager, whose answer comes with the second mark.
    for (int answers = 0; answers < 2; ++answers) {
        const Mark mark;
        if (!waitFor([&] { return mark.isSeen(); })) return false;
        runEvents(15);
    }
    return true;
}

QStringList toCommands(const QWidget& window, const QStringList& actions) {
    QStringList commands;
    for (const QString& action : actions) {
        if (action.startsWith("at ")) {
            const QStringList place = action.mid(3).split(',');
            commands += {"mousemove", "--window", QString::number(window.winId()), place.value(0),
                         place.value(1)};
        } else if (action.startsWith("click ") && !action.contains("--")) {
            // Else xdotool rests for a tenth of a second after it.
            commands += {"click", "--delay", "0", action.mid(6)};
        } else {
            commands += action.split(' ');
        }
    }
    return commands;
}

bool sendInput(const QWidget& window, const QStringList& actions) {
    return std::ranges::all_of(actions, [&window](const QString& action) {
        return sendCommands(toCommands(window, {action}));
    });
}
