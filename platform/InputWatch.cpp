#include "platform/InputWatch.h"

#include <QApplication>
#include <QCursor>
#include <QMouseEvent>
#include <QSocketNotifier>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>

#include <xcb/xinput.h>

namespace platform {
namespace {

/// Hears from the X server, on a connection of its own, whatever the user does.
class RawInput {
public:
    /// Null with another window system.
    static RawInput* instance() {
        // Goes with the process: the server may close the connection before.
        static RawInput* const input =
            QGuiApplication::platformName() == QLatin1String("xcb") ? new RawInput : nullptr;
        return input && input->m_notifier ? input : nullptr;
    }

    /// Forgets what has come, and answers whether anything had.
    bool drain() {
        bool any = false;
        while (xcb_generic_event_t* const event = xcb_poll_for_event(m_connection)) {
            notePress(*event);
            std::free(event);
            any = true;
        }
        if (any) m_last = std::chrono::steady_clock::now();
        return any;
    }

    std::chrono::steady_clock::time_point last() const { return m_last; }

    /// Answers whether a button was pressed there that no window has got yet.
    bool hasPress(bool (*isThere)(const QWindow&), const QWindow& window) {
        drain();
        if (!m_press || std::int32_t(*m_press - m_handled.m_time) <= 0) return false;
        const auto now = std::chrono::steady_clock::now();
        if (!m_firstTold) m_firstTold = now;
        // What another program has got never comes.
        constexpr std::chrono::seconds LONGEST_WAY{2};
        if (!isThere(window) || now - *m_firstTold > LONGEST_WAY) m_press.reset();
        return m_press.has_value();
    }

private:
    /// Sees the presses that the windows get, with the server's time.
    struct HandledPresses : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::MouseButtonPress)
                m_time = std::uint32_t(static_cast<QMouseEvent*>(event)->timestamp());
            return false;
        }
        std::uint32_t m_time = 0;
    };

    void notePress(const xcb_generic_event_t& event) {
        // Buttons in between are those of the wheel.
        constexpr std::uint32_t LAST_BUTTON = 3, FIRST_EXTRA = 8;
        const auto& press = reinterpret_cast<const xcb_input_raw_button_press_event_t&>(event);
        if ((event.response_type & 0x7f) == XCB_GE_GENERIC &&
            press.event_type == XCB_INPUT_RAW_BUTTON_PRESS &&
            (press.detail <= LAST_BUTTON || press.detail >= FIRST_EXTRA)) {
            m_press = press.time;
            m_firstTold.reset();
        }
    }

    RawInput() : m_connection(xcb_connect(nullptr, nullptr)) {
        if (xcb_connection_has_error(m_connection)) return;
        // From 2.1 on they come also while a window holds the pointer, as in every drag.
        const auto version = xcb_input_xi_query_version(m_connection, 2, 2);
        const std::unique_ptr<xcb_input_xi_query_version_reply_t, decltype(&std::free)> reply(
            xcb_input_xi_query_version_reply(m_connection, version, nullptr), &std::free);
        if (!reply) return;
        const struct {
            xcb_input_event_mask_t head;
            std::uint32_t events;
        } mask{{XCB_INPUT_DEVICE_ALL_MASTER, 1},
               XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS |
                   XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_RELEASE | XCB_INPUT_XI_EVENT_MASK_RAW_MOTION};
        const xcb_screen_iterator_t screen = xcb_setup_roots_iterator(xcb_get_setup(m_connection));
        xcb_input_xi_select_events(m_connection, screen.data->root, 1, &mask.head);
        xcb_flush(m_connection);
        qApp->installEventFilter(&m_handled);
        // Nobody asks between frames; what comes then must not pile up.
        m_notifier = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(m_connection),
                                                       QSocketNotifier::Read);
        QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this] {
            drain();
            if (xcb_connection_has_error(m_connection)) m_notifier->setEnabled(false);
        });
    }

    xcb_connection_t* m_connection;
    std::chrono::steady_clock::time_point m_last;
    /// The newest.
    std::optional<std::uint32_t> m_press;
    std::optional<std::chrono::steady_clock::time_point> m_firstTold;
    HandledPresses m_handled;
    std::unique_ptr<QSocketNotifier> m_notifier;
};

QPoint s_pointer;

/// Something else of the program lies under the pointer: beside the window, or over it.
bool isPointerBeside(const QWindow& window) {
    const QPoint pointer = QCursor::pos();
    const QWidget* const widget = QApplication::widgetAt(pointer);
    if (!widget) return false;
    const QWindow* top = &window;
    while (top->parent())
        top = top->parent();
    return widget->window()->windowHandle() != top ||
           !QRect(window.mapToGlobal(QPoint()), window.size()).contains(pointer);
}

} // namespace

void watchInput() {
    if (RawInput* const input = RawInput::instance())
        input->drain();
    else
        s_pointer = QCursor::pos();
}

bool sawInput() {
    if (RawInput* const input = RawInput::instance()) return input->drain();
    return QCursor::pos() != s_pointer;
}

bool sawPressBeside(const QWindow& window) {
    RawInput* const input = RawInput::instance();
    return input && input->hasPress(&isPointerBeside, window);
}

bool isWindowOpening() {
    return std::ranges::any_of(QGuiApplication::topLevelWindows(), [](const QWindow* window) {
        const Qt::WindowType type = window->type();
        return (type == Qt::Popup || type == Qt::Dialog) && window->isVisible() &&
               !window->isExposed() && !(window->windowStates() & Qt::WindowMinimized);
    });
}

bool isInputResting(std::chrono::steady_clock::duration length) {
    RawInput* const input = RawInput::instance();
    if (!input) return true;
    return !input->drain() && std::chrono::steady_clock::now() - input->last() >= length;
}

} // namespace platform
