#pragma once

#include "platform/Registry.h"

namespace platform {

/// What the running program remembers by itself (recent files, answered message boxes, window
/// places), apart from the settings that all programs of the family share. Named after the
/// application.
RegistryKey applicationProfile();

} // namespace platform
