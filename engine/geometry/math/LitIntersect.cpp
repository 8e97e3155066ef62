/*
 * Finds the point of a group of drawables that best fits an axis and a reference point. A geometry
 * set is searched by its primitive class: triangles are ranked by their distance from the
 * reference point plus a weighted distance from the axis, lines and points by their distance from
 * the reference point alone. The winner of each set then competes with those of the other sets,
 * where a hit replaces a miss. Results start at 1e12, and a surface point still there tells that a
 * set yielded nothing.
 */
#include "engine/geometry/math/LitIntersect.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "engine/geometry/math/LitFrame.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"
#include "sgl/nodes/sglGeode.h"

namespace {

/// The picture's depth is less exact than its pixels: what the axis meets may lie that much farther
/// from the reference point than what it passes.
constexpr double ASIDE_WEIGHT = 4;

double squaredDistance(const sglVec3f& a, const sglVec3f& b) {
    // Widened before the subtraction, so that the difference of two large, close positions isn't
    // rounded to float again.
    const sglVec3d apart = sglVec3d(a) - sglVec3d(b);
    return apart.dot(apart);
}

/// Corners of a triangle, as positions in the set's order.
using Corners = std::array<std::size_t, 3>;

/// The vertices of a set by their corners.
class Vertices {
public:
    explicit Vertices(const sglGeoSet& geoSet)
        : m_vertices(geoSet.getVertices()), m_topology(geoSet.getTopology()) {}

    bool isUsable() const {
        // Null passes: a set without indices or without lengths is complete, only an array that
        // exists must be usable.
        const auto usable = [](const sglIndexPtr* indices) {
            return !indices || indices->isUsable();
        };
        return m_vertices.isUsable() && usable(m_topology.vertexIndices) &&
               usable(m_topology.lengths);
    }

    // Turns a position in drawing order into the index of its vertex. Normals bound per vertex are
    // looked up by the same index.
    std::size_t element(std::size_t corner) const {
        return m_topology.vertexIndices ? (*m_topology.vertexIndices)[corner] : corner;
    }
    sglVec3f operator[](std::size_t corner) const {
        return m_vertices.getPoint<float>(element(corner));
    }
    std::array<sglVec3f, 3> operator[](const Corners& corners) const {
        return {(*this)[corners[0]], (*this)[corners[1]], (*this)[corners[2]]};
    }

