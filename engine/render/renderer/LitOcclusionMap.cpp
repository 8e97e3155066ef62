#include "engine/render/renderer/LitOcclusionMap.h"

#include "engine/render/gl/LitGLFrameBuffer.h"

#include <algorithm>
#include <cmath>

namespace {

/// Pixels a side of a tile.
constexpr int TILE = 8;
/// Lines reach out from their surfaces by a few pixels.
constexpr float MARGIN = 4;

} // namespace

LitOcclusionMap::LitOcclusionMap(CLitGLFrameBuffer& surfaces, const CLitMatRender& matrices)
    : m_matrices(matrices) {
    const std::vector<float> depths = surfaces.ReadDepthBuffer();
    const int width = matrices.GetWidth(), height = matrices.GetHeight();
    if (!matrices.IsCaptured() || depths.size() != std::size_t(width) * height) return;
    m_nColumns = (width + TILE - 1) / TILE;
    m_nRows = (height + TILE - 1) / TILE;
    m_farthest.resize(std::size_t(m_nColumns) * m_nRows);
    for (int y = 0; y < height; ++y) {
        const float* const line = &depths[std::size_t(y) * width];
        float* const tiles = &m_farthest[std::size_t(y / TILE) * m_nColumns];
        for (int x = 0; x < width; ++x)
            tiles[x / TILE] = std::max(tiles[x / TILE], line[x]);
    }
}

bool LitOcclusionMap::IsHidden(const CLitBBox& box) const {
    if (m_farthest.empty() || box.isEmpty()) return false;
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
        const float* const tiles = &m_farthest[std::size_t(row) * m_nColumns];
        if (std::any_of(tiles + left, tiles + right + 1,
                        [&](float farthest) { return farthest >= seen.min.z; }))
            return false;
    }
    return true;
}
