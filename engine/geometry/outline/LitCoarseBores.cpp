/*
 * Finds bores that are so coarsely meshed that their rims are polygons of seven to ten sides, and
 * puts arcs in place of those sides. PolygonFinder searches the line strips of the outline for
 * closed regular polygons. LitFlatSides and PolygonWalls then check each one against the mesh, and
 * only a polygon whose walls face its middle goes on to the arc fit. If the fit succeeds, the arc
 * replaces the polygon's lines and earlier arcs on the same circle.
 */
#include "engine/geometry/outline/LitCoarseBores.h"

#include "engine/geometry/mesh/LitMeshTopology.h"
#include "engine/geometry/outline/LitEdgeSet.h"
#include "engine/geometry/outline/LitFlatSides.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <ranges>

namespace {

/// Closed: it ends with its first corner.
using RegularPolygon = std::vector<sglVec3f>;

/// Finds regular polygons at whose corners other edges end, too.
class PolygonFinder {
public:
    explicit PolygonFinder(const CLitReverseEngineering::Drawables& outline) {
        for (const sglRef<sglDrawable>& drawable : outline) {
            const auto* const set = dynamic_cast<const sglLineStripSet*>(drawable.get());
            if (!set) continue;
            ReadPolylines(*set).ForEach([this](std::span<const sglVec3f> points) {
                for (std::size_t i = 0; i < points.size(); ++i) {
                    const auto place = std::uint32_t(m_points.size());
                    if (i > 0) m_edges.emplace_back(place - 1, place);
                    m_points.push_back(points[i]);
                }
            });
        }
        // Each polyline has brought points of its own, so edges of different polylines can meet at
        // a common corner number only after the welding.
        WeldEdgeSet(m_points, m_edges, 0);
        // The count is taken beforehand because the list grows in the loop. With each edge stored
        // both ways and sorted by its first corner, GetEdges can find all edges that leave a
        // corner by binary search.
        for (std::size_t i = 0, count = m_edges.size(); i < count; ++i)
            m_edges.emplace_back(m_edges[i].second, m_edges[i].first);
        std::ranges::sort(m_edges);
    }

    std::vector<RegularPolygon> Find() const {
        std::vector<RegularPolygon> polygons;
        // Tries each pair of successive edges as a beginning. The first corner must have the
        // lowest number, so the same polygon is not started again from its other corners.
        for (const auto& [first, second] : m_edges)
            for (const auto& [from, third] : GetEdges(second))
                if (first < std::min(second, third)) Follow({first, second, third}, polygons);
        return polygons;
    }

private:
    std::ranges::subrange<LitEdgeSet::const_iterator> GetEdges(std::uint32_t corner) const {
        return std::ranges::equal_range(m_edges, corner, {}, &LitEdgeSet::value_type::first);
    }

    /// Goes on in the same way; each polygon is taken from its first corner, in one direction.
    void Follow(std::vector<std::uint32_t> corners, std::vector<RegularPolygon>& polygons) const {
        constexpr int FEWEST_SIDES = 7, MOST_SIDES = 10;
        constexpr float TOLERANCE = 0.05f;
        const auto getSide = [&](std::uint32_t from, std::uint32_t to) {
            return m_points[to] - m_points[from];
        };
        sglVec3f side = getSide(corners[0], corners[1]);
        const float length = side.length();
        const sglVec3f next = getSide(corners[1], corners[2]);
        const sglVec3f normal = side.cross(next).normalized();
        const double turn = std::atan2(side.cross(next).length(), side.dot(next));
        // The angle between two sides tells their number: 45 degrees give 8, and 50 degrees give
        // 7.2 and so 7. The lower limit of 0.1 avoids a division by zero on straight runs, which
        // come out at 63 sides and are dropped.
        const auto sides = std::lround(2 * std::numbers::pi / std::max(turn, 0.1));
        if (sides < FEWEST_SIDES || sides > MOST_SIDES) return;
        const float angle = 2 * std::numbers::pi_v<float> / float(sides);
        const auto goesOn = [&](const sglVec3f& candidate) {
            // The next side is the present one turned in the plane by the exact angle of the
            // regular polygon. A candidate's tip may miss the expected one by 5 % of the first
            // side's length.
            const sglVec3f expected = side * std::cos(angle) + normal.cross(side) * std::sin(angle);
            return candidate.distance(expected) < TOLERANCE * length;
        };
        // The third corner has only served to measure the turn. It is taken off so that the loop
        // tests it like those that follow.
        corners.pop_back();
        while (std::ssize(corners) <= sides) {
            const auto edges = GetEdges(corners.back());
            const auto edge = std::ranges::find_if(
                edges, [&](const auto& e) { return goesOn(getSide(e.first, e.second)); });
            // Gives up where no edge goes on, where the corner has no edge besides the polygon's
            // own two, or where a corner has a lower number than the first, since that polygon is
            // found from there.
            if (edge == edges.end() || edges.size() < 3 || edge->second < corners.front()) return;
            side = getSide(edge->first, edge->second);
            corners.push_back(edge->second);
        }
        // The path must have come back to its start. Of the two ways round, the one whose second
        // corner is lower than its last but one is kept: 0 1 2 ... 7 0 stays and 0 7 6 ... 1 0
        // goes.
        if (corners.back() != corners.front() || corners[1] > corners[corners.size() - 2]) return;
        RegularPolygon& polygon = polygons.emplace_back();
        for (const std::uint32_t corner : corners)
            polygon.push_back(m_points[corner]);
    }

