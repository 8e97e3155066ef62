#pragma once

#include <chrono>

class QWindow;

namespace platform {

/// For work that may be broken off in its middle when the user goes on, but where nothing may
/// happen meanwhile: unlike `inputWaiting`, these handle no events at all.

/// Watches from now on.
void watchInput();
/// Whether the user has moved or pressed anything since.
bool sawInput();
/// Whether a button was pressed that the program hasn't handled yet, anywhere in it but in this
/// window.
bool sawPressBeside(const QWindow& window);
/// Whether a menu or a dialog of the program has been opened that can't be seen yet.
bool isWindowOpening();
/// Whether the user has done nothing for so long, as far as the window system tells.
bool isInputResting(std::chrono::steady_clock::duration length);

} // namespace platform
