#pragma once

#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class CLitRasterSurfaceBase;

/// Hue in sectors from 0 to 6, saturation and value from 0 to 1; red, green and blue from 0 to 1.
/// @{
sglVec3f RgbToHsv(const sglVec3f& rgb);
sglVec3f HsvToRgb(const sglVec3f& hsv);
/// @}

/// Between 0x00RRGGBB and three bytes in which distance respects the circle of hues: the cosine
/// and sine of the hue, both times the saturation, and the value.
/// @{
std::uint32_t RgbToChromaCode(std::uint32_t rgb);
std::uint32_t ChromaCodeToRgb(std::uint32_t code);
/// @}

/// Finds a palette of `count` colours for a 32-bit surface by k-means clustering; the same input
/// always gives the same palette. Returns 256 colours: the distinct `fixedColors`, those found,
/// then black. Empty for another depth, a count below 1, or when the user presses Escape.
std::vector<CLitColor> ComputeDominantColors(const CLitRasterSurfaceBase& surface, int count,
                                             bool useChromaCode, bool excludeBackground,
                                             const CLitColor& background,
                                             const std::vector<CLitColor>& fixedColors);
