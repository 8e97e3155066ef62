#pragma once

namespace platform {

/// For work that may be broken off in its middle when the user goes on, but where nothing may
/// happen meanwhile: unlike `inputWaiting`, these handle no events at all.

/// Watches from now on.
void watchInput();
/// Whether the user has moved or pressed anything since.
bool sawInput();

} // namespace platform
