/*
 * Registers the living WindowHold objects in one list, from which isOn() answers whether a window
 * is held. No lock guards the list, hence the single thread.
 */
#include "platform/WindowHold.h"

#include <algorithm>
#include <vector>

namespace platform {
namespace {

std::vector<const WindowHold*>& holds() {
    static std::vector<const WindowHold*> list;
    return list;
}

/// Dialogs belong to the window that has opened them.
bool isWithin(const QWidget* widget, const QWidget* ancestor) {
    while (widget && widget != ancestor)
        widget = widget->parentWidget();
    return widget;
}

} // namespace

// The flag is fixed here because m_user also becomes null when its widget goes, and that must not
// hold all windows.
WindowHold::WindowHold(const QWidget* user) : m_isForAll(!user), m_user(user) {
    holds().push_back(this);
}

WindowHold::~WindowHold() { std::erase(holds(), this); }

bool WindowHold::isOn(const QWidget& window) {
    return std::ranges::any_of(holds(), [&window](const WindowHold* hold) {
        // Both directions count: a hold on a dialog also holds the window that opened it, and one
        // on a window its dialogs.
        return hold->m_isForAll || (hold->m_user && (isWithin(hold->m_user, &window) ||
                                                     isWithin(&window, hold->m_user)));
    });
}

} // namespace platform
