/*
 * Finds the key code a press stands for as a command, asking the X server for the key's symbols
 * when its letter isn't Latin.
 */
#include "platform/KeyNames.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include <cstdlib>
#include <memory>
#include <span>

#include <xcb/xcb.h>

namespace platform {
namespace {

bool isOfOtherScript(int key) {
    return key > 0x7f && key < Qt::Key_Escape &&
           QChar::script(char32_t(key)) != QChar::Script_Latin;
}

} // namespace

int commandKey(const QKeyEvent& event) {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    const quint32 place = event.nativeScanCode();
    // X keycodes have 8 bits, so the cast below would cut a larger one; zero names no key.
    if (!isOfOtherScript(event.key()) || !x11 || !place || place > 0xff) return event.key();
    const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> layouts(
        xcb_get_keyboard_mapping_reply(
            x11->connection(), xcb_get_keyboard_mapping(x11->connection(), xcb_keycode_t(place), 1),
            nullptr),
        &std::free);
    if (!layouts) return event.key();
    // The first lowercase Latin letter on the key wins: 'c' gives Qt::Key_A + 2, which is
    // Qt::Key_C.
    for (const xcb_keysym_t symbol :
         std::span(xcb_get_keyboard_mapping_keysyms(layouts.get()),
                   std::size_t(xcb_get_keyboard_mapping_keysyms_length(layouts.get()))))
        if (symbol >= 'a' && symbol <= 'z') return Qt::Key_A + int(symbol - 'a');
    return event.key();
}

} // namespace platform
