#pragma once

#include <chrono>

namespace platform {

/// For work that may be broken off in its middle when the user goes on, but where nothing may
/// happen meanwhile: unlike `inputWaiting`, these handle no events at all.

/// Watches from now on.
void watchInput();
/// Whether the user has moved or pressed anything since.
bool sawInput();
/// Whether the user has done nothing for so long, as far as the window system tells.
bool isInputResting(std::chrono::steady_clock::duration length);

} // namespace platform
