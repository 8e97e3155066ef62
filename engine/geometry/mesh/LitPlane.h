#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "sgl/base/sglRef.h"

#include <optional>
#include <vector>

class sglBoxBound;
class sglGeoSet;
class sglLineSet;

/// The xy plane of a frame, which cuts geometry. Points in the plane all count as lying on one side
/// of it, so that the section of a closed surface is closed wherever the plane passes, and so do
/// points that only rounding has put beside it. Threads may share a plane once the geometry frame
/// is set.
class CLitPlane {
public:
    /// Where points in the plane count as lying: the section is that of the solid close to the
    /// plane on the other side.
    enum class Face { LIT_ABOVE, LIT_BELOW };

    /// Places were rounded by their distance from the world's origin: that of the frame, or another
    /// one where the frame is seen from nearby.
    explicit CLitPlane(const CLitFrame& frame = {}, Face face = Face::LIT_ABOVE,
                       double distance = 0);

    /// Places the geometry that follows; at first it is in global coordinates. Sections always are.
    void SetGeometryFrame(const CLitFrame& frame);

    std::optional<sglVec3f> IntersectSegment(const sglVec3f& from, const sglVec3f& to) const;
    /// Appends the two ends of the triangle's section, when it has one that is more than a point.
    /// The segments of a surface all run the same way round. Returns whether the triangle lies in
    /// the plane.
    bool IntersectTriangle(const sglVec3f& a, const sglVec3f& b, const sglVec3f& c,
                           std::vector<sglVec3f>& ends) const;
    bool IntersectsBox(const sglBoxBound& box) const;

    /// The same for all triangles of a set, of which any may lie in the plane.
    bool AppendSection(const sglGeoSet& set, std::vector<sglVec3f>& ends) const;
    /// Null when the plane misses the set.
    sglRef<sglLineSet> Section(const sglGeoSet& set) const;

private:
    /// In proportion to the signed distance from the plane.
    double GetHeight(const sglVec3f& point) const { return m_slope.dot(sglVec3d(point)) + m_dBase; }
    /// -1 below the plane, 1 above it, 0 for points that only rounding may have put beside it.
    int GetSide(const sglVec3f& point) const;
    sglVec3f Cross(const sglVec3f& below, const sglVec3f& above) const;

    sglVec3d m_origin;
    sglVec3d m_normal;
    sglMatrixf m_placement;
    // The plane's equation in the coordinates of the geometry.
    sglVec3d m_slope;
    double m_dBase = 0;
    // How far the geometry's origin lies from the plane's, and the largest scale of its axes.
    double m_dReach = 0, m_dScale = 1;
    Face m_face;
    // Of the places of the plane and the geometry.
    double m_dRounding;
};

/// Where an axis meets a plane.
struct LitPlaneCrossing {
    /// Nothing for an axis that runs along the plane.
    std::optional<sglVec3f> m_point;
    /// Between the axis and the plane, in radians; 0 without a point.
    double m_dAngle = 0;
    /// Of an axis that runs along the plane; 0 with a point.
    double m_dDistance = 0;
};
/// With the frame's xy plane. An axis whose slope is within the tolerance runs along it.
LitPlaneCrossing IntersectFramePlane(const CLitAxis& axis, const CLitFrame& frame,
                                     double tolerance);
