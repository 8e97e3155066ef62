#pragma once

#include <functional>

namespace bench {

/// Runs in a process of its own, which answers with a number: what was there before doesn't count,
/// and nothing stays behind.
double inChild(const std::function<double()>& run);

} // namespace bench
