#pragma once

namespace platform {

/// Keeps presses and moves of the pointer from windows that were hidden before these are handled.
/// The toolkit would take such a window for the pressed one also when it is gone. Releases of
/// buttons go to another window instead. For programs whose windows go at any time; once is enough.
void keepPointerFromHiddenWindows();

} // namespace platform