    /// Calls visit(first corner, number of corners) for every primitive.
    template <class Visit>
    void forEachPrimitive(const sglGeoSet& geoSet, Visit visit) const {
        // Primitives lie one after the other, so each starts where the lengths before it end:
        // lengths 4 and 3 give visit(0, 4) and visit(4, 3). Without a length array, all have the
        // same length.
        std::size_t first = 0;
        for (unsigned i = 0; i < geoSet.getNumPrimitives(); ++i) {
            const std::size_t length =
                m_topology.lengths ? (*m_topology.lengths)[i] : geoSet.getVerticesPerPrimitive();
            visit(first, length);
            first += length;
        }
    }

private:
    // Only a reference: the set must outlive this object.
    const sglVertexPtr& m_vertices;
    const sglGeoTopology m_topology;
};

// The normal follows the order of the corners. Callers take a zero vector as the sign of a
// triangle without area.
sglVec3d normalOf(const std::array<sglVec3f, 3>& triangle) {
    const sglVec3d first(triangle[0]);
    return (sglVec3d(triangle[1]) - first).cross(sglVec3d(triangle[2]) - first).normalized();
}

/// Where the axis meets the plane through the point; nothing when they are parallel.
std::optional<sglVec3d> intersectPlane(const CLitAxis& axis, const sglVec3f& point,
                                       const sglVec3d& normal) {
    const sglVec3d direction(axis.GetDirection()), origin(axis.GetOrigin());
    const double slope = direction.dot(normal);
    // Nearly parallel planes are left out too, since dividing by a tiny slope would throw the
    // point far away.
    if (std::fabs(slope) <= 1e-6) return {};
    // From origin (0, 0, 10) along (0, 0, -1) to the plane z = 2 with normal (0, 0, 1): the slope
    // is -1, the quotient -8 / -1 = 8, and the point (0, 0, 2).
    return origin + direction * ((sglVec3d(point) - origin).dot(normal) / slope);
}

/// The triangle may be farther away.
double boundDistance(const std::array<sglVec3f, 3>& triangle, const sglVec3f& point) {
    // The largest gap along one coordinate between the point and the triangle's box, which never
    // exceeds the true distance. With the box at x 3 to 5 and the point at x = 0, the gap is 3;
    // inside the box it stays 0.
    double bound = 0;
    for (int i = 0; i < 3; ++i) {
        const auto [low, high] = std::minmax({triangle[0][i], triangle[1][i], triangle[2][i]});
        bound = std::max({bound, double(low) - point[i], double(point[i]) - high});
    }
    return bound;
}

/// Whether the triangle holds a point of its plane.
bool holds(const std::array<sglVec3f, 3>& triangle, const sglVec3d& normal, const sglVec3d& p) {
    for (int i = 0; i < 3; ++i) {
        const sglVec3d from(triangle[i]), edge = sglVec3d(triangle[(i + 1) % 3]) - from;
        // The product is the edge's length times the distance of p from the edge, negative
        // outside. The normal must therefore come from the same corner order. The slack grows with
        // the edge: at length 2, p may lie 2e-6 outside, so that an axis through a shared edge
        // doesn't slip between two triangles.
        if (edge.cross(p - from).dot(normal) < -1e-6 * edge.dot(edge)) return false;
    }
    return true;
}

/// The point of the triangle that lies nearest to another one.
sglVec3d findNearest(const std::array<sglVec3f, 3>& triangle, const sglVec3d& normal,
                     const sglVec3d& point) {
    // The foot of the perpendicular is nearest if it lies inside; otherwise the nearest point is
    // on an edge. The normal must have length 1.
    const sglVec3d foot = point - normal * normal.dot(point - sglVec3d(triangle[0]));
    if (holds(triangle, normal, foot)) return foot;
    sglVec3d nearest;
    double best = std::numeric_limits<double>::infinity();
    for (int i = 0; i < 3; ++i) {
        const sglVec3d from(triangle[i]), edge = sglVec3d(triangle[(i + 1) % 3]) - from;
        // Zero at the edge's start, 1 at its end. The clamp turns 1.4 into 1, the end corner. The
        // division needs edges with a length, which holds because the caller drops triangles
        // without a normal.
        const double along = edge.dot(point - from) / edge.dot(edge);
        const sglVec3d onEdge = from + edge * std::clamp(along, 0.0, 1.0);
        const double distance = (point - onEdge).length();
        if (distance >= best) continue;
        best = distance;
        nearest = onEdge;
    }
    return nearest;
}

void fillFromTriangle(const CLitAxis& axis, std::array<sglVec3f, 3> triangle,
                      CLitIntersectResult& result) {
    result.m_vNormal = sglVec3f(normalOf(triangle));
    const double a = axis.SquaredDistanceTo(triangle[0]), b = axis.SquaredDistanceTo(triangle[1]),
                 c = axis.SquaredDistanceTo(triangle[2]);
    // On equal distances the earlier corner wins.
    const int nearest = a <= b && a <= c ? 0 : b <= c ? 1 : 2;
    result.m_vNearestVertex = triangle[nearest];
    result.m_dDistance = std::min({a, b, c});

    // Normal and corner order are turned together, so that a normal computed from the stored
    // triangle still agrees with the stored one.
    if (axis.GetDirection().dot(result.m_vNormal) > 0) {
        result.m_vNormal = -result.m_vNormal;
        std::swap(triangle[1], triangle[2]);
    }
    result.m_vTriangle = triangle;
}

/// The normal that the triangle's vertices share, if they do: smooth sets know it better than their
/// facets.
void takeVertexNormal(const sglGeoSet& geoSet, const Vertices& vertices, const Corners& corners,
                      const CLitAxis& axis, CLitIntersectResult& result) {
    // Any early return here leaves the facet's normal that fillFromTriangle has set.
    if (geoSet.getNormalBinding() != SGL_PER_VERTEX || !geoSet.getNormals().isUsable()) return;
    const auto normal = [&](int i) {
        return geoSet.getNormals().getNormal(vertices.element(corners[i]));
    };
    const double tolerance = CLitCmp<float>::Default().GetTolerance();
    const sglVec3f first = normal(0);
    if (first == sglVec3f() || !first.equals(normal(1), tolerance) ||
        !first.equals(normal(2), tolerance))
        return;
    // Turned against the axis like the facet's normal. The corners keep the order that the facet
    // gave them.
    result.m_vNormal = axis.GetDirection().dot(first) > 0 ? -first : first;
}

// Visits all triangles but keeps only the best one's corners and surface point; the other fields
// are filled once at the end. A miss also fills the result, and the return value tells it from a
// hit.
bool intersectTriangles(const sglGeoSet& geoSet, const CLitAxis& axis, const sglVec3f& reference,
                        CLitIntersectResult& result, double reach) {
    const Vertices vertices(geoSet);
    if (!vertices.isUsable()) return false;

    bool hit = false;
    double best = std::numeric_limits<double>::infinity();
    Corners chosen{};
    const sglVec3d seen(reference), direction(axis.GetDirection());
    const sglGeoTopology topology = geoSet.getTopology();
    const auto visit = [&](std::size_t a, std::size_t b, std::size_t c) {
        const Corners corners{a, b, c};
        const std::array<sglVec3f, 3> triangle = vertices[corners];
        const bool isFarther = boundDistance(triangle, reference) > best;
        // The key below is never smaller than this bound, so a farther triangle can't beat a hit.
        // While there are only misses, the search goes on, as the axis may still meet a triangle
        // farther away.
        if (hit && isFarther) return;
        const sglVec3d normal = normalOf(triangle);
        if (normal == sglVec3d()) return; // it joins two strips
        const std::optional<sglVec3d> met = intersectPlane(axis, triangle[0], normal);
        const bool isMet = met && holds(triangle, normal, *met);
        if (!isMet && isFarther) return;
        // Where the axis passes the triangle, the point nearest to the reference stands in, and
        // its distance from the axis decides whether it is within reach.
        const sglVec3d point = isMet ? *met : findNearest(triangle, normal, seen);
        const double aside = isMet ? 0 : std::sqrt(axis.SquaredDistanceTo(sglVec3f(point)));
        const bool isHit = aside <= reach;
        if (hit && !isHit) return;
        // Beside an outer edge, the face that is seen lies as near as the one that isn't.
        const double turned = 1.001 + 0.001 * direction.dot(normal);
        // At distance 3 and 0.5 aside, the sum is 3 + 4 * 0.5 = 5. A face turned towards the
        // viewer multiplies it by 1.000, one turned away by 1.002, giving 5.01, so the former wins
        // a tie. The factor must not fall below 1, or boundDistance would no longer be a lower
        // bound of the key.
        const double key = ((point - seen).length() + ASIDE_WEIGHT * aside) * turned;
        // The first hit is taken whatever its key, because the best key so far belongs to a miss.
        // Among equals, the earlier triangle stays.
        if (isHit == hit && !(key < best)) return;
        hit = isHit;
        best = key;
        chosen = corners;
        result.m_vSurfacePoint = sglVec3f(point);
    };
    sglVisitTriangles(geoSet.getPrimitiveMode(), geoSet.getNumPrimitives(), topology.lengths,
                      visit);
    // Nothing was chosen, for instance in an empty set; the corners would be meaningless.
    if (!std::isfinite(best)) return false;

    fillFromTriangle(axis, vertices[chosen], result);
    // Has to follow fillFromTriangle, which would overwrite the shared normal.
    if (geoSet.getStatisticsKind() == SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS)
        takeVertexNormal(geoSet, vertices, chosen, axis, result);
    return hit;
}

/// Distances beyond which lines and points are not looked at.
constexpr double kFarSquared = 1e10;

bool intersectLines(const sglGeoSet& geoSet, const CLitAxis& axis, const sglVec3f& reference,
                    CLitIntersectResult& result) {
    // Compared with squared distances, so 1e10 cuts off at 100000 units from the reference point.
    // Distance and normal keep these starting values when nothing is nearer.
    result.m_dDistance = kFarSquared;
    result.m_vNormal = {0, 1, 0};
    const Vertices vertices(geoSet);
    // Still counts as hit, but the surface point stays at 1e12, by which IntersectDrawables
    // rejects it.
    if (!vertices.isUsable()) return true;

    double bestSurface = kFarSquared;
    vertices.forEachPrimitive(geoSet, [&](std::size_t first, std::size_t length) {
        // Written as k + 1 < length because length - 1 would wrap around for an empty strip. Four
        // vertices give three segments.
        for (std::size_t k = 0; k + 1 < length; ++k) {
            const sglVec3f from = vertices[first + k], to = vertices[first + k + 1];
            const CLitAxis segment(from, to - from);
            sglVec3f closest;
            if (segment.Distance(axis, &closest) >= 0) {
                // Wide lines are also seen beside their ends and outside their corners.
                const float along = (closest - from).dot(segment.GetDirection());
                // The closest point belongs to the endless line and is drawn back to the segment:
                // at length 2, -0.5 along becomes the start and 2.7 the end.
                if (along < 0) closest = from;
                if (along > from.distance(to)) closest = to;
                const double distance = squaredDistance(reference, closest);
                if (distance < bestSurface) {
                    bestSurface = distance;
                    result.m_vSurfacePoint = closest;
                }
            }
            // Chosen apart from the surface point, so both may come from different segments. At a
            // vertex that two segments share, the first one gives the direction.
            for (const sglVec3f& end : {from, to}) {
                const double distance = squaredDistance(reference, end);
                if (!(distance < result.m_dDistance)) continue;
                result.m_dDistance = distance;
                result.m_vNearestVertex = end;
                result.m_vNormal = segment.GetDirection();
            }
        }
    });
    return true;
}

bool intersectPoints(const sglGeoSet& geoSet, const sglVec3f& reference,
                     CLitIntersectResult& result) {
    result.m_dDistance = kFarSquared;
    result.m_vNormal = {0, 1, 0};
    const Vertices vertices(geoSet);
    // Each point is a primitive of one vertex, so its number is also its corner.
    for (unsigned i = 0; vertices.isUsable() && i < geoSet.getNumPrimitives(); ++i) {
        const sglVec3f point = vertices[i];
        const double distance = squaredDistance(reference, point);
        if (!(distance < result.m_dDistance)) continue;
        result.m_dDistance = distance;
        result.m_vNearestVertex = result.m_vSurfacePoint = point;
    }
    return true;
}

} // namespace

