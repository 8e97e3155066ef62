#include "platform/Memory.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

/// Bytes that aren't worth the trouble: they are soon needed again.
constexpr std::size_t LITTLE_MEMORY = 32 << 20;
/// Bytes that the heap grows by.
constexpr std::size_t PIECE = 64 << 20;

/// Bytes of main memory that the heap holds and nobody uses. The C library also counts what was
/// never touched, of which each thread has a large piece.
std::size_t idleMemory() {
    std::size_t whole = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident >> shared;
    const std::size_t own = (resident - shared) * std::size_t(sysconf(_SC_PAGESIZE));
    const struct mallinfo2 heap = mallinfo2();
    return own - std::min(own, heap.uordblks + heap.hblkhd);
}

} // namespace

std::size_t platform::physicalMemory() {
    static const std::size_t size =
        std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
    return size;
}

void platform::takeMemoryInLargePieces() {
    // The buffers of pictures come from the heap, too. The C library goes as far by itself once
    // such a buffer was freed.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TOP_PAD, PIECE);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
}

void platform::reserveLargePages() {
    takeMemoryInLargePieces();
    // The heap grows by this block and a piece, and keeps both.
    constexpr std::size_t BLOCK = 16 << 20;
    void* const block = std::malloc(BLOCK);
    const auto page = std::uintptr_t(sysconf(_SC_PAGESIZE));
    const std::uintptr_t begin = std::uintptr_t(block) / page * page;
    if (block) madvise(reinterpret_cast<void*>(begin), BLOCK + PIECE, MADV_HUGEPAGE);
    std::free(block);
}

void platform::releaseFreeMemory() {
    if (idleMemory() > LITTLE_MEMORY) malloc_trim(0);
}
