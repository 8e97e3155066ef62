/*
 * Finds how far curved faces bulge past their flat triangles, and boxes those points. The
 * placement matrix is first turned into six directions in mesh space, two for each placed axis.
 * Triangles of sets that pass the normals check then become short-lived patches, each asked where
 * its surface would face every direction. The search runs in mesh space; points are placed only as
 * they enter the box.
 */
#include "engine/geometry/outline/LitRoundExtent.h"

#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/outline/LitFlatSides.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

struct Corner {
    sglVec3d m_point;
    sglVec3d m_normal;
};

/// Shares of three directions that make up another one; no numbers if they lie in one plane.
sglVec3d Split(const sglVec3d& direction, const sglVec3d& a, const sglVec3d& b, const sglVec3d& c) {
    const sglVec3d shares{direction.dot(b.cross(c)), direction.dot(c.cross(a)),
                          direction.dot(a.cross(b))};
    // Cramer's rule. With a zero divisor the shares become infinite or NaN, and the height test in
    // VisitPoint finally turns these down.
    return shares / a.dot(b.cross(c));
}

/// The round surface over a triangle.
class RoundPatch {
public:
    RoundPatch(const std::array<Corner, 3>& corners, double chordalError)
        : m_corners(corners), m_dChordalError(chordalError) {}

    /// Calls `visit(point)` where the surface faces that direction, if it does.
    template <class Visit>
    void FindFacing(const sglVec3d& direction, Visit visit) const {
        // Corners whose normals are farther from each other meet in an edge.
        constexpr double SMOOTH = 0.8;
        const auto& [a, b, c] = m_corners;
        // A cosine of 0.8 is about 37 degrees, and all three corner normals must lie that near to
        // the direction.
        if (!(std::min({a.m_normal.dot(direction), b.m_normal.dot(direction),
                        c.m_normal.dot(direction)}) > SMOOTH))
            return;
        const sglVec3d shares = Split(direction, a.m_normal, b.m_normal, c.m_normal);
        // With no share below zero, the direction lies between the three normals, so the surface
        // faces it somewhere over the triangle.
        if (std::min({shares.x, shares.y, shares.z}) >= 0) VisitPoint(shares, visit);
        // Those of a cylinder lie in one plane.
        constexpr double LEAST_BEND = 1e-4, ASIDE = 0.01;
        for (const auto& [from, to] : {std::pair(0, 1), {1, 2}, {2, 0}}) {
            const sglVec3d &first = m_corners[from].m_normal, &second = m_corners[to].m_normal;
            sglVec3d axis = first.cross(second);
            if (!(axis.normalize() > LEAST_BEND)) continue;
            // As the axis has length 1 and is upright on both normals, the third share is the
            // cosine between it and the direction. The limit of 0.01 lets the direction lean about
            // 0.6 degrees out of the plane of the normals.
            const sglVec3d along = Split(direction, first, second, axis);
            if (!(std::min(along.x, along.y) >= 0) || std::abs(along.z) > ASIDE) continue;
            sglVec3d ends;
            ends[from] = along.x;
            ends[to] = along.y;
            VisitPoint(ends, visit);
        }
    }

private:
    /// Where the normals of the corners have these shares in that of the surface. Exact on balls
    /// and cylinders.
    template <class Visit>
    void VisitPoint(sglVec3d shares, Visit visit) const {
        shares /= shares.x + shares.y + shares.z;
        sglVec3d middle, normal;
        for (const int i : {0, 1, 2}) {
            middle += m_corners[i].m_point * shares[i];
            normal += m_corners[i].m_normal * shares[i];
        }
        double height = 0;
        for (const int i : {0, 1, 2})
            height += m_corners[i].m_normal.dot(m_corners[i].m_point - middle) * shares[i];
        // The length that normalize() returns is the one from before. For radius 10 and two
        // normals 30 degrees either side of the middle, the sum is 2.5 and the length 0.866, so
        // 2.5 / 1.866 = 1.34, the rise of that arc over its chord.
        height /= 1 + normal.normalize();
        if (std::abs(height) <= m_dChordalError) visit(sglVec3f(middle + normal * height));
    }

    const std::array<Corner, 3> m_corners;
    const double m_dChordalError;
};

template <class Visit>
void ForEachPatch(const sglGeoSet& set, double chordalError, Visit visit) {
    const sglGeoTopology topology = set.getTopology();
    const auto getElement = [](const sglIndexPtr* indices, std::size_t corner) {
        return indices ? std::size_t((*indices)[corner]) : corner;
    };
    const auto getCorner = [&](std::size_t corner) {
        const std::size_t vertex = getElement(topology.vertexIndices, corner);
        const std::size_t normal = getElement(topology.normalIndices, corner);
        return Corner{sglVec3d(set.getVertices().getPoint<float>(vertex)),
                      sglVec3d(set.getNormals().getNormal(normal)).normalized()};
    };
    sglVisitTriangles(
        set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
        [&](std::size_t a, std::size_t b, std::size_t c) {
            visit(RoundPatch({getCorner(a), getCorner(b), getCorner(c)}, chordalError));
        });
}

} // namespace

CLitBBox FindRoundExtent(const std::vector<sglRef<sglDrawable>>& mesh, const sglMatrixf& place,
                         double chordalError) {
    std::vector<sglVec3d> directions;
    // A placed coordinate is a matrix row dotted with the point, plus an offset, so it grows
    // fastest along that row, under uneven scale and shear too.
    for (const int axis : {0, 1, 2}) {
        // What is farthest along it, once placed.
        const sglVec3d direction{place[axis], place[4 + axis], place[8 + axis]};
        directions.push_back(direction.normalized());
        directions.push_back(-directions.back());
    }
    // Mesh corners are not added as such, so without round faces the box stays as constructed.
    CLitBBox extent;
    const auto add = [&](const sglVec3f& point) {
        extent.ExtendBy(CLitFrame::TransformPoint(place, point));
    };
    for (const sglRef<sglDrawable>& drawable : mesh) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !HasNormalsOfSurface(*set)) continue;
        ForEachPatch(*set, chordalError, [&](const RoundPatch& patch) {
            for (const sglVec3d& direction : directions)
                patch.FindFacing(direction, add);
        });
    }
    return extent;
}