void CLitIntersectResult::Transform(const sglMatrixf& matrix) {
    // Asked before the corners move. Lines and points have no triangle, and their result leaves
    // with a zero normal.
    const bool hasFacet = normalOf(m_vTriangle) != sglVec3d();
    for (sglVec3f* point :
         {&m_vNearestVertex, &m_vSurfacePoint, &m_vTriangle[0], &m_vTriangle[1], &m_vTriangle[2]})
        *point = CLitFrame::TransformPoint(matrix, *point);
    const bool isMirrored = CLitFrame::IsMirrored(matrix);
    // Mirroring reverses the winding; the swap restores it.
    if (isMirrored) std::swap(m_vTriangle[1], m_vTriangle[2]);
    // Not from the new corners: far from the origin, they are too coarse for a small facet.
    const sglVec3f across =
        m_vNormal.cross(std::fabs(m_vNormal.x) < 0.5f ? sglVec3f(1, 0, 0) : sglVec3f(0, 1, 0));
    // Two tangents are moved and crossed, since a normal moved directly would tilt under uneven
    // scale. For the normal (0, 0, 1) they are (0, 1, 0) and (-1, 0, 0), whose cross product is
    // (0, 0, 1) again.
    const sglVec3d first(CLitFrame::TransformVector(matrix, across));
    const sglVec3d second(CLitFrame::TransformVector(matrix, m_vNormal.cross(across)));
    const sglVec3d normal = first.cross(second).normalized();
    // Mirrored tangents give the opposite side: with z mirrored, both tangents above stay, yet the
    // normal must become (0, 0, -1).
    m_vNormal = hasFacet ? sglVec3f(isMirrored ? -normal : normal) : sglVec3f();
}

