#pragma once

#include <functional>

namespace platform {

/// The system shuts down, or somebody ends the program from outside: `end` is called from the event
/// loop, and has to leave it. A second signal ends the program at once, also when it hangs. To be
/// called once.
void endOnSignals(std::function<void()> end);

} // namespace platform
