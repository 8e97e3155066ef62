#pragma once

namespace platform {

/// Whether the user pressed, clicked, turned the wheel or typed something that the program has not
/// handled yet. For work that blocks the event loop and stops for the user: input, timers, paints
/// and closes are held back meanwhile and arrive afterwards in their order. User-interface thread
/// only; cheap enough for every frame, too dear for every object.
bool inputWaiting();

/// The same for what the user means to do: presses, clicks, keys and the wheel. Where the pointer
/// is doesn't matter.
bool actionWaiting();

/// The same for a press of Escape alone.
bool escapeWaiting();

/// Throws away the input that waits, so that what was typed or turned during long work is not
/// repeated after it.
void discardWaitingInput();

} // namespace platform
