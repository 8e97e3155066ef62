#pragma once

#include <cstddef>

namespace platform {

/// Bytes of the machine's main memory: what a stranger's file asks for is held against it.
std::size_t physicalMemory();

/// Gives the system back what was freed but is kept for later: after work that needed much at once.
void releaseFreeMemory();

} // namespace platform