    std::vector<sglVec3f> m_points;
    /// Both ways.
    LitEdgeSet m_edges;
};

/// The walls along the sides of polygons.
class PolygonWalls {
public:
    PolygonWalls(const CLitReverseEngineering::Drawables& mesh,
                 const std::vector<RegularPolygon>& polygons)
        : m_mesh(BuildSegmentMap(mesh, false)) {
        for (const RegularPolygon& polygon : polygons)
            for (const sglVec3f& corner : polygon)
                m_places.emplace(GetKey(corner), NONE);
        // Corners are matched by exactly equal coordinates, and the first mesh vertex at a place
        // is taken. A corner without one keeps NONE.
        for (std::uint32_t i = 0; i < m_mesh.m_vertices.size(); ++i)
            if (const auto place = m_places.find(GetKey(m_mesh.m_vertices[i]));
                place != m_places.end() && place->second == NONE)
                place->second = i;
    }

    // Tells a bore from a boss, whose walls face outwards. The polygon must be one of those given
    // to the constructor, because `at` throws for a corner that has no entry.
    bool FaceTheMiddle(const RegularPolygon& polygon) const {
        // Of a face that lies in the plane of the polygon.
        constexpr float FLAT_COSINE = 0.9f;
        sglVec3f center;
        // The last corner repeats the first and would count twice, so it is left out and the sum
        // is divided by one less than the size.
        for (std::size_t i = 1; i < polygon.size(); ++i)
            center += polygon[i] / float(polygon.size() - 1);
        const sglVec3f axis = (polygon[0] - center).cross(polygon[1] - center).normalized();
        for (std::size_t i = 1; i < polygon.size(); ++i) {
            const LitEdgeTable::Edge* const edge = m_mesh.m_table.FindEdge(
                m_places.at(GetKey(polygon[i - 1])), m_places.at(GetKey(polygon[i])));
            if (!edge) return false;
            int walls = 0;
            for (std::size_t face = 0; face < m_mesh.m_table.CountFaces(*edge); ++face) {
                const sglVec3f& normal = m_mesh.m_table.GetNormal(*edge, face);
                // Faces tilted less than about 26 degrees against the polygon's plane belong to
                // the surface around the bore or its floor, not to its wall. Each side needs at
                // least one wall, and a single one that looks away from the middle rules the
                // polygon out.
                if (std::fabs(normal.dot(axis)) > FLAT_COSINE) continue;
                if (normal.dot(center - polygon[i]) <= 0) return false;
                ++walls;
            }
            if (walls == 0) return false;
        }
        return true;
    }

private:
    static constexpr std::uint32_t NONE = ~std::uint32_t(0);

    static std::array<float, 3> GetKey(const sglVec3f& point) {
        return {point.x, point.y, point.z};
    }

    CLitMapSegment m_mesh;
    /// The vertices at the corners.
    std::map<std::array<float, 3>, std::uint32_t> m_places;
};

// The line may run either way along the side. Its ends may be off by 1 % of the length of the
// polygon's first side.
bool IsSideOf(const RegularPolygon& polygon, const CLitLine& line) {
    const sglVec3f start = line.GetFrame().GetOrigin();
    const sglVec3f end = start + line.GetFrame().GetXAxis() * float(line.GetLength());
    const float tolerance = 0.01f * polygon[0].distance(polygon[1]);
    for (std::size_t i = 1; i < polygon.size(); ++i)
        for (const auto& [from, to] : {std::pair(i - 1, i), {i, i - 1}})
            if (start.equals(polygon[from], tolerance) && end.equals(polygon[to], tolerance))
                return true;
    return false;
}

// Centre and radius decide, within a thousandth of the radius; how far round the arc goes does not
// matter.
bool IsOn(const CLitArc& circle, const CLitArc& arc) {
    const double tolerance = 1e-3 * circle.GetRadius();
    return arc.GetFrame().GetOrigin().equals(circle.GetFrame().GetOrigin(), tolerance) &&
           std::fabs(arc.GetRadius() - circle.GetRadius()) < tolerance;
}

} // namespace

void RecognizeCoarseBores(const CLitReverseEngineering::Drawables& outline,
                          const CLitReverseEngineering::Drawables& mesh,
                          CLitReverseEngineering::Arcs& arcs, CLitReverseEngineering::Lines& lines,
                          double& deviation) {
    const std::vector<RegularPolygon> polygons = PolygonFinder(outline).Find();
    if (polygons.empty()) return;
    const PolygonWalls walls(mesh, polygons);
    std::vector<sglVec3f> corners;
    for (const RegularPolygon& polygon : polygons)
        corners.insert(corners.end(), polygon.begin(), polygon.end());
    const LitFlatSides sides(mesh, corners);
    for (const RegularPolygon& polygon : polygons) {
        // One side stands for all in the test for flatness, which costs less than the walls and so
        // comes first.
        if (sides.IsFlat(polygon[0], polygon[1]) == true || !walls.FaceTheMiddle(polygon)) continue;
        const LitRef<CLitArc> rim = CLitReverseEngineering::FitArc(polygon, deviation);
        // Nothing has been removed yet, so without a fitted arc the polygon keeps its lines.
        if (!rim) continue;
        // Must come before the new rim is added, which lies on its own circle and would be erased
        // with the others.
        std::erase_if(arcs, [&](const auto& arc) { return IsOn(*rim, *arc); });
        arcs.push_back(rim);
        std::erase_if(lines, [&](const auto& line) { return IsSideOf(polygon, *line); });
    }
}
