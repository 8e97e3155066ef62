#include "engine/render/renderer/LitOcclusionMap.h"

#include "engine/render/gl/LitGLFrameBuffer.h"

#include <algorithm>
#include <cmath>

namespace {

/// Pixels a side of a tile.
constexpr int TILE = 8;
/// Rows that are read at a time: memory for all of them takes longer to get than to read.
constexpr int BAND = 8 * TILE;
/// Lines reach out from their surfaces by a few pixels.
constexpr float MARGIN = 4;

} // namespace

LitOcclusionMap::LitOcclusionMap(CLitGLFrameBuffer& surfaces, const CLitMatRender& matrices,
                                 bool checkered)
    : m_matrices(matrices) {
    const int width = matrices.GetWidth(), height = matrices.GetHeight();
    if (!matrices.IsCaptured() || surfaces.GetWidth() != width || surfaces.GetHeight() != height)
        return;
    m_nColumns = (width + TILE - 1) / TILE;
    m_nRows = (height + TILE - 1) / TILE;
    m_tiles.resize(std::size_t(m_nColumns) * m_nRows);
    std::vector<float> depths;
    for (int y = 0; y < height; ++y) {
        if (y % BAND == 0) depths = surfaces.ReadDepths({0, y, width, std::min(BAND, height - y)});
        if (depths.empty()) {
            m_tiles.clear();
            return;
        }
        float* const line = &depths[std::size_t(y % BAND) * width];
        // The other pixel of each two is as far as can be.
        for (int x = 0; checkered && x + 1 < width; x += 2)
            line[x] = line[x + 1] = std::min(line[x], line[x + 1]);
        Range* const tiles = &m_tiles[std::size_t(y / TILE) * m_nColumns];
        for (int x = 0; x < width; ++x) {
            Range& tile = tiles[x / TILE];
            tile.m_fNearest = std::min(tile.m_fNearest, line[x]);
            tile.m_fFarthest = std::max(tile.m_fFarthest, line[x]);
        }
    }
}

bool LitOcclusionMap::IsHidden(const CLitBBox& box) const {
    return HoldsUnder(box, [](const Range& tile, const Range& depths) {
        return tile.m_fFarthest < depths.m_fNearest;
    });
}

bool LitOcclusionMap::IsInFront(const CLitBBox& box) const {
    return HoldsUnder(box, [](const Range& tile, const Range& depths) {
        return tile.m_fNearest > depths.m_fFarthest;
    });
}

template <class Holds>
bool LitOcclusionMap::HoldsUnder(const CLitBBox& box, Holds holds) const {
    if (m_tiles.empty() || box.isEmpty()) return false;
    std::vector<sglVec3f> corners;
    box.GetCorners(corners);
    CLitBBox seen;
    for (const sglVec3f& corner : corners)
        seen.ExtendBy(m_matrices.GetProjected(corner, false));
    // What reaches behind the viewer has no box in the window.
    if (!(seen.min.z > 0 && seen.max.z < 1)) return false;
    const auto tileAt = [](float pixel, int count) {
        return int(std::clamp(std::floor(pixel / TILE), 0.0f, float(count - 1)));
    };
    const int left = tileAt(seen.min.x - MARGIN, m_nColumns);
    const int right = tileAt(seen.max.x + MARGIN, m_nColumns);
    const int top = tileAt(seen.max.y + MARGIN, m_nRows);
    for (int row = tileAt(seen.min.y - MARGIN, m_nRows); row <= top; ++row) {
        const Range* const tiles = &m_tiles[std::size_t(row) * m_nColumns];
        if (!std::all_of(tiles + left, tiles + right + 1, [&](const Range& tile) {
                return holds(tile, Range{seen.min.z, seen.max.z});
            }))
            return false;
    }
    return true;
}
