#pragma once

#include <cstddef>

namespace platform {

/// Bytes of the machine's main memory: what a stranger's file asks for is held against it.
std::size_t physicalMemory();

} // namespace platform