void CLitIntersect::IntersectGeode(const sglGeode& geode, const CLitAxis& axis,
                                   const sglVec3f& reference, CLitIntersectResult& result,
                                   double reach) {
    std::vector<sglDrawable*> drawables;
    for (std::size_t i = 0; i < geode.getNumGeometries(); ++i)
        drawables.push_back(geode.getGeometry(i));
    // Without the box test, geometry beside the axis can still count within reach or be reported
    // as a miss.
    IntersectDrawables(drawables, axis, reference, result, reach, false);
}

void CLitIntersect::IntersectDrawables(std::span<sglDrawable* const> drawables,
                                       const CLitAxis& axis, const sglVec3f& reference,
                                       CLitIntersectResult& result, double reach, bool boxTest) {
    result = {};
    bool hit = false;
    double best = CLitIntersectResult::NOTHING;
    for (sglDrawable* drawable : drawables) {
        // Null entries and drawables of other kinds both end up null here and are skipped.
        const auto* geoSet = dynamic_cast<const sglGeoSet*>(drawable);
        if (!geoSet) continue;
        sglRaySegment<float> ray{axis.GetOrigin(), axis.GetDirection(), 1e7f};
        if (boxTest && !drawable->getBound().testRay(ray)) continue;

        CLitIntersectResult found;
        const bool isHit = IntersectGeoSet(*geoSet, axis, reference, found, reach);
        // Sets that found nothing have their surface point at 1e12, which makes this about 3e24,
        // more than either comparison below lets through.
        const double key = squaredDistance(reference, found.m_vSurfacePoint);
        // The first hit wins over every miss before it, also over nearer ones.
        const bool better = isHit == hit ? key < best : isHit && key < CLitIntersectResult::NOTHING;
        if (!better) continue;
        hit = isHit;
        best = key;
        result = found;
    }
    // Set last because IntersectGeoSet doesn't touch the flag; who calls that directly must use
    // its return value.
    result.m_bHit = hit;
}

