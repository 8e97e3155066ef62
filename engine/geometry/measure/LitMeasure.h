#pragma once

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"

#include <array>
#include <optional>
#include <variant>

// What measurements and their tools compute. Planes are orthonormal frames whose z axis is the
// normal; all arguments of a call are given in the same coordinates.

/// The two ends of a distance.
struct LitSpan {
    float GetLength() const { return float(sglVec3d(m_to).distance(sglVec3d(m_from))); }
    sglVec3f GetMiddle() const { return (m_from + m_to) * 0.5f; }
    /// At the first end, with x towards the second; along the world's x when they coincide.
    CLitFrame GetFrame() const;

    sglVec3f m_from, m_to;
};

/// A vertex and a point on each arm.
struct LitAngle {
    /// In radians, 0 to pi; 0 when an arm has no length.
    double GetValue() const;
    /// At the vertex, with x along the first arm and the second one on the side of y. Orthonormal
    /// also for arms that span no plane.
    CLitFrame GetFrame() const;

    sglVec3f m_vertex, m_first, m_second;
};

using LitSpanOrAngle = std::variant<LitSpan, LitAngle>;

/// The shortest way from one axis to the other. Axes whose cosine is within the tolerance of 1
/// count as parallel, and are measured at the origin of the second.
LitSpan MeasureBetweenAxes(const CLitAxis& first, const CLitAxis& second, double tolerance);
/// From the foot of the perpendicular to the point.
/// @{
LitSpan MeasureToAxis(const CLitAxis& axis, const sglVec3f& point);
LitSpan MeasureToPlane(const CLitFrame& plane, const sglVec3f& point);
/// @}
/// One of the four angles of two lines that meet. Its arms go along the lines' directions, or back.
struct LitSector {
    /// The one that holds the point.
    static LitSector Find(const CLitAxis& first, const CLitAxis& second, const sglVec3f& inside);

    bool m_bFirstBack = false;
    bool m_bSecondBack = false;
};
/// The distance of lines that are parallel or pass each other; the angle of lines that meet, within
/// the tolerance.
LitSpanOrAngle MeasureBetweenLines(const CLitAxis& first, const CLitAxis& second,
                                   const LitSector& sector, float tolerance);
/// The distance of parallel planes, halfway between their origins; else the angle between the half
/// planes that hold the origins, in the section through the second one.
LitSpanOrAngle MeasureBetweenPlanes(const CLitFrame& first, const CLitFrame& second);

/// Turns the line round when the ray under the cursor passes nearer to its end than to its start.
void OrientTowardCursor(CLitLine& line, const CLitAxis& ray);

/// Sets the arc's radius and frame, whose z axis is (a - b) x (c - b). False, with the arc as it
/// was, for points on a line.
bool CircleFromThreePoints(CLitArc& arc, const sglVec3f& a, const sglVec3f& b, const sglVec3f& c);

/// The points that define a measured arc, as indices.
enum LitArcPoint : std::uint8_t {
    LIT_ARC_START,
    LIT_ARC_END,
    /// Tells which of the two arcs between start and end is meant.
    LIT_ARC_MIDDLE,
    /// Zero for none. Another point of the circle, all of which is measured then.
    LIT_ARC_CIRCLE
};
/// How much larger a circle in the frame's plane of x and y is in the world; empty when it is an
/// ellipse there.
std::optional<float> GetScaleOfCircle(const CLitFrame& frame);

using LitArcPoints = std::array<sglVec3f, 4>;

struct LitMeasuredArc {
    /// Empty for points on a line.
    static std::optional<LitMeasuredArc> Fit(const LitArcPoints& points);

    float GetLength() const { return m_fRadius * m_fSweep; }
    /// The point at an angle from the start, in radians, in the arc's frame.
    sglVec3f GetPoint(float angle) const {
        return {m_fRadius - m_fRadius * std::cos(angle), m_fRadius * std::sin(angle), 0};
    }

    /// At the start, with x towards the centre; the arc sets out along y.
    CLitFrame m_frame;
    float m_fRadius = 0;
    /// In radians.
    float m_fSweep = 0;
    bool m_bWholeCircle = false;
};
