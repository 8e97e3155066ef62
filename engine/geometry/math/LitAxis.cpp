/*
 * Measures how lines in space lie to points, planes and other lines, and the angle between
 * vectors. A line is stored in single precision with its direction normalised on entry; distances
 * are worked out in double and rounded only where points are handed out.
 */
#include "engine/geometry/math/LitAxis.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/geometry/math/LitLocation.h"

namespace {

constexpr double kNullLength = 1e-7;

} // namespace

CLitAxis::CLitAxis(const CLitLocation& location)
    : CLitAxis(location.GetFrame().GetOrigin(), location.GetFrame().GetZAxis()) {}

float CLitAxis::Init(const sglVec3f& origin, const sglVec3f& direction) {
    m_vOrigin = origin;
    m_vDirection = direction;
    return m_vDirection.normalize();
}

double CLitAxis::SquaredDistanceTo(const sglVec3f& point) const {
    sglVec3f foot;
    return ProjectPoint(point, foot);
}

double CLitAxis::ProjectPoint(const sglVec3f& point, sglVec3f& foot) const {
    // Normalised again in double, because a float direction has length 1 only to float precision.
    const sglVec3d direction = sglVec3d(m_vDirection).normalized();
    const sglVec3d offset = sglVec3d(point) - sglVec3d(m_vOrigin);
    const sglVec3d along = direction * offset.dot(direction);
    foot = sglVec3f(sglVec3d(m_vOrigin) + along);
    return (offset - along).dot(offset - along);
}

double CLitAxis::DistanceTol(const CLitAxis& other, double tolerance, sglVec3f* onThis,
                             sglVec3f* onOther) const {
    sglVec3d d1(m_vDirection), d2(other.m_vDirection);
    if (d1.equals({}, kNullLength) || d2.equals({}, kNullLength)) return -1;
    d1.normalize();
    d2.normalize();

    const CLitCmp<double> cmp(tolerance);
    const sglVec3d o1(m_vOrigin), o2(other.m_vOrigin), apart = o2 - o1;
    const double cosine = d1.dot(d2);
    sglVec3d q1, q2;
    if (cmp.IsEqual(std::fabs(cosine), 1)) {
        q1 = o1 + d1 * apart.dot(d1);
        q2 = o2;
    } else {
        const double square = 1 - cosine * cosine;
        if (cmp.IsZero(square)) return -1;
        // For the x axis and a line through (3, 4, 5) along y, cosine is 0 and s is 3, so the
        // points are (3, 0, 0) and (3, 0, 5), 5 apart.
        const double s = (d1.dot(apart) - cosine * d2.dot(apart)) / square;
        q1 = o1 + d1 * s;
        q2 = o2 + d2 * (cosine * s - d2.dot(apart));
    }
    if (onThis) *onThis = sglVec3f(q1);
    if (onOther) *onOther = sglVec3f(q2);
    return q1.distance(q2);
}

sglVec3f IntersectAxisWithCoordinatePlane(const CLitAxis& axis, int coordinate) {
    const float slope = axis.GetDirection()[coordinate];
    // An axis that lies in the plane also ends here, as there is no slope to divide by.
    if (CLitCmp<float>(1e-10f).IsZero(slope)) return {};
    return axis.GetOrigin() + axis.GetDirection() * (-axis.GetOrigin()[coordinate] / slope);
}

double OrientedAngle(const sglVec3f& a, const sglVec3f& b, const sglVec3f& n) {
    if (a.equals({}, kNullLength) || b.equals({}, kNullLength)) return 0;
    const sglVec3f unitA = a.normalized(), unitB = b.normalized();
    // Rounding can push the product just past 1, where acos gives NaN.
    const double angle = std::acos(std::clamp(double(unitA.dot(unitB)), -1.0, 1.0));
    // From x to -y around z the cross product points down, so pi / 2 becomes 3 pi / 2. The slack
    // keeps equal directions at 0 instead of 2 pi.
    return unitA.cross(unitB).dot(n) > -kNullLength ? angle : 2 * std::numbers::pi - angle;
}
