#pragma once

#include <functional>
#include <string>

namespace bench {

/// What a benchmark measures: the work, and the least that any program would have to do for it.
struct Comparison {
    std::function<void()> work;
    std::function<void()> floor;
    /// Run before each of the two, not timed.
    std::function<void()> prepare = {};
};

/// A benchmark by name; `run` makes its data and answers what to compare.
/// `atMost` is the ratio of work to floor that it must keep.
struct Benchmark {
    Benchmark(std::string name, double atMost, std::function<Comparison()> run);
};

/// For figures that aren't times (memory): `run` answers the ratio itself.
struct Figure {
    Figure(std::string name, double atMost, std::function<double()> run);
};

} // namespace bench
