#pragma once

#include <cstddef>

namespace platform {

/// Bytes of the machine's main memory: what a stranger's file asks for is held against it.
std::size_t physicalMemory();

/// Has the program ask the system for memory in large pieces, and keep what it frees for what comes
/// next: every picture needs as much as the last one. For the first lines of a program.
void takeMemoryInLargePieces();

/// The same, in large pages for what the calling thread allocates next. Touching fresh memory in
/// small ones takes a fifth of a program's start. For the first lines of a program or thread that
/// shows pictures.
void reserveLargePages();

/// For other threads of such a program, before they take much memory. In a host it does nothing.
void reserveLargePagesAside();

/// For a thread of ours that shows pictures in a host: only its own part of the heap grows so.
void reserveLargePagesInHost();

/// Gives the system back what was freed but is kept for later, after work that needed much at once.
/// Makes room, too.
void releaseFreeMemory();

/// What comes next finds fresh memory in large pages: before work that may need much.
void makeRoom();

} // namespace platform
