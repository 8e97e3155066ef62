#include "platform/Memory.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

/// Bytes that aren't worth the trouble: they are soon needed again.
constexpr std::size_t LITTLE_MEMORY = 32 << 20;

/// Free bytes of the heap that may never have been touched.
static std::atomic<std::size_t> s_reserve = 0;

std::size_t platform::physicalMemory() {
    static const std::size_t size =
        std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
    return size;
}

void platform::reserveLargePages() {
    constexpr std::size_t BLOCK = 16 << 20;
    std::array<void*, 8> blocks;
    // The buffers of pictures come from the heap, too, and its free end stays. The C library goes
    // as far by itself once such a buffer was freed.
    mallopt(M_MMAP_THRESHOLD, 2 * BLOCK);
    mallopt(M_TRIM_THRESHOLD, (blocks.size() + 1) * BLOCK);
    const auto page = std::uintptr_t(sysconf(_SC_PAGESIZE));
    for (void*& block : blocks) {
        block = std::malloc(BLOCK);
        const std::uintptr_t begin = std::uintptr_t(block) / page * page;
        if (block) madvise(reinterpret_cast<void*>(begin), BLOCK, MADV_HUGEPAGE);
    }
    for (void* const block : blocks)
        std::free(block);
    s_reserve = blocks.size() * BLOCK;
}

void platform::releaseFreeMemory() {
    if (mallinfo2().fordblks <= LITTLE_MEMORY + s_reserve) return;
    malloc_trim(0);
    if (s_reserve) reserveLargePages();
}
