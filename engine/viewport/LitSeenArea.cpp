/*
 * Compares points of the world with the depths drawn around their pixel. The constructor reads a
 * square of distances once, and FindPlace projects a point and gathers the nearest and farthest
 * surface in the 3 by 3 pixels about it, from that square or from a new small one. Shows and Hides
 * judge by this range, widened by SLACK pixels, while ReachesTo looks at the whole square.
 */
#include "engine/viewport/LitSeenArea.h"

#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <cassert>
#include <limits>

namespace {

/// A steep surface is some pixels deeper beside a point.
constexpr double SLACK = 4;

} // namespace

// With near 1 and far 100, a depth of 0.5 is 1.98 away in perspective and 50.5 without. A negative
// near is moved to 0 along with far, so -5 to 15 becomes 0 to 20; FindPlace shifts its points by
// the same 5.
double GetDistanceAtDepth(const CLitCamera& camera, double depth) {
    const double near = std::max(camera.GetNear(), 0.0);
    const double far = near + camera.GetFar() - camera.GetNear();
    return camera.IsPerspective() ? near * far / (far - (far - near) * depth)
                                  : (far - near) * depth + near;
}

LitSeenArea::LitSeenArea(const CLitViewport& viewport, const QPoint& middle, int reach)
    : m_viewport(viewport),
      m_area(middle - QPoint(reach, reach), QSize(2 * reach + 1, 2 * reach + 1)),
      m_distances(viewport.ReadDistances(m_area)) {}

double LitSeenArea::GetDistance(const QPoint& pixel) const {
    assert(m_area.contains(pixel));
    const QPoint place = pixel - m_area.topLeft();
    // Rows follow each other from the top: with reach 1, the pixel to the right of the middle is 1
    // * 3 + 2 = 5.
    return m_distances[std::size_t(place.y() * m_area.width() + place.x())];
}

double LitSeenArea::GetPixelLength(double distance) const {
    const CLitCamera& camera = *m_viewport.GetCamera();
    const sglWindow& window = camera.GetFrustum();
    const double length = (window.top - window.bottom) / m_viewport.GetSize().height();
    // The frustum window is measured at the near distance, so in perspective a pixel covers more
    // the farther away it is.
    return camera.IsPerspective() ? length * distance / camera.GetNear() : length;
}

std::optional<LitSeenArea::Place> LitSeenArea::FindPlace(const sglVec3f& point) const {
    const CLitCamera& camera = *m_viewport.GetCamera();
    const CLitFrame& frame = camera.GetFrame();
    const sglVec3d way = sglVec3d(point) - sglVec3d(frame.GetOrigin());
    // Without perspective, what is seen may begin behind the eye.
    const double distance = -way.dot(sglVec3d(frame.GetZAxis())) +
                            (camera.IsPerspective() ? 0 : std::max(-camera.GetNear(), 0.0));
    if (camera.IsPerspective() && distance <= 0) return {};
    const sglWindow& window = camera.GetFrustum();
    const double length = GetPixelLength(distance);
    const double enlargement = camera.IsPerspective() ? distance / camera.GetNear() : 1;
    const double x = (way.dot(sglVec3d(frame.GetXAxis())) - window.left * enlargement) / length;
    const double y = (window.top * enlargement - way.dot(sglVec3d(frame.GetYAxis()))) / length;
    const QSize size = m_viewport.GetSize();
    if (!(x >= 0 && x < size.width() && y >= 0 && y < size.height())) return {};

    const QPoint pixel{int(x), int(y)};
    const QRect around(pixel - QPoint(1, 1), QSize(3, 3));
    // The new area is exactly the 3 by 3 pixels needed, so this goes one level deep, at the price
    // of reading the picture again.
    if (!m_area.contains(around)) return LitSeenArea(m_viewport, pixel, 1).FindPlace(point);
    // One undrawn pixel makes the farthest infinite, and then Hides is false.
    double nearest = std::numeric_limits<double>::infinity(), farthest = 0;
    for (int row = around.top(); row <= around.bottom(); ++row)
        for (int column = around.left(); column <= around.right(); ++column) {
            nearest = std::min(nearest, GetDistance({column, row}));
            farthest = std::max(farthest, GetDistance({column, row}));
        }
    const double slack = SLACK * length;
    return Place{distance, nearest - slack, farthest + slack};
}

// With surfaces from 10 to 12 and a slack of 0.4, a point at 11 is shown and one at 13 is hidden.
// One at 9 is neither, so Hides isn't the opposite of this.
bool LitSeenArea::Shows(const sglVec3f& point) const {
    const std::optional<Place> place = FindPlace(point);
    return !place ||
           (place->m_dDistance >= place->m_dNearest && place->m_dDistance <= place->m_dFarthest);
}

bool LitSeenArea::Hides(const sglVec3f& point) const {
    const std::optional<Place> place = FindPlace(point);
    return place && place->m_dDistance > place->m_dFarthest;
}

bool LitSeenArea::ReachesTo(double distance) const {
    // An undrawn pixel within reach is infinitely far and makes this true.
    return std::ranges::max(m_distances) >= distance - SLACK * GetPixelLength(distance);
}
