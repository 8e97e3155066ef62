#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "sgl/sglVec.h"

#include <utility>
#include <vector>

/// An ellipse in the plane z = 0, whole or between two points. The parameter t stands for the point
/// (rx cos t, ry sin t) of the ellipse's own axes.
class CLitVectoEllipseArc {
public:
    /// In (-pi, pi].
    double GetParameter(const sglVec3f& point) const;
    sglVec3f GetPointAt(double parameter) const;
    /// The point of the ellipse with the same parameter, which isn't the nearest one.
    sglVec3f ProjectPoint(const sglVec3f& point) const { return GetPointAt(GetParameter(point)); }
    /// Increasing from the start to the end, whatever the sweep.
    std::pair<double, double> GetParameterRange() const;

    /// The sector runs counter-clockwise from the start to the end
    /// @{
    bool IsInSector(const sglVec3f& point) const;
    /// The squared distance to the nearer end; 0 in the sector.
    float DistanceOutsideSector(const sglVec3f& point) const;
    /// In the sector, or within about 23 degrees of one of its ends.
    bool IsNearArc(const sglVec3f& point) const;
    void UpdateLargeArcFlag();
    /// @}

    /// The outward unit normal; returns the length of the gradient that it was made from.
    float GetNormal(const sglVec3f& point, sglVec3f& normal) const;

    /// From the end points, radii, rotation and flags, as SVG gives an arc. Radii too small to span
    /// the end points grow until they do. The radii must be positive.
    void ComputeCenter();
    /// Appends `count` points from the start to the end, in the direction of the sweep.
    void Tessellate(std::vector<sglVec3f>& points, int count) const;
    CLitBBox GetBound() const;

    /// With the whole ellipse. Of several solutions `point` becomes the one nearest to it; it stays
    /// as it is when there is none
    /// @{
    /// A line that only grazes the ellipse misses it.
    bool IntersectSegment(sglVec3f& point, const sglVec3f& a, const sglVec3f& b, bool asLine) const;
    bool IntersectEllipse(sglVec3f& point, const CLitVectoEllipseArc& other) const;
    bool TangentPointParallelTo(sglVec3f& point, const sglVec3f& direction) const;
    /// @}

    sglVec3f m_center{0, 0, 0};
    sglVec3f m_start{1, 0, 0};
    sglVec3f m_end{1, 1, 0};
    /// Of the ellipse's x axis, counter-clockwise, in radians.
    float m_fRotation = 0;
    float m_fRadiusX = 1;
    float m_fRadiusY = 1;
    bool m_bLargeArc = false;
    /// Start and end don't count.
    bool m_bFullEllipse = true;
    /// The parameter increases from the start to the end.
    bool m_bSweep = true;

private:
    /// Between directions of the plane and those of the space in which the ellipse is the unit
    /// circle.
    /// @{
    sglVec2d ToUnitCircle(const sglVec3f& vector) const;
    sglVec3f FromUnitCircle(const sglVec2d& vector) const;
    /// @}
    void AppendPoints(std::vector<sglVec3f>& points, double from, double to, int count) const;
};
