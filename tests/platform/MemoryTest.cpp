/*
 * Checks on Linux that memory allocated by a thread after reserveLargePagesInHost lies in a
 * mapping advised to use huge pages, as read from the process's own smaps.
 */
#include "platform/Memory.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#ifndef __SANITIZE_ADDRESS__ // which has a heap of its own

namespace {

/// What the system notes about the mapping in which this address lies.
std::string GetMappingFlags(const void* address) {
    std::ifstream mappings("/proc/self/smaps");
    bool isWithin = false;
    for (std::string line; std::getline(mappings, line);) {
        std::uintptr_t begin = 0, end = 0;
        char dash = 0;
        // A mapping opens with a line such as "1000-2000 rw-p", in hexadecimal and with the end
        // excluded. Its attribute lines don't parse that way and leave isWithin as it was.
        if (std::istringstream(line) >> std::hex >> begin >> dash >> end && dash == '-')
            isWithin = begin <= std::uintptr_t(address) && std::uintptr_t(address) < end;
        else if (isWithin && line.starts_with("VmFlags:"))
            return line + ' ';
    }
    return {};
}

} // namespace

TEST(MemoryTest, AThreadThatShowsPicturesInAHostFindsItsMemoryInLargePages) {
    if (!std::filesystem::exists("/sys/kernel/mm/transparent_hugepage")) GTEST_SKIP();
    std::string flags;
    std::thread([&flags] {
        platform::reserveLargePagesInHost();
        // Below the default size from which glibc maps a block separately, so it comes from the
        // thread's heap.
        const std::vector<char> block(100'000);
        flags = GetMappingFlags(block.data());
    }).join();
    // The blanks keep "hg" from matching inside another word; the one appended to the line covers
    // a flag in last place.
    EXPECT_NE(flags.find(" hg "), std::string::npos) << flags;
}

#endif
