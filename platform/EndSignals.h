#pragma once

#include <functional>

namespace platform {

/// The system shuts down, or somebody ends the program from outside: `end` is called from the event
/// loop, and has to leave it. A second signal ends the program at once, also when it hangs. To be
/// called once. Signals that the program was told to ignore when it was started stay ignored.
void endOnSignals(std::function<void()> end);

/// The display may go before the program does: its server has crashed, or the remote desktop has
/// ended. Then the toolkit ends the process, and `rescue` is called right before. Nothing can be
/// shown any more. Needs an application object; an empty function ends it.
void whenDisplayGoes(std::function<void()> rescue);

/// For programs that show players: in both cases these, and whoever else hears of it, keep unsaved
/// work as when the desktop ends without a question. To be called once.
void keepWorkAtEnd();

} // namespace platform
