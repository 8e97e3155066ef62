/*
 * Draws arcs and lines, and finds points on them and boxes around them. A curve is described in
 * the axes of its own frame: rays are brought into that frame, the polyline from ListCorners is
 * searched there, and results go back to global space. Drawing pushes the frame's matrix and
 * leaves the shape to DrawLocal and DrawAxis.
 */
#include "engine/geometry/math/LitCurve.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <GL/gl.h>

#include "engine/geometry/math/LitAxis.h"
#include "Fennix/property/LitCmp.h"

namespace {

constexpr float kCircle = std::numbers::pi_v<float> * 2;

void drawDashed(GLushort pattern, const sglVec3f& from, const sglVec3f& to) {
    glPushAttrib(GL_LINE_BIT);
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(1, pattern);
    glBegin(GL_LINES);
    glVertex3fv(from.data());
    glVertex3fv(to.data());
    glEnd();
    glPopAttrib();
}

} // namespace

void CLitCurve::Render(bool full) const {
    m_frFrame->PushGLMatrix();
    DrawLocal(full);
    glPopMatrix();
}

void CLitCurve::RenderAxis() const {
    m_frFrame->PushGLMatrix();
    DrawAxis();
    glPopMatrix();
}

sglVec3f CLitCurve::FindNearestPoint(const CLitAxis& ray) const {
    const CLitAxis local = m_frFrame->AxisToLocal(ray);
    const std::vector<sglVec3f> corners = ListCorners();
    std::vector<sglVec3f> points;
    CLitBBox box;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
        const sglVec3f way = corners[i + 1] - corners[i];
        const CLitAxis segment(corners[i], way);
        // If two corners coincide the segment has no direction; Distance then leaves this point
        // alone and the corner itself is used.
        sglVec3f point = corners[i];
        segment.Distance(local, &point);
        // The closest point of the endless line may lie beyond the segment, so its place is
        // clamped to the segment's length.
        const float along = (point - corners[i]).dot(segment.GetDirection());
        points.push_back(corners[i] +
                         segment.GetDirection() * std::clamp(along, 0.0f, way.length()));
        box.ExtendBy(corners[i]);
    }
    const auto getDistance = [&local](const sglVec3f& point) {
        return std::sqrt(double(local.SquaredDistanceTo(point)));
    };
    // Seen from its side, a circle passes the ray twice, and one doesn't see the farther place.
    constexpr double ROUNDING = 1e-3;
    // For a whole circle of radius 1 the diagonal is about 2.83, so places up to about 0.003
    // farther from the ray than the best still count.
    const double least =
        getDistance(std::ranges::min(points, {}, getDistance)) + ROUNDING * box.GetDiagonal();
    std::erase_if(points, [&](const sglVec3f& point) { return getDistance(point) > least; });
    const sglVec3f way = local.GetDirection();
    // Of the places left, the ray reaches the one with the least product first.
    return m_frFrame->PointToGlobal(
        std::ranges::min(points, {}, [&way](const sglVec3f& point) { return point.dot(way); }));
}

sglVec3f CLitCurve::FindForemostPoint(const CLitAxis& ray) const {
    // Only the direction of the ray matters here, not its origin.
    const sglVec3f way = m_frFrame->AxisToLocal(ray).GetDirection();
    return m_frFrame->PointToGlobal(
        std::ranges::min(ListCorners(), {}, [&way](const sglVec3f& p) { return p.dot(way); }));
}

CLitBBox CLitCurve::GetBound() const {
    CLitBBox box = GetLocalBound();
    // The box of a turned box can be larger than the curve needs; CLitArc::GetExtent works from
    // the arc itself.
    box.Transform(m_frFrame->GetMatrix());
    return box;
}

bool CLitArc::SetAngle(double angle) {
    m_dAngle = angle;
    if (!CLitCmp<float>::Default().IsEqual(float(angle), kCircle)) return false;
    m_bFull = true;
    return true;
}

void CLitArc::SetFull() {
    m_bFull = true;
    m_dAngle = kCircle;
}

std::vector<sglVec3f> CLitArc::ListCorners(double sweep) const {
    constexpr int SEGMENTS = 128;
    std::vector<sglVec3f> corners;
    // Both ends are included, which makes 129 corners; in a full circle the last falls on the
    // first.
    for (int i = 0; i <= SEGMENTS; ++i) {
        const double angle = i * sweep / SEGMENTS;
        corners.push_back(
            {float(m_dRadius * std::cos(angle)), float(m_dRadius * std::sin(angle)), 0});
    }
    return corners;
}

void CLitArc::DrawLocal(bool full) const {
    glBegin(GL_LINE_STRIP);
    for (const sglVec3f& corner : ListCorners(full ? kCircle : m_dAngle))
        glVertex3fv(corner.data());
    glEnd();
    if (full) DrawAxis();
}

void CLitArc::DrawAxis() const {
    const float radius = float(m_dRadius);
    // drawDashed saves the line state too, but only after the width has changed here.
    glPushAttrib(GL_LINE_BIT);
    glLineWidth(1);
    drawDashed(0x0CFF, {0, 0, -radius}, {0, 0, radius});
    glPopAttrib();
}

CLitBBox CLitArc::GetExtent(const sglMatrixf& place) const {
    CLitFrame frame = GetFrame();
    frame.ApplyMatrix(place);
    CLitBBox box;
    const auto pass = [&](double angle) {
        // atan2 gives angles from -pi to pi while the sweep counts from 0, so -pi / 2 is tried as
        // 3 pi / 2 and drops out for a quarter arc.
        const double turn = angle < 0 ? angle + kCircle : angle;
        if (turn <= m_dAngle)
            box.ExtendBy(frame.PointToGlobal(
                {float(m_dRadius * std::cos(turn)), float(m_dRadius * std::sin(turn)), 0}));
    };
    pass(0);
    pass(m_dAngle);
    // Along each axis, the circle reaches farthest at two opposite points.
    for (const int axis : {0, 1, 2}) {
        // With x and y the shares of the frame's axes, the point at angle t lies at radius * (x
        // cos t + y sin t) from the centre, which peaks at atan2(y, x). Half a turn on is the
        // other extreme.
        const double farthest = std::atan2(frame.GetYAxis()[axis], frame.GetXAxis()[axis]);
        pass(farthest);
        pass(farthest > 0 ? farthest - kCircle / 2 : farthest + kCircle / 2);
    }
    return box;
}

CLitBBox CLitArc::GetLocalBound() const {
    // Bounds the whole circle, however short the arc.
    const float radius = float(m_dRadius);
    return {{radius, radius, 0}, {-radius, -radius, 0}};
}

void CLitLine::DrawLocal(bool) const {
    const sglVec3f end{float(m_dLength), 0, 0};
    // With depth testing on, this pass draws the visible part solid, and the GL_GREATER pass
    // dashes what lies behind other things.
    glDepthFunc(GL_LEQUAL);
    glBegin(GL_LINES);
    glVertex3f(0, 0, 0);
    glVertex3fv(end.data());
    glEnd();
    glDepthFunc(GL_GREATER);
    drawDashed(0x0F0F, {}, end);
    glDepthFunc(GL_LEQUAL);
}

CLitBBox CLitLine::GetLocalBound() const {
    // The margin gives the line some thickness, so that no size of its box is 0.
    return {{-0.01f, -0.01f, -0.01f}, {float(m_dLength), 0.01f, 0.01f}};
}