CLitIntersectResult CLitIntersect::FindNearest(const std::vector<sglRef<sglDrawable>>& mesh,
                                               const sglVec3f& point) {
    std::vector<sglDrawable*> drawables;
    for (const auto& drawable : mesh)
        drawables.push_back(drawable.get());
    CLitIntersectResult face;
    // With infinite reach, distance from the axis rules out no triangle as a hit, and the axis
    // starts at the point itself.
    IntersectDrawables(drawables, {point, {}}, point, face, std::numeric_limits<double>::infinity(),
                       false);
    return face;
}

bool CLitIntersect::IntersectGeoSet(const sglGeoSet& geoSet, const CLitAxis& axis,
                                    const sglVec3f& reference, CLitIntersectResult& result,
                                    double reach) {
    switch (geoSet.getPrimitiveClass()) {
    case SGL_POLYGONS:
        return intersectTriangles(geoSet, axis, reference, result, reach);
    case SGL_LINES:
        return intersectLines(geoSet, axis, reference, result);
    case SGL_POINTS:
        return intersectPoints(geoSet, reference, result);
    default:
        // The result stays as the caller passed it.
        return false;
    }
}

const sglVec3f* CLitIntersect::FindNearestPoint(std::span<const sglVec3f> points,
                                                const sglVec3f& point) {
    const auto nearest = std::min_element(points.begin(), points.end(), [&](auto& a, auto& b) {
        return squaredDistance(a, point) < squaredDistance(b, point);
    });
    // Points into the caller's span and is valid only as long as that is. Of equally near points,
    // the first is returned.
    return nearest == points.end() ? nullptr : &*nearest;
}
