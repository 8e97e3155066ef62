#pragma once

#include "sgl/sglMatrix.h"

#include <cstdint>
#include <vector>

class sglGeoSet;

/// A surface, or a piece of one, that light falls on from above.
struct LitShadowCaster {
    const sglGeoSet* m_pSurface;
    /// From the surface's coordinates to the pixels of the image.
    sglMatrixf m_toPixels;
    /// Planes in the surface's coordinates: what lies behind any of them casts no shadow.
    std::vector<sglVec4f> m_bounds;
    std::uint8_t m_nOpacity = 255;
};

/// How much of the light is held up at each pixel of a square, row by row. All processors draw:
/// that takes less time than drivers need to get the small image ready and back.
std::vector<std::uint8_t> LitMakeShadowImage(int side, std::vector<LitShadowCaster> casters);
