#include "engine/annotations/callouts/LitDepthMap.h"

#include <algorithm>
#include <cassert>

LitDepthMap::LitDepthMap(const QSize& size, std::vector<float> depths)
    : m_size(depths.empty() ? QSize(0, 0) : size), m_depths(std::move(depths)) {
    assert(m_depths.size() == std::size_t(m_size.width()) * std::size_t(m_size.height()));
}

bool LitDepthMap::IsOnLabel(const sglVec2f& point, int reach) const {
    const QRectF square(point.x - float(reach), point.y - float(reach), 2 * reach, 2 * reach);
    return std::ranges::any_of(m_labels,
                               [&](const QRectF& label) { return label.intersects(square); });
}

bool LitDepthMap::IsFree(const sglVec2f& point, int reach) const {
    const int x = int(point.x + 0.5f), y = m_size.height() - int(point.y + 0.5f);
    return IsPixelFree(x, y) && IsPixelFree(x - reach, y - reach) &&
           IsPixelFree(x + reach, y - reach) && IsPixelFree(x - reach, y + reach) &&
           IsPixelFree(x + reach, y + reach) && !IsOnLabel(point, reach);
}

bool LitDepthMap::IsPixelFree(int x, int y) const {
    if (x < 0 || y < 0 || x >= m_size.width() || y >= m_size.height()) return true;
    return m_depths[std::size_t(y) * std::size_t(m_size.width()) + std::size_t(x)] == 1.0f;
}
