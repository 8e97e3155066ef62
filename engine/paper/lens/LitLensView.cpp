/*
 * Works out what a lens shows by doing all its geometry on the camera's near plane. Pixels and
 * scene points are both brought there, where looking through the lens is a mere shift and scaling:
 * the lens's centre goes to the focus, and distances from it are multiplied by the scale. Scope
 * applies that mapping to the camera's frustum, and ProjectThrough applies its inverse to single
 * points. The frustum is copied at construction, so a view goes on describing the ordinary picture
 * while a Scope has changed the camera.
 */
#include "engine/paper/lens/LitLensView.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/hiddenlines/LitHlrSegment.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

/// A point of one window at the same place in another.
QPointF MapBetweenWindows(const QPointF& point, const sglWindow& from, const sglWindow& to) {
    return {std::lerp(to.left, to.right, (point.x() - from.left) / (from.right - from.left)),
            std::lerp(to.bottom, to.top, (point.y() - from.bottom) / (from.top - from.bottom))};
}

sglWindow MakePixelWindow(const QSize& size) {
    return {0, double(size.width()), 0, double(size.height())};
}

} // namespace

QRectF LitLensCircle::GetSquare() const {
    return {m_center - QPointF(m_dRadius, m_dRadius), QSizeF(2 * m_dRadius, 2 * m_dRadius)};
}

bool LitLensCircle::Contains(const QPointF& pixel) const {
    return std::hypot(pixel.x() - m_center.x(), pixel.y() - m_center.y()) <= m_dRadius;
}

QPointF LitLensCircle::ToLocal(const QPointF& pixel) const {
    return QPointF(pixel.x() - m_center.x(), m_center.y() - pixel.y()) / m_dPixelRatio;
}

QPointF LitLensCircle::GetRimPoint(double angle, double margin) const {
    return m_center +
           QPointF(std::cos(angle), -std::sin(angle)) * (m_dRadius + margin * m_dPixelRatio);
}

double LitLensCircle::GetAngle(const QPointF& pixel) const {
    const QPointF local = ToLocal(pixel);
    const double angle = std::atan2(local.y(), local.x());
    // atan2 gives -pi to pi, so the lower half is lifted by a full turn: a pixel straight below
    // the centre gets 3/2 pi instead of -pi/2.
    return angle < 0 ? angle + 2 * std::numbers::pi : angle;
}

int LitLensCircle::GetSegmentCount() const {
    constexpr double SEGMENT_PIXELS = 5, FEWEST = 16, MOST = 2048;
    // A radius of 100 pixels gives 628 / 5, cut to 125 sides. The limits keep tiny circles round
    // and huge ones affordable.
    return int(std::clamp(m_dRadius * 2 * std::numbers::pi / SEGMENT_PIXELS, FEWEST, MOST));
}

LitLensView::LitLensView(const CLitViewport& viewport, const LitLensCircle& circle,
                         const std::optional<sglVec3f>& interest, double scale)
    : m_camera(*viewport.GetCamera()),
      m_circle(circle),
      m_size(viewport.GetSize()),
      m_dScale(scale),
      m_frustum(m_camera.GetFrustum()),
      m_pixels(LitTile::GetCurrent() ? LitTile::GetCurrent()->m_pixels : MakePixelWindow(m_size)) {
    // The centre comes first, since the focus falls back on it when the point of interest is
    // missing or behind the eye, and the half size is measured from it. The top right corner has
    // the smaller pixel y, which is the greater y on the near plane, so both halves come out
    // positive.
    m_center = ToNearPlane(circle.m_center);
    m_focus = interest ? ToNearPlane(*interest).value_or(m_center) : m_center;
    m_halfSize = (ToNearPlane(circle.GetSquare().topRight()) - m_center) * scale;
}

