#include "platform/Memory.h"

#include <malloc.h>
#include <unistd.h>

std::size_t platform::physicalMemory() {
    static const std::size_t size =
        std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
    return size;
}

void platform::releaseFreeMemory() { malloc_trim(0); }
