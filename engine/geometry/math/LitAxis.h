#pragma once

#include "Fennix/property/LitCmp.h"
#include "sgl/sglVec.h"

class CLitFrame;
class CLitLocation;

/// An endless line: a point and a direction of length 1.
class CLitAxis {
public:
    CLitAxis() = default;
    CLitAxis(const sglVec3f& origin, const sglVec3f& direction) { Init(origin, direction); }
    /// The z axis of the location.
    explicit CLitAxis(const CLitLocation& location);

    /// Returns the length that the direction had; a zero direction stays.
    float Init(const sglVec3f& origin, const sglVec3f& direction);
    const sglVec3f& GetOrigin() const { return m_vOrigin; }
    const sglVec3f& GetDirection() const { return m_vDirection; }

    bool operator==(const CLitAxis&) const = default;

    double SquaredDistanceTo(const sglVec3f& point) const;
    /// The foot of the perpendicular from the point; returns their squared distance.
    double ProjectPoint(const sglVec3f& point, sglVec3f& foot) const;

    /// Distance of two lines and the closest point on each; those of parallel lines are the other's
    /// origin and its foot on this one. -1, without points, when a direction is zero.
    double DistanceTol(const CLitAxis& other, double tolerance, sglVec3f* onThis = nullptr,
                       sglVec3f* onOther = nullptr) const;
    double Distance(const CLitAxis& other, sglVec3f* onThis = nullptr,
                    sglVec3f* onOther = nullptr) const {
        return DistanceTol(other, CLitCmp<double>::Default().GetTolerance(), onThis, onOther);
    }

private:
    sglVec3f m_vOrigin;
    sglVec3f m_vDirection;
};

/// The point of the axis whose coordinate (0 x, 1 y, 2 z) is zero; (0, 0, 0) when there is none.
sglVec3f IntersectAxisWithCoordinatePlane(const CLitAxis& axis, int coordinate);

/// Angle in [0, 2 pi) from a to b, counter-clockwise as seen from the tip of n; 0 for a zero
/// vector.
double OrientedAngle(const sglVec3f& a, const sglVec3f& b, const sglVec3f& n);
