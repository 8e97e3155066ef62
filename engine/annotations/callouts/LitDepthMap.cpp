/*
 * Answers whether a label-sized box would cover the model or another label, from a depth picture
 * and a list of label boxes. IsFree samples a few pixels of the picture and then asks IsOnLabel;
 * its points come counted from the top and are flipped to rows that run from the bottom up. A map
 * without depths gets an empty size, so every pixel lies outside it and counts as free.
 */
#include "engine/annotations/callouts/LitDepthMap.h"

#include <algorithm>
#include <cassert>
#include <cmath>

LitDepthMap::LitDepthMap(const QSize& size, std::vector<float> depths)
    : m_size(depths.empty() ? QSize(0, 0) : size), m_depths(std::move(depths)) {
    assert(m_depths.size() == std::size_t(m_size.width()) * std::size_t(m_size.height()));
}

bool LitDepthMap::IsOnLabel(const sglVec2f& point, const sglVec2f& size) const {
    const QRectF box(point.x - size.x / 2, point.y - size.y / 2, size.x, size.y);
    return std::ranges::any_of(m_labels,
                               [&](const QRectF& label) { return label.intersects(box); });
}

bool LitDepthMap::IsFree(const sglVec2f& point, const sglVec2f& size) const {
    const int x = int(point.x + 0.5f), y = m_size.height() - int(point.y + 0.5f);
    // Beyond the picture everything is free.
    const float width = std::min(size.x, 2 * float(m_size.width())),
                height = std::min(size.y, 2 * float(m_size.height()));
    const int reachX = int(width / 2 + 0.5f), reachY = int(height / 2 + 0.5f);
    const int squares = std::max(int(std::lround(width / std::max(height, 1.0f))), 1);
    // Every second column is the middle of a square, the others are sides.
    for (int i = 0; i <= 2 * squares; ++i) {
        // A box of 90 by 30 makes 3 squares with a reachX of 45: the columns lie at -45, -30, -15,
        // 0, 15, 30 and 45 from x.
        const int column = x - reachX + reachX * i / squares;
        if (i % 2 ? !IsPixelFree(column, y)
                  : !IsPixelFree(column, y - reachY) || !IsPixelFree(column, y + reachY))
            return false;
    }
    return !IsOnLabel(point, size);
}

bool LitDepthMap::IsPixelFree(int x, int y) const {
    if (x < 0 || y < 0 || x >= m_size.width() || y >= m_size.height()) return true;
    return m_depths[std::size_t(y) * std::size_t(m_size.width()) + std::size_t(x)] == 1.0f;
}
