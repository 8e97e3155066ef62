#include "platform/HiddenWindows.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QPointer>
#include <QWindow>

#include <xcb/xinput.h>

namespace platform {
namespace {

/// The window that is pressed, or over which the pointer moves; none for other events.
xcb_window_t getWindowUnderPointer(const xcb_generic_event_t& event) {
    constexpr std::uint8_t SENT_BY_CLIENT = 0x80;
    const int type = event.response_type & ~SENT_BY_CLIENT;
    // Both are laid out alike, here and in the extension.
    if (type == XCB_BUTTON_PRESS || type == XCB_MOTION_NOTIFY)
        return reinterpret_cast<const xcb_button_press_event_t&>(event).event;
    const auto& press = reinterpret_cast<const xcb_input_button_press_event_t&>(event);
    if (type != XCB_GE_GENERIC ||
        (press.event_type != XCB_INPUT_BUTTON_PRESS && press.event_type != XCB_INPUT_MOTION))
        return XCB_NONE;
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    const auto* const input =
        x11 ? xcb_get_extension_data(x11->connection(), &xcb_input_id) : nullptr;
    return input && press.extension == input->major_opcode ? press.event : XCB_NONE;
}

/// Itself, or a window of ours around it.
bool isHidden(xcb_window_t id) {
    for (const QWindow* window : QGuiApplication::allWindows()) {
        if (!window->handle() || window->winId() != id) continue;
        for (; window && window->type() != Qt::ForeignWindow; window = window->parent())
            if (!window->isVisible()) return true;
        return false;
    }
    return false;
}

class PointerFilter : public QObject, public QAbstractNativeEventFilter {
public:
    PointerFilter() : QObject(qApp) { qApp->installNativeEventFilter(this); }

    bool nativeEventFilter(const QByteArray& kind, void* message, qintptr*) override {
        if (kind != "xcb_generic_event_t") return false;
        const xcb_window_t window =
            getWindowUnderPointer(*static_cast<const xcb_generic_event_t*>(message));
        return window != XCB_NONE && isHidden(window);
    }
};

} // namespace

void keepPointerFromHiddenWindows() {
    static QPointer<PointerFilter> filter; // goes with the application
    if (!filter) filter = new PointerFilter;
}

} // namespace platform
