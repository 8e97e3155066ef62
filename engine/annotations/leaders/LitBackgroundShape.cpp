/*
 * Turns a text's box into the corner points of the shape behind it. Rectangle and square are made
 * from a centre and half sizes; circle, ellipse and rhombus are points on an ellipse, the rhombus
 * with just four of them.
 */
#include "engine/annotations/leaders/LitBackgroundShape.h"

#include <QRectF>

#include <algorithm>
#include <numbers>

namespace {

std::vector<sglVec2f> MakeBoxOutline(const sglVec2f& center, const sglVec2f& half) {
    return {center - half, center + sglVec2f{half.x, -half.y}, center + half,
            center + sglVec2f{-half.x, half.y}};
}

// The first point isn't repeated at the end. Four corners lie at 0, 90, 180 and 270 degrees, which
// are the tips of a rhombus.
std::vector<sglVec2f> MakeRoundOutline(const sglVec2f& center, const sglVec2f& radii, int corners) {
    std::vector<sglVec2f> points;
    points.reserve(std::size_t(corners));
    for (int i = 0; i < corners; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(corners);
        points.push_back(center + sglVec2f{radii.x * std::cos(angle), radii.y * std::sin(angle)});
    }
    return points;
}

} // namespace

std::vector<sglVec2f> GetBackgroundOutline(std::int32_t shape, const QRectF& box) {
    constexpr int SEGMENTS = 32;
    const sglVec2f center{float(box.center().x()), float(box.center().y())};
    const sglVec2f size{float(box.width()), float(box.height())};
    // Half the longer side: a box of 40 by 10 gives 20, so its square is 40 wide. The same box
    // gets half axes of 24 and 6 as an ellipse, and 30 and 7.5 as a rhombus.
    const float radius = std::max(size.x, size.y) / 2;
    switch (shape) {
    case LIT_BACKGROUND_NONE:
    case LIT_BACKGROUND_RECTANGLE:
        return MakeBoxOutline(center, size / 2);
    case LIT_BACKGROUND_SQUARE:
        return MakeBoxOutline(center, {radius, radius});
    case LIT_BACKGROUND_CIRCLE:
        return MakeRoundOutline(center, {radius, radius}, SEGMENTS);
    case LIT_BACKGROUND_ELLIPSE:
        return MakeRoundOutline(center, size * 0.6f, SEGMENTS);
    case LIT_BACKGROUND_RHOMBUS:
        return MakeRoundOutline(center, size * 0.75f, 4);
    default:
        return {};
    }
}
