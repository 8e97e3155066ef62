#include "platform/Memory.h"

#include <malloc.h>
#include <unistd.h>

/// Bytes that aren't worth the trouble: they are soon needed again.
constexpr std::size_t LITTLE_MEMORY = 32 << 20;

std::size_t platform::physicalMemory() {
    static const std::size_t size =
        std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
    return size;
}

void platform::releaseFreeMemory() {
    if (mallinfo2().fordblks > LITTLE_MEMORY) malloc_trim(0);
}
