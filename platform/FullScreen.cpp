/*
 * Switches a window to full screen and back by a message to the X11 window manager, following its
 * _NET_WM_STATE convention. The root window's list of supported states decides first whether the
 * manager would understand. Without X11, without that support or while the window is hidden, the
 * toolkit's own window state is set instead.
 */
#include "platform/FullScreen.h"

#include <QGuiApplication>
#include <QWidget>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <span>
#include <string_view>

#include <xcb/xcb.h>

namespace platform {
namespace {

// The server makes the atom when it doesn't exist yet, so XCB_ATOM_NONE means that the request
// itself failed.
xcb_atom_t getAtom(xcb_connection_t* server, std::string_view name) {
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(
            server, xcb_intern_atom(server, false, std::uint16_t(name.size()), name.data()),
            nullptr),
        &std::free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

xcb_window_t getRoot(xcb_connection_t* server) {
    return xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
}

/// False without a window manager, too.
bool isSupported(xcb_connection_t* server, xcb_atom_t state) {
    // Counted in units of 32 bits, thus in atoms: up to 4096 bytes are asked for.
    constexpr std::uint32_t maximum = 1024;
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
        xcb_get_property_reply(server,
                               xcb_get_property(server, false, getRoot(server),
                                                getAtom(server, "_NET_SUPPORTED"), XCB_ATOM_ATOM, 0,
                                                maximum),
                               nullptr),
        &std::free);
    // A missing property comes back with format 0, and other formats can't be read as atoms.
    if (!reply || reply->format != 32) return false;
    const auto* const states = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
    return std::ranges::count(std::span(states, reply->value_len), state) > 0;
}

} // namespace

void askForFullScreen(QWidget& window, bool on) {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    xcb_connection_t* const server = x11 ? x11->connection() : nullptr;
    const xcb_atom_t state =
        server ? getAtom(server, "_NET_WM_STATE_FULLSCREEN") : xcb_atom_t(XCB_ATOM_NONE);
    // The message is for windows already shown; a hidden one has to carry the state with it when
    // it appears.
    if (!server || !window.isVisible() || !isSupported(server, state))
        return window.setWindowState(window.windowState().setFlag(Qt::WindowFullScreen, on));
    constexpr std::uint32_t fromProgram = 1;
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = xcb_window_t(window.winId());
    message.type = getAtom(server, "_NET_WM_STATE");
    // 1 adds the state, 0 removes it. The third value stays 0, as no second state changes along
    // with it.
    message.data.data32[0] = on;
    message.data.data32[1] = state;
    message.data.data32[3] = fromProgram;
    // Sent to the root with these masks, the event reaches the window manager, which listens there
    // for them.
    xcb_send_event(server, false, getRoot(server),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(server);
}

} // namespace platform
