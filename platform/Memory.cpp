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

/// Bytes that follow in large pages once a document is open: what commands on all of its parts take
/// first. With a piece still less than what the heap gives back by itself.
constexpr std::size_t ROOM = 160 << 20;

/// Bytes of main memory that the heap holds and nobody uses. The C library also counts what was
/// never touched, of which each thread has a large piece.
std::size_t idleMemory() {
    std::size_t whole = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident >> shared;
    const std::size_t own = (resident - shared) * std::size_t(sysconf(_SC_PAGESIZE));
    const struct mallinfo2 heap = mallinfo2();
    return own - std::min(own, heap.uordblks + heap.hblkhd);
}

/// Set by the programs that are ours; in others the heap is the host's business.
bool s_ownsHeap = false;

void useLargePages(void* block, std::size_t size) {
    const auto page = std::uintptr_t(sysconf(_SC_PAGESIZE));
    const std::uintptr_t begin = std::uintptr_t(block) / page * page;
    if (block) madvise(reinterpret_cast<void*>(begin), size, MADV_HUGEPAGE);
}

/// The calling thread's part of the heap, by a block that stays there, and what follows it.
void growInLargePages(std::size_t following) {
    constexpr std::size_t BLOCK = 16 << 20;
    void* const block = std::malloc(BLOCK);
    useLargePages(block, BLOCK + following);
    std::free(block);
}

} // namespace

std::size_t platform::physicalMemory() {
    static const std::size_t size =
        std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
    return size;
}

void platform::takeMemoryInLargePieces() {
    s_ownsHeap = true;
    // The buffers of pictures come from the heap, too. The C library goes as far by itself once
    // such a buffer was freed.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TOP_PAD, PIECE);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
}

void platform::reserveLargePages() {
    takeMemoryInLargePieces();
    // The heap grows by this block and a piece, and keeps both.
    growInLargePages(PIECE);
}

void platform::reserveLargePagesAside() {
    // A thread's own part of the heap grows by no more than what is asked for.
    if (s_ownsHeap) growInLargePages(0);
}

void platform::reserveLargePagesInHost() {
    // Until the first such block was freed, the C library maps it outside of the heap.
    growInLargePages(0);
    growInLargePages(0);
}

void platform::releaseFreeMemory() {
    if (idleMemory() > LITTLE_MEMORY) malloc_trim(0);
    makeRoom();
}

void platform::makeRoom() {
    if (!s_ownsHeap) return;
    // So large a block comes from the heap only while nothing is mapped by itself. The allocators
    // of sanitizers refuse.
    constexpr int MAPPINGS = 65536; // as many as before
    if (!mallopt(M_MMAP_MAX, 0)) return;
    void* const block = std::malloc(ROOM);
    mallopt(M_MMAP_MAX, MAPPINGS);
    useLargePages(block, ROOM + PIECE);
    std::free(block);
}
