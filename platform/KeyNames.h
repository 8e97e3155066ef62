#pragma once

class QKeyEvent;

namespace platform {

/// For keys that are commands by themselves: `event.key()`, but for a letter of another script,
/// such as Greek, the Latin one that the user's other keyboard layout has there. With Control the
/// toolkit tells that one anyway.
int commandKey(const QKeyEvent& event);

} // namespace platform
