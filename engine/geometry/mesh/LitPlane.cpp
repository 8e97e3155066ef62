/*
 * Cuts triangles with a plane and collects the pieces of the section as pairs of end points. The
 * triangles stay in their own coordinates: SetGeometryFrame brings the plane to them, and has to
 * be called before geometry in another frame is tested. GetSide sorts corners into below, on and
 * above with room for rounding, IntersectTriangle decides by that which sides to cut, and Cross
 * returns the points in global coordinates.
 */
#include "engine/geometry/mesh/LitPlane.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>
#include <cmath>
#include <limits>

CLitPlane::CLitPlane(const CLitFrame& frame, Face face, double distance)
    : m_origin(frame.GetOrigin()),
      m_normal(sglVec3d(frame.GetZAxis()).normalized()),
      m_face(face),
      m_dRounding(4 * std::numeric_limits<float>::epsilon() *
                  std::max(distance, m_origin.length())) {
    SetGeometryFrame({});
}

void CLitPlane::SetGeometryFrame(const CLitFrame& frame) {
    m_placement = frame.GetMatrix();
    m_dScale = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const sglVec3d column(m_placement.column(axis));
        // With these, a local point p has the height m_dBase + m_slope · p, without being
        // transformed first.
        m_slope[axis] = m_normal.dot(column);
        m_dScale = std::max(m_dScale, column.length());
    }
    const sglVec3d offset = sglVec3d(frame.GetOrigin()) - m_origin;
    m_dBase = m_normal.dot(offset);
    m_dReach = offset.length();
}

int CLitPlane::GetSide(const sglVec3f& point) const {
    // Planes are mostly laid onto a face: their direction and place have been rounded several
    // times.
    constexpr double ROUNDING = 32 * std::numeric_limits<float>::epsilon();
    const double reach =
        m_dReach + m_dScale * (std::fabs(point.x) + std::fabs(point.y) + std::fabs(point.z));
    // The margin grows with the coordinates: a reach of 1000 alone allows about 0.004.
    const double height = GetHeight(point), least = ROUNDING * reach + m_dRounding;
    return height < -least ? -1 : height > least;
}

// Always from below to above: both triangles of an edge get the very same point.
sglVec3f CLitPlane::Cross(const sglVec3f& below, const sglVec3f& above) const {
    // A corner that counts as on the plane may lie slightly beyond it, so the heights are clamped
    // and the share stays within 0 and 1. Heights of 3 and -1 give 3 / 4, three quarters of the
    // way down.
    const double height = std::max(GetHeight(above), 0.0);
    const double share = height / (height - std::min(GetHeight(below), 0.0));
    const sglVec3d local = sglVec3d(above) + (sglVec3d(below) - sglVec3d(above)) * share;
    sglVec3d global(m_placement.column(3));
    for (int axis = 0; axis < 3; ++axis)
        global += sglVec3d(m_placement.column(axis)) * local[axis];
    return sglVec3f(global);
}

std::optional<sglVec3f> CLitPlane::IntersectSegment(const sglVec3f& from,
                                                    const sglVec3f& to) const {
    const double a = GetHeight(from), b = GetHeight(to);
    // Tested without a margin. A segment parallel to the plane gives no point, even if it lies in
    // it.
    if (a == b || !(std::min(a, b) <= 0 && std::max(a, b) >= 0)) return {};
    return a < b ? Cross(from, to) : Cross(to, from);
}

bool CLitPlane::IntersectTriangle(const sglVec3f& a, const sglVec3f& b, const sglVec3f& c,
                                  std::vector<sglVec3f>& ends) const {
    const sglVec3f* const corners[] = {&a, &b, &c};
    const int sides[] = {GetSide(a), GetSide(b), GetSide(c)};
    if (sides[0] == sides[1] && sides[1] == sides[2]) return !sides[0];
    // Corners on the plane go to one side, so that an edge lying in it comes from one of its two
    // triangles. With LIT_ABOVE they count as above: sides 0, 0, 1 give nothing, 0, 0, -1 give the
    // edge.
    const int highest = m_face == Face::LIT_ABOVE ? -1 : 0;
    const bool below[] = {sides[0] <= highest, sides[1] <= highest, sides[2] <= highest};
    if (below[0] == below[1] && below[1] == below[2]) return false;
    sglVec3f down, up;
    for (int from = 0; from < 3; ++from) {
        const int to = (from + 1) % 3;
        if (below[from] && !below[to]) up = Cross(*corners[from], *corners[to]);
        if (!below[from] && below[to]) down = Cross(*corners[to], *corners[from]);
    }
    // A triangle that only touches the plane with a corner has the same point twice and adds
    // nothing.
    if (down != up) ends.insert(ends.end(), {down, up});
    return false;
}

bool CLitPlane::IntersectsBox(const sglBoxBound& box) const {
    if (box.isEmpty()) return false;
    sglVec3f lowest = box.min, highest = box.max;
    // Picks the corners that are lowest and highest along the normal. Where the slope is negative,
    // the larger coordinate lies lower.
    for (int axis = 0; axis < 3; ++axis)
        if (m_slope[axis] < 0) std::swap(lowest[axis], highest[axis]);
    return GetSide(lowest) <= 0 && GetSide(highest) >= 0;
}

bool CLitPlane::AppendSection(const sglGeoSet& set, std::vector<sglVec3f>& ends) const {
    const sglGeoTopology topology = set.getTopology();
    const sglIndexPtr* const indices = topology.vertexIndices;
    if (!set.isValid() || (indices && !indices->isUsable()) ||
        (topology.lengths && !topology.lengths->isUsable()))
        return false;
    const auto at = [&](std::size_t corner) {
        return set.getVertices().getPoint<float>(indices ? (*indices)[corner] : corner);
    };
    bool liesInPlane = false;
    sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          // `|=` doesn't stop at the first true, so the remaining triangles still
                          // add their ends.
                          liesInPlane |= IntersectTriangle(at(a), at(b), at(c), ends);
                      });
    return liesInPlane;
}

sglRef<sglLineSet> CLitPlane::Section(const sglGeoSet& set) const {
    std::vector<sglVec3f> ends;
    AppendSection(set, ends);
    if (ends.empty()) return nullptr;
    const auto lines = sglMake<sglLineSet>();
    // Each two ends are one line.
    lines->setNumPrimitives(unsigned(ends.size() / 2));
    lines->setVertices(geoset::Copy(ends));
    return lines;
}

LitPlaneCrossing IntersectFramePlane(const CLitAxis& axis, const CLitFrame& frame,
                                     double tolerance) {
    const CLitAxis local = frame.AxisToLocal(axis);
    const sglVec3f &origin = local.GetOrigin(), &direction = local.GetDirection();
    if (std::fabs(direction.z) <= tolerance) return {{}, 0, std::fabs(origin.z)};
    // For z = 4 and a direction with z = -0.5 the factor is -8, which leads to z = 0, and the
    // angle is -30 degrees, in radians. The clamp keeps asin from NaN when rounding makes the
    // direction slightly too long.
    return {frame.PointToGlobal(origin - direction * (origin.z / direction.z)),
            std::asin(std::clamp(double(direction.z), -1.0, 1.0)), 0};
}
