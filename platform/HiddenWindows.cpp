#include "platform/HiddenWindows.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QPointer>
#include <QWindow>

#include <xcb/xinput.h>

namespace platform {
namespace {

int getEventType(const xcb_generic_event_t& event) {
    constexpr std::uint8_t SENT_BY_CLIENT = 0x80;
    return event.response_type & ~SENT_BY_CLIENT;
}

/// Null for what doesn't come from the extension for input devices.
xcb_input_button_press_event_t* asDeviceEvent(xcb_generic_event_t& event) {
    if (getEventType(event) != XCB_GE_GENERIC) return nullptr;
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    const auto* const input =
        x11 ? xcb_get_extension_data(x11->connection(), &xcb_input_id) : nullptr;
    // All of them begin alike.
    auto& device = reinterpret_cast<xcb_input_button_press_event_t&>(event);
    return input && device.extension == input->major_opcode ? &device : nullptr;
}

/// The window that is pressed, or over which the pointer moves; none for other events.
xcb_window_t getWindowUnderPointer(xcb_generic_event_t& event) {
    const int type = getEventType(event);
    // Both are laid out alike, here and in the extension.
    if (type == XCB_BUTTON_PRESS || type == XCB_MOTION_NOTIFY)
        return reinterpret_cast<const xcb_button_press_event_t&>(event).event;
    const auto* const press = asDeviceEvent(event);
    return press && (press->event_type == XCB_INPUT_BUTTON_PRESS ||
                     press->event_type == XCB_INPUT_MOTION)
               ? press->event
               : XCB_NONE;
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

/// The window of a menu goes as soon as a press beside it closes the menu. The toolkit would never
/// see a release that is on its way there, and take the button for held until the next click.
void keepRelease(xcb_input_button_release_event_t& release) {
    xcb_window_t other = XCB_NONE;
    for (const QWindow* const window : QGuiApplication::allWindows()) {
        if (!window->handle()) continue;
        if (window->winId() == release.event) return;
        if (window->isTopLevel() && window->type() != Qt::ForeignWindow)
            other = xcb_window_t(window->winId());
    }
    if (other != XCB_NONE) release.event = other;
}

class PointerFilter : public QObject, public QAbstractNativeEventFilter {
public:
    PointerFilter() : QObject(qApp) { qApp->installNativeEventFilter(this); }

    bool nativeEventFilter(const QByteArray& kind, void* message, qintptr*) override {
        if (kind != "xcb_generic_event_t") return false;
        auto& event = *static_cast<xcb_generic_event_t*>(message);
        if (auto* const release = asDeviceEvent(event);
            release && release->event_type == XCB_INPUT_BUTTON_RELEASE)
            keepRelease(*release);
        const xcb_window_t window = getWindowUnderPointer(event);
        return window != XCB_NONE && isHidden(window);
    }
};

} // namespace

void keepPointerFromHiddenWindows() {
    static QPointer<PointerFilter> filter; // goes with the application
    if (!filter) filter = new PointerFilter;
}

} // namespace platform
