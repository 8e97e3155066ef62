#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/geometry/math/LitAxis.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

class sglDrawable;
class sglGeode;
class sglGeoSet;

/// Where an axis meets geometry. New results, and those of which nothing came, hold only 1e12.
struct CLitIntersectResult {
    static constexpr float NOTHING = 1e12f;

    /// Takes the result from an actor's space to another.
    void Transform(const sglMatrixf& matrix);

    /// The vertex of what was hit that lies nearest to the axis; among lines and points, nearest to
    /// the reference point.
    sglVec3f m_vNearestVertex{NOTHING, NOTHING, NOTHING};
    /// Where the axis meets what was hit; where it only passes, the point nearest to the reference.
    sglVec3f m_vSurfacePoint{NOTHING, NOTHING, NOTHING};
    /// Of length 1 and against the axis; for line strips the direction of the nearest segment.
    sglVec3f m_vNormal;
    /// Squared distance that chose the nearest vertex.
    double m_dDistance = NOTHING;
    /// In the order that makes the normal face against the axis.
    std::array<sglVec3f, 3> m_vTriangle;
    /// False when the axis only passes what is described.
    bool m_bHit = false;
};

/// Picks points on geometry: the hit nearest to a reference point, which callers take from the
/// depth buffer under the pointer. An axis hits what it passes within `reach`, since a pixel may
/// show a surface whose edge its middle misses. Farther misses are reported too, but never instead
/// of a hit.
class CLitIntersect {
public:
    static void IntersectGeode(const sglGeode& geode, const CLitAxis& axis,
                               const sglVec3f& reference, CLitIntersectResult& result,
                               double reach);
    /// With `boxTest`, drawables whose box the axis misses are passed over.
    static void IntersectDrawables(std::span<sglDrawable* const> drawables, const CLitAxis& axis,
                                   const sglVec3f& reference, CLitIntersectResult& result,
                                   double reach, bool boxTest);
    /// What of the mesh lies nearest to the point.
    static CLitIntersectResult FindNearest(const std::vector<sglRef<sglDrawable>>& mesh,
                                           const sglVec3f& point);
    /// True for a hit; lines and points always count as hit.
    static bool IntersectGeoSet(const sglGeoSet& geoSet, const CLitAxis& axis,
                                const sglVec3f& reference, CLitIntersectResult& result,
                                double reach);

    /// Null for no points.
    static const sglVec3f* FindNearestPoint(std::span<const sglVec3f> points,
                                            const sglVec3f& point);
};
