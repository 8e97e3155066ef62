#include "engine/actors/grid/LitGridSteps.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace {

/// Sets the opacities by where the length lies in its decade, and returns the decade's upper end.
double ComputeLevelAlphas(double length, LitGridSteps& steps) {
    const double high = length == 1 ? 1 : std::pow(10.0, std::floor(std::log10(length)) + 1);
    const double low = high / 10;
    const double fine = 255 - 255 * (length - low) / (high - low);
    const double coarse =
        length - low > high - length ? 255 : 255 * (length - low) / (high / 2 - low);
    steps.m_nFineAlpha = std::clamp(int(fine), 0, 165);
    steps.m_nCoarseAlpha = std::clamp(int(coarse) + 60, 0, 255);
    return high;
}

/// How often the step has to be multiplied by ten to reach the length.
int CountDecades(double step, double length) {
    constexpr double ROUNDING = 1 - 1e-6;
    int count = 0;
    for (; step < length * ROUNDING; step *= 10)
        ++count;
    return count;
}

} // namespace

LitGridSteps LitGridSteps::Choose(double cell, const std::array<double, 2>& base,
                                  bool keepSquared) {
    assert(std::isfinite(cell) && base[0] > 0 && base[1] > 0);
    constexpr double SMALLEST_CELL = 1e-7, SMALLEST_DECADE = 1e-4;
    LitGridSteps steps;
    const double decade =
        std::max(ComputeLevelAlphas(std::max(cell, SMALLEST_CELL), steps), SMALLEST_DECADE);
    const double stepY = keepSquared ? base[0] : base[1];
    const int countX = CountDecades(base[0], decade), countY = CountDecades(stepY, decade);
    // The fine lines are never closer than the base steps, whose ratio is kept.
    const double factor =
        countX == countY ? std::pow(10.0, std::max(countX, 1)) : 10.0 * std::max(countX, countY);
    steps.m_coarse = {base[0] * factor, stepY * factor};
    return steps;
}
