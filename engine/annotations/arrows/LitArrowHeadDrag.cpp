/*
 * Turns dragged handle positions into a head's length, half width and back fraction, working from
 * sizes read once at construction.
 */
#include "engine/annotations/arrows/LitArrowHeadDrag.h"

#include "engine/annotations/arrows/LitDrawRLArrow.h"

#include <algorithm>

LitArrowHeadDrag::LitArrowHeadDrag(const CLitDrawRLArrow& arrow)
    : m_fHalfThickness(arrow.GetSizes(0).m_fWidth / 2),
      m_fLength(arrow.GetSizes(0).m_fHeadLength),
      m_fHalfWidth(arrow.GetSizes(0).m_fHeadHalfWidth),
      m_fBack(arrow.GetSizes(0).m_fBack) {}

sglVec2f LitArrowHeadDrag::DragBarb(float back, float across, float room) const {
    const auto limit = [&](const sglVec2f& barb) {
        return sglVec2f{
            std::min({std::max({barb.x, m_fHalfThickness, m_fBack}), room, room + m_fBack}),
            std::max(barb.y, m_fHalfThickness)};
    };
    const sglVec2f barb = limit({back, across}), junction{m_fLength - m_fBack, m_fHalfThickness};
    // Compares the slopes of barb and junction as seen from the tip. With the junction at (10, 2),
    // a barb at (20, 3) gives 30 < 40, so it is turned onto the junction's line at its old
    // distance, to about (19.8, 4).
    const bool tooSlender = junction.x * barb.y < junction.y * barb.x;
    if (!tooSlender || m_fLength == 0) return barb;
    return limit(junction * (barb.length() / junction.length()));
}

float LitArrowHeadDrag::DragJunction(float back, float room) const {
    if (!(m_fLength > 0 && m_fHalfWidth > 0)) return 0;
    // At the lower bound the flank is just as wide as the band.
    back = std::max(std::min({back, room, 2 * m_fLength}),
                    m_fHalfThickness * m_fLength / m_fHalfWidth);
    // Near the barbs it snaps to a plain triangle.
    return std::abs(back - m_fLength) < 0.05f * m_fLength ? 0 : 1 - back / m_fLength;
}

float LitArrowHeadDrag::LimitHalfThickness(float half) const {
    if (m_fLength > 0) half = std::min(half, m_fHalfWidth * (m_fLength - m_fBack) / m_fLength);
    return std::max(half, 0.0f);
}
