/*
 * Collects the benchmarks and figures that register themselves before main, runs the wanted ones
 * and prints a line for each. A benchmark is judged by the median ratio of its timed rounds, a
 * figure by the single ratio it returns. The exit code tells whether all that ran kept their
 * limits without throwing.
 */
#include "benchmarks/support/Bench.h"
#include "platform/Memory.h"

#include <QApplication>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <exception>
#include <vector>

namespace bench {
namespace {

// Rounds -2 and -1 run like the others but aren't counted, so first-time costs stay out of the
// result.
constexpr int roundsDropped = 2;
constexpr int roundsKept = 7;

struct Entry {
    std::string name;
    double atMost;
    std::function<Comparison()> comparison;
    std::function<double()> figure;
};

std::vector<Entry>& entries() {
    // Made at the first call, so objects in other files can register during static initialization,
    // whatever order they are built in.
    static std::vector<Entry> list;
    return list;
}

double seconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// Answers whether the ratio keeps its limit.
bool print(const Entry& entry, double ratio, const std::string& details) {
    std::printf("%-20s %6.3f  (at most %g%s)%s\n", entry.name.c_str(), ratio, entry.atMost,
                details.c_str(), ratio <= entry.atMost ? "" : "  TOO SLOW");
    std::fflush(stdout);
    return ratio <= entry.atMost;
}

/// Floor and work alternate, so that what disturbs the machine disturbs both.
bool compare(const Entry& entry) {
    const Comparison comparison = entry.comparison();
    std::array<double, roundsKept> ratios{}, works{}, floors{};
    for (int round = -roundsDropped; round < roundsKept; ++round) {
        if (comparison.prepare) comparison.prepare();
        const double floor = seconds(comparison.floor);
        if (comparison.prepare) comparison.prepare();
        const double work = seconds(comparison.work);
        if (round < 0) continue;
        ratios[round] = work / floor;
        works[round] = work;
        floors[round] = floor;
    }
    // The three lists are sorted separately, and index 3 of 7 is the median of each. The printed
    // times may thus come from other rounds than the ratio, and needn't divide to exactly that
    // number.
    std::sort(ratios.begin(), ratios.end());
    std::sort(works.begin(), works.end());
    std::sort(floors.begin(), floors.end());
    char details[160];
    std::snprintf(details, sizeof details, "; from %.3f to %.3f; %.2f ms against %.2f ms",
                  ratios.front(), ratios.back(), works[roundsKept / 2] * 1e3,
                  floors[roundsKept / 2] * 1e3);
    return print(entry, ratios[roundsKept / 2], details);
}

} // namespace

Benchmark::Benchmark(std::string name, double atMost, std::function<Comparison()> run) {
    entries().push_back({std::move(name), atMost, std::move(run), {}});
}

Figure::Figure(std::string name, double atMost, std::function<double()> run) {
    entries().push_back({std::move(name), atMost, {}, std::move(run)});
}

} // namespace bench

// Without arguments every benchmark runs; else those whose name begins with one of them. Fails when
// one is over its limit or can't be run.
int main(int argc, char** argv) {
    platform::takeMemoryInLargePieces(); // as the player does
    // Takes Qt's own options out of argc and argv, so what is left below are names of benchmarks.
    QApplication application(argc, argv);
    // Figures first: the memory that other benchmarks leave behind would count as theirs.
    std::sort(bench::entries().begin(), bench::entries().end(), [](const auto& a, const auto& b) {
        // False sorts before true, so entries with a figure come first; within both groups the
        // name decides, not the order of registration.
        return std::pair(!a.figure, a.name) < std::pair(!b.figure, b.name);
    });
    bool good = true;
    for (const auto& entry : bench::entries()) {
        const bool wanted = argc < 2 || std::any_of(argv + 1, argv + argc, [&](const char* name) {
                                // Finds the name at position 0 only: "draw" selects draw.cull and
                                // draw.static, but "cull" selects neither.
                                return entry.name.rfind(name, 0) == 0;
                            });
        if (!wanted) continue;
        try {
            // Unlike &&, this still runs the entry after an earlier one has failed.
            good &= entry.figure ? bench::print(entry, entry.figure(), "") : bench::compare(entry);
        } catch (const std::exception& error) {
            std::printf("%-20s FAILED: %s\n", entry.name.c_str(), error.what());
            good = false;
        }
    }
    return good ? 0 : 1;
}
