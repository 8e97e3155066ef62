#include "platform/Memory.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <thread>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

// Younger than some versions of the C library.
#ifndef MADV_COLLAPSE
#define MADV_COLLAPSE 25
#endif

namespace {

/// Bytes that aren't worth the trouble: they are soon needed again.
constexpr std::size_t LITTLE_MEMORY = 32 << 20;
/// Bytes that the heap grows by.
constexpr std::size_t PIECE = 64 << 20;
constexpr std::size_t LARGE_PAGE = 2 << 20;
/// Bytes of the heap that a program has used when its first picture is there.
constexpr std::size_t FIRST_NEED = 80 << 20;

/// Bytes of the heap that wait for the first picture.
std::atomic<std::size_t> s_reserve = 0;

/// Bytes of main memory that the heap holds and nobody uses. The C library also counts what was
/// never touched, of which each thread has a large piece.
std::size_t idleMemory() {
    std::size_t whole = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident >> shared;
    const std::size_t own = (resident - shared) * std::size_t(sysconf(_SC_PAGESIZE));
    const struct mallinfo2 heap = mallinfo2();
    return own - std::min(own, heap.uordblks + heap.hblkhd);
}

/// Ends where nothing is mapped any more, or when the system has no large pages. Who uses the
/// memory meanwhile doesn't notice.
void takeLargePages(std::uintptr_t address) {
    const std::uintptr_t end = address + FIRST_NEED;
    for (address += LARGE_PAGE - address % LARGE_PAGE; address < end; address += LARGE_PAGE) {
        void* const page = reinterpret_cast<void*>(address);
        if (madvise(page, 1, MADV_POPULATE_WRITE) || madvise(page, LARGE_PAGE, MADV_COLLAPSE))
            return;
    }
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
    constexpr std::size_t BLOCK = 16 << 20;
    std::array<void*, 8> blocks;
    takeMemoryInLargePieces();
    for (void*& block : blocks)
        block = std::malloc(BLOCK);
    const auto begin = std::uintptr_t(blocks.front());
    for (void* const block : blocks)
        std::free(block);
    if (!begin) return;
    s_reserve = FIRST_NEED;
    std::thread(takeLargePages, begin).detach();
}

void platform::releaseFreeMemory() {
    if (idleMemory() <= LITTLE_MEMORY + s_reserve) return;
    s_reserve = 0;
    malloc_trim(0);
}
