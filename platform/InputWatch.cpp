#include "platform/InputWatch.h"

#include <QApplication>
#include <QCursor>
#include <QInputEvent>
#include <QSocketNotifier>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <set>
#include <utility>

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

    /// Takes what has come, and answers whether anything had.
    bool drain() {
        bool any = false;
        while (xcb_generic_event_t* const event = xcb_poll_for_event(m_connection)) {
            notePress(*event);
            std::free(event);
            any = true;
        }
        if (any) m_last = std::chrono::steady_clock::now();
        m_seen |= any;
        return any;
    }

    /// Like `drain`, and counts what was taken by those who looked for something else meanwhile.
    bool drainAll() {
        drain();
        return std::exchange(m_seen, false);
    }

    std::chrono::steady_clock::time_point last() const { return m_last; }

    struct Press {
        xcb_timestamp_t m_time;
        bool m_isKey;
        bool m_isEscape;
        std::optional<std::chrono::steady_clock::time_point> m_firstTold{};
    };

    /// Answers whether this is a press that no window has got yet, and that is meant for the
    /// program.
    template <class IsMeant>
    bool isWaiting(std::optional<Press>& press, IsMeant isMeant) {
        drain();
        if (!press || std::int32_t(press->m_time - m_handled.m_time) <= 0) return false;
        const auto now = std::chrono::steady_clock::now();
        if (!press->m_firstTold) press->m_firstTold = now;
        // What another program has got never comes.
        constexpr std::chrono::seconds LONGEST_WAY{2};
        if (!isMeant(*press) || now - *press->m_firstTold > LONGEST_WAY) press.reset();
        return press.has_value();
    }

    void setHandled(const QInputEvent& press) { m_handled.setTime(press); }

    /// The newest, turns of the wheel among them.
    std::optional<Press> m_press;
    /// The newest of a button or of Escape.
    std::optional<Press> m_call;

private:
    /// Sees the presses that the windows get, with the server's time.
    struct HandledPresses : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            const QEvent::Type type = event->type();
            // Of several fingers, only the first one presses a button.
            if (type == QEvent::MouseButtonPress || type == QEvent::Wheel ||
                type == QEvent::KeyPress || type == QEvent::ShortcutOverride ||
                type == QEvent::TouchBegin || type == QEvent::TouchUpdate)
                setTime(*static_cast<QInputEvent*>(event));
            return false;
        }
        /// What programs send themselves may have no time.
        void setTime(const QInputEvent& press) {
            if (press.timestamp()) m_time = std::uint32_t(press.timestamp());
        }
        std::uint32_t m_time = 0;
    };

    void notePress(const xcb_generic_event_t& event) {
        // Keys and touches have the same fields.
        const auto& press = reinterpret_cast<const xcb_input_raw_button_press_event_t&>(event);
        if ((event.response_type & 0x7f) != XCB_GE_GENERIC) return;
        const bool isKey = press.event_type == XCB_INPUT_RAW_KEY_PRESS;
        const bool isTouch = press.event_type == XCB_INPUT_RAW_TOUCH_BEGIN;
        if (!isKey && !isTouch && press.event_type != XCB_INPUT_RAW_BUTTON_PRESS) return;
        m_press = {press.time, isKey, isKey && m_escapeKeys.contains(press.detail)};
        // Buttons in between are those of the wheel.
        constexpr std::uint32_t LAST_BUTTON = 3, FIRST_EXTRA = 8;
        if (isKey ? m_press->m_isEscape
                  : isTouch || press.detail <= LAST_BUTTON || press.detail >= FIRST_EXTRA)
            m_call = m_press;
    }

    /// By their codes; the user may have given another key the meaning.
    void findEscapeKeys() {
        constexpr xcb_keysym_t ESCAPE = 0xff1b;
        const xcb_setup_t& setup = *xcb_get_setup(m_connection);
        const auto count = std::uint8_t(setup.max_keycode - setup.min_keycode + 1);
        const auto question = xcb_get_keyboard_mapping(m_connection, setup.min_keycode, count);
        const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> keys(
            xcb_get_keyboard_mapping_reply(m_connection, question, nullptr), &std::free);
        for (int i = 0; keys && i < count; ++i)
            if (xcb_get_keyboard_mapping_keysyms(keys.get())[i * keys->keysyms_per_keycode] ==
                ESCAPE)
                m_escapeKeys.insert(std::uint32_t(setup.min_keycode + i));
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
                   XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_RELEASE | XCB_INPUT_XI_EVENT_MASK_RAW_MOTION |
                   XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_BEGIN |
                   XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_UPDATE |
                   XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_END};
        const xcb_screen_iterator_t screen = xcb_setup_roots_iterator(xcb_get_setup(m_connection));
        xcb_input_xi_select_events(m_connection, screen.data->root, 1, &mask.head);
        xcb_flush(m_connection);
        findEscapeKeys();
        qApp->installEventFilter(&m_handled);
        // Nobody asks between frames; what comes then must not pile up.
        m_notifier = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(m_connection),
                                                       QSocketNotifier::Read);
        QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this] {
            drainAll();
            if (xcb_connection_has_error(m_connection)) m_notifier->setEnabled(false);
        });
    }

    xcb_connection_t* m_connection;
    std::chrono::steady_clock::time_point m_last;
    bool m_seen = false;
    std::set<std::uint32_t> m_escapeKeys;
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
        input->drainAll();
    else
        s_pointer = QCursor::pos();
}

bool sawInput() {
    if (RawInput* const input = RawInput::instance()) return input->drainAll();
    return QCursor::pos() != s_pointer;
}

bool sawCall(const QWindow& window) {
    RawInput* const input = RawInput::instance();
    return input && input->isWaiting(input->m_call, [&window](const RawInput::Press& press) {
        return press.m_isEscape ? QGuiApplication::focusWindow() != nullptr
                                : isPointerBeside(window);
    });
}

Press waitingPress(const QWindow& window) {
    RawInput* const input = RawInput::instance();
    Press press = Press::None;
    const auto tell = [&](const RawInput::Press& waiting) {
        if (waiting.m_isKey) {
            if (QGuiApplication::focusWindow())
                press = waiting.m_isEscape ? Press::Escape : Press::OtherKey;
        } else if (isPointerBeside(window)) {
            press = Press::BesideWindow;
        } else if (QGuiApplication::topLevelAt(QCursor::pos())) {
            press = Press::InWindow;
        }
        return press != Press::None;
    };
    return input && input->isWaiting(input->m_press, tell) ? press : Press::None;
}

void setCallHandled(const QInputEvent& press) {
    if (RawInput* const input = RawInput::instance()) input->setHandled(press);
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