QPointF LitLensView::ToNearPlane(const QPointF& pixel) const {
    // Pixels count from the top and the windows from the bottom, hence the flip. In a viewport of
    // 800 by 600 with a frustum of ±0.4 by ±0.3, pixel (600, 150) becomes (0.2, 0.15).
    return MapBetweenWindows({pixel.x(), m_size.height() - pixel.y()}, m_pixels, m_frustum);
}

std::optional<QPointF> LitLensView::ToNearPlane(const sglVec3f& point) const {
    const sglVec3f seen = m_camera.GetFrame().PointToLocal(point);
    if (!m_camera.IsPerspective()) return QPointF(seen.x, seen.y);
    // The camera looks along its negative z axis. A point level with the eye would divide by zero,
    // and one behind it would appear mirrored. With the near plane at 1, (2, 1, -4) lands on (0.5,
    // 0.25).
    if (!(seen.z < 0)) return {};
    return QPointF(seen.x, seen.y) * (m_camera.GetNear() / -seen.z);
}

QPointF LitLensView::ToPixel(const QPointF& onNearPlane) const {
    const QPointF pixel = MapBetweenWindows(onNearPlane, m_frustum, m_pixels);
    return {pixel.x(), m_size.height() - pixel.y()};
}

std::pair<sglVec3f, sglVec3f> LitLensView::GetFocusRay() const {
    const CLitFrame& eye = m_camera.GetFrame();
    const sglVec3f focus =
        eye.PointToGlobal({float(m_focus.x()), float(m_focus.y()), -float(m_camera.GetNear())});
    if (!m_camera.IsPerspective()) return {focus, -eye.GetZAxis()};
    return {eye.GetOrigin(), (focus - eye.GetOrigin()).normalized()};
}

std::optional<QPointF> LitLensView::Project(const sglVec3f& point) const {
    const std::optional<QPointF> seen = ToNearPlane(point);
    return seen ? std::optional(ToPixel(*seen)) : std::nullopt;
}

std::optional<QPointF> LitLensView::ProjectThrough(const sglVec3f& point) const {
    const std::optional<QPointF> seen = ToNearPlane(point);
    // The focus lands on the lens's centre. At a scale of 0.5, a point 0.1 beside the focus shows
    // 0.2 beside the centre.
    return seen ? std::optional(ToPixel(m_center + (*seen - m_focus) / m_dScale)) : std::nullopt;
}

bool LitLensView::Meets(const CLitBBox& box) const {
    if (box.isEmpty()) return false;
    const CLitFrame& eye = m_camera.GetFrame();
    const sglVec3f center = box.GetCenter() - eye.GetOrigin(), half = box.GetSize() * 0.5f;
    // Whether the box lies beyond the side that passes the near plane at a distance along an axis.
    const auto isBeyond = [&](const sglVec3f& axis, double distance) {
        const bool leans = m_camera.IsPerspective();
        const sglVec3f n =
            leans ? axis + eye.GetZAxis() * float(distance / m_camera.GetNear()) : axis;
        // The farthest that the box extends from its centre along n, so the box is beyond a side
        // only when even its nearest corner is. With the near plane at 1 and a side at 0.5, n is x
        // + 0.5 z. A box of half size 1 around (10, 0, -10) then gives 5 - 1.5 > 0 and is beyond.
        const float reach = half.dot({std::abs(n.x), std::abs(n.y), std::abs(n.z)});
        return n.dot(center) - reach > (leans ? 0 : distance);
    };
    const QPointF low = m_focus - m_halfSize, high = m_focus + m_halfSize;
    // A box is ruled out only if it lies wholly beyond a single side, so one that passes a corner
    // diagonally may still count as met. The near and far planes are not considered.
    return !(isBeyond(eye.GetXAxis(), high.x()) || isBeyond(-eye.GetXAxis(), -low.x()) ||
             isBeyond(eye.GetYAxis(), high.y()) || isBeyond(-eye.GetYAxis(), -low.y()));
}

