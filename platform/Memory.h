#pragma once

#include <cstddef>

namespace platform {

/// Bytes of the machine's main memory: what a stranger's file asks for is held against it.
std::size_t physicalMemory();

/// Has the calling thread's heap grow in large pages from now on, so that fresh memory costs few
/// page faults: with small ones, these take a fifth of a program's start. For the first lines of a
/// program or thread that shows pictures.
void reserveLargePages();

/// Gives the system back what was freed but is kept for later: after work that needed much at once.
void releaseFreeMemory();

} // namespace platform
