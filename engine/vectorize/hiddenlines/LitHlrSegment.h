#pragma once

#include "sgl/sglMatrix.h"

#include <array>
#include <span>
#include <vector>

/// A straight piece of line, in camera space unless stated otherwise: the eye is at the origin and
/// looks down the negative z axis.
using HlrSegment = std::array<sglVec3d, 2>;
using HlrSegments = std::vector<HlrSegment>;

inline sglVec3d TransformPoint4x4d(const sglMatrixd& matrix, const sglVec3f& point) {
    return TransformVec4(sglVec3d(point), 1.0, matrix).xyz();
}

/// The points whose height is not negative.
struct HlrHalfSpace {
    double GetHeight(const sglVec3d& point) const { return m_normal.dot(point) + m_dOffset; }
    HlrHalfSpace Mirrored() const { return {-m_normal, -m_dOffset}; }

    sglVec3d m_normal;
    double m_dOffset = 0;
};

/// The common part of half spaces; all space without any.
using HlrRegion = std::vector<HlrHalfSpace>;

/// A stretch of a segment, by its parameter: 0 at the first point, 1 at the second.
struct HlrInterval {
    /// Keeps the part where a linear function, given by its values at 0 and 1, is not negative.
    /// False when nothing is left.
    bool Keep(double atStart, double atEnd);
    /// The segment's own end points are returned exactly.
    HlrSegment Of(const HlrSegment& segment) const;

    double m_dFrom = 0;
    double m_dTo = 1;
};

/// The parts of the segments that lie in the region, in their order and direction.
HlrSegments ClipSegments(const HlrSegments& segments, const HlrRegion& region);
/// The same for several regions that don't overlap.
HlrSegments ClipSegments(const HlrSegments& segments, std::span<const HlrRegion> regions);
/// Cuts a convex polygon down to its part in the region; it may become empty.
void ClipPolygon(std::vector<sglVec3d>& polygon, const HlrRegion& region);

/// Removes the segments that have the same ends as one of the probes, in either order: within the
/// tolerance, and within a tenth of the probe's length.
void RemoveMatchingSegments(const HlrSegments& probes, HlrSegments& segments, double tolerance);
