#pragma once

#include <cstddef>

namespace platform {

/// Bytes of the machine's main memory: what a stranger's file asks for is held against it.
std::size_t physicalMemory();

/// Has another thread take large pages for what the calling one allocates next. Touching fresh
/// memory in small ones takes a fifth of a program's start. For the first lines of a program or
/// thread that shows pictures.
void reserveLargePages();

/// Gives the system back what was freed but is kept for later: after work that needed much at once.
void releaseFreeMemory();

} // namespace platform
