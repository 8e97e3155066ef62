#include "platform/InputWatch.h"

#include <QCursor>
#include <QGuiApplication>
#include <QSocketNotifier>

#include <cstdlib>
#include <memory>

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
            std::free(event);
            any = true;
        }
        if (any) m_last = std::chrono::steady_clock::now();
        return any;
    }

    std::chrono::steady_clock::time_point last() const { return m_last; }

private:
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
    std::unique_ptr<QSocketNotifier> m_notifier;
};

QPoint s_pointer;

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

bool isInputResting(std::chrono::steady_clock::duration length) {
    RawInput* const input = RawInput::instance();
    if (!input) return true;
    return !input->drain() && std::chrono::steady_clock::now() - input->last() >= length;
}

} // namespace platform
