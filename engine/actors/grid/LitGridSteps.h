#pragma once

#include <array>

/// The spacing and the opacities of a grid's two levels of lines at a certain zoom. The fine level
/// has a tenth of the coarse spacing, and fades as the zoom moves through a decade.
struct LitGridSteps {
    /// `cell` is the length in the plane that is about 30 pixels long on the screen; the base steps
    /// are those of the grid's settings.
    static LitGridSteps Choose(double cell, const std::array<double, 2>& base, bool keepSquared);

    /// Along x and y.
    std::array<double, 2> m_coarse{};
    /// Factors of the grid's opacity, out of 255.
    /// @{
    int m_nCoarseAlpha = 255;
    int m_nFineAlpha = 0;
    /// @}
};
