#pragma once

#include "platform/Registry.h"

namespace platform {

/// What the running program remembers by itself (recent files, answered message boxes, window
/// places), apart from the settings that all programs of the family share. Named after the
/// application.
RegistryKey applicationProfile();

/// What message boxes are called that have no title of their own. The application's name, unless it
/// has another in the language of the texts.
/// @{
QString programTitle();
void setProgramTitle(const QString& title);
/// @}

} // namespace platform