std::optional<std::pair<double, double>> LitLensView::GetDepths(const CLitBBox& box) const {
    if (box.isEmpty()) return {};
    const QPointF low = m_focus - m_halfSize, high = m_focus + m_halfSize;
    const double near = m_camera.GetNear();
    // The side that passes the near plane at a distance along an axis.
    const auto makeSide = [&](const sglVec3d& inwards, double distance) {
        return m_camera.IsPerspective() ? HlrHalfSpace{inwards + sglVec3d{0, 0, distance / near}, 0}
                                        : HlrHalfSpace{inwards, -distance};
    };
    // In the camera's coordinates. In perspective the four sides pass through the eye, so their
    // offset is 0. The fifth half-space cuts off what is nearer than the near plane; nothing
    // limits the far end.
    const HlrRegion inside{makeSide({1, 0, 0}, low.x()), makeSide({-1, 0, 0}, -high.x()),
                           makeSide({0, 1, 0}, low.y()), makeSide({0, -1, 0}, -high.y()),
                           HlrHalfSpace{{0, 0, -1}, -near}};
    // The bits of a corner say which coordinates are the greater ones.
    constexpr std::array<int, 4> SIDES[] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                            {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};
    std::optional<std::pair<double, double>> depths;
    for (const std::array<int, 4>& side : SIDES) {
        std::vector<sglVec3d> seen;
        for (const int corner : side)
            seen.emplace_back(m_camera.GetFrame().PointToLocal(
                {corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                 corner & 4 ? box.max.z : box.min.z}));
        // Clipping the faces, rather than testing corners, also finds the depths of a face that
        // fills the lens while all its corners lie outside. A face wholly outside adds no points.
        ClipPolygon(seen, inside);
        for (const sglVec3d& point : seen) {
            if (!depths) depths = {-point.z, -point.z};
            depths = {std::min(depths->first, -point.z), std::max(depths->second, -point.z)};
        }
    }
    return depths;
}

QPointF LitLensView::ToTarget(const QPointF& pixel) const {
    return MapBetweenWindows({pixel.x(), m_size.height() - pixel.y()}, m_pixels,
                             MakePixelWindow(m_size));
}

QRect LitLensView::GetTargetSquare() const {
    const QRectF square = m_circle.GetSquare();
    const QRectF target(ToTarget(square.bottomLeft()), ToTarget(square.topRight()));
    // One more pixel on each side leaves room for the rim. In an untiled 800 by 600 viewport, a
    // lens of radius 50 at (100, 100) gives x from 49 to 151 and y from 449 to 551. A lens outside
    // the target gives an empty square.
    return target.adjusted(-1, -1, 1, 1).intersected(QRectF({}, m_size)).toAlignedRect();
}

LitLensView::Scope::Scope(const LitLensView& view)
    : m_camera(view.m_camera), m_frustum(view.m_frustum), m_pFormerTile(LitTile::GetCurrent()) {
    const auto through = [&view](double x, double y) {
        // The whole window is mapped, not just the lens, so the lens's pixels keep their place.
        // For a frustum from -1 to 1 with centre and focus at 0.5 and a scale of 0.5, the result
        // runs from -0.25 to 0.75, where 0.5 is still three quarters across.
        return view.m_focus + (QPointF(x, y) - view.m_center) * view.m_dScale;
    };
    const QPointF low = through(m_frustum.left, m_frustum.bottom);
    const QPointF high = through(m_frustum.right, m_frustum.top);
    const sglWindow shown{low.x(), high.x(), low.y(), high.y()};
    m_camera.SetFrustum(shown);
    if (!m_pFormerTile) return;
    // The current tile carries a frustum of its own, which has to agree with the camera's. A
    // changed copy is made current, so it must live as long as this scope.
    m_tile = *m_pFormerTile;
    m_tile.m_frustum = shown;
    LitTile::SetCurrent(&m_tile);
}

LitLensView::Scope::~Scope() {
    LitTile::SetCurrent(m_pFormerTile);
    m_camera.SetFrustum(m_frustum);
}
