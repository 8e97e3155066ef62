/*
 * Turns triangles and line strips into a table that keeps each edge once, with the faces that
 * share it. A builder collects one record for each side of a face, then sorts these by their two
 * vertices, so that the sides of an edge come together and one pass can write the table. Add comes
 * before Build, which uses up what was collected. To join several sets, their vertices are laid
 * end to end and named by the representatives that welding gives them; the borders come from a
 * table of each set alone, translated into the numbers of the whole.
 */
#include "engine/geometry/mesh/LitMeshTopology.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <GL/gl.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

bool IsOneOf(const sglGeoSet* set, std::initializer_list<int> kinds) {
    return set && std::find(kinds.begin(), kinds.end(), set->getStatisticsKind()) != kinds.end();
}

bool HasEdges(const sglGeoSet* set) {
    return IsOneOf(set, {SGL_KIND_LINE_STRIPS}) ||
           (set && set->getPrimitiveClass() == SGL_POLYGONS);
}

/// True when the triangle is no higher than the rounding of its coordinates, so that its normal is
/// noise. `area` is twice its own.
bool IsSliver(const sglVec3f (&points)[3], float area) {
    const sglVec3f u = points[1] - points[0], v = points[2] - points[0], w = v - u;
    const float longest = std::max({u.dot(u), v.dot(v), w.dot(w)});
    const float rounding = 2 * std::numeric_limits<float>::epsilon();
    // Of coordinates that all three share, nothing is lost in the differences.
    sglVec3f size;
    for (int axis = 0; axis < 3; ++axis)
        if (u[axis] != 0 || v[axis] != 0) size[axis] = points[0][axis];
    // `area` is the longest side times the height on it, so this compares the height with 2
    // epsilon times a length made of that side and the distance from the origin. A side of length
    // 1 at x = 1000, running along x, gives about 0.00024: a height of 0.0002 is a sliver. Three
    // corners in a line have area 0 and are slivers too.
    return area <= rounding * std::sqrt(longest) * std::sqrt(longest + size.dot(size));
}

/// An edge as one of its faces has it.
struct Side {
    std::uint32_t m_nFrom;
    std::uint32_t m_nTo;
    std::uint32_t m_nFace : 31;
    /// The face lies to the left of the way from the first vertex to the other, seen from its
    /// front.
    std::uint32_t m_bLeft : 1;
};

} // namespace

/// Takes the sides of all faces and sorts them into a table.
class LitEdgeTable::Builder {
public:
    explicit Builder(std::size_t triangles) {
        m_sides.reserve(3 * triangles);
        m_normals.reserve(triangles);
    }

    /// `represents` gives for each vertex the one that stands for it; empty when all stand alone.
    void Add(const sglGeoSet& set, std::span<const std::int32_t> represents,
             std::size_t firstVertex) {
        // GetVertex reads both while the sides of this set are added. `represents` is only viewed,
        // so the array has to outlive the call.
        m_represents = represents;
        m_nFirstVertex = firstVertex;
        const std::size_t corners = geoset::CountCorners(set);
        if (set.getPrimitiveClass() == SGL_LINES) return AddLines(set);

        const sglIndexPtr* const indices = set.getTopology().vertexIndices;
        std::vector<std::int32_t> welded;
        if (!indices) {
            // Separate triangles hang together by the places of their corners.
            std::vector<sglVec3f> positions(corners);
            for (std::size_t i = 0; i < corners; ++i)
                positions[i] = set.getVertices().getPoint<float>(i);
            welded.resize(corners);
            WeldVertices(positions.data(), corners, welded.data(), 0);
        }
        // Gives the number within the set, which GetVertex later maps to the whole. Without
        // indices it is the one that welding chose, so that triangles with corners at the same
        // place share vertices.
        AddTriangles(set, corners, [&](std::size_t corner) {
            return indices ? (*indices)[corner] : std::uint32_t(welded[corner]);
        });
    }

    /// `getPoint` returns the place of a vertex.
    template <class GetPoint>
    LitEdgeTable Build(std::size_t vertices, GetPoint getPoint) {
        LitEdgeTable table;
        SortByVertices(vertices);
        table.m_firstEdges.resize(vertices + 1);
        table.m_faces.reserve(m_sides.size());
        std::uint32_t vertex = 0;
        for (auto side = m_sides.cbegin(); side != m_sides.cend();) {
            const std::uint32_t from = side->m_nFrom, to = side->m_nTo;
            const auto end = std::find_if(side, m_sides.cend(), [=](const Side& other) {
                return other.m_nFrom != from || other.m_nTo != to;
            });
            // Vertices without edges to larger ones get an empty range. When only 0 and 3 have
            // some, the entries 1, 2 and 3 all hold the number of edges of vertex 0.
            while (vertex <= from)
                table.m_firstEdges[vertex++] = std::uint32_t(table.m_edges.size());
            table.m_edges.push_back({to, std::uint32_t(table.m_faces.size())});
            // Two touching bodies give four faces: two of the wall and two of the surface. With
            // another number, or when no wall is found, `first` is null and every face is kept.
            const auto [first, second] =
                end - side == 4 ? FindSurfaceOverWall(&*side, getPoint(to) - getPoint(from))
                                : std::pair<const Side*, const Side*>();
            for (; side != end; ++side)
                if (!first || &*side == first || &*side == second)
                    table.m_faces.push_back(side->m_nFace);
        }
        while (vertex <= vertices)
            table.m_firstEdges[vertex++] = std::uint32_t(table.m_edges.size());
        table.m_edges.push_back({0, std::uint32_t(table.m_faces.size())});
        // The search for walls above still needs the normals, so they move only now. Mending comes
        // last, as it walks the finished edges and changes the normals in the table.
        table.m_normals = std::move(m_normals);
        m_sides = {};
        if (!m_slivers.empty()) MendSlivers(table);
        return table;
    }

private:
    /// Into the face, at a right angle to the edge.
    sglVec3f GetInward(const Side& side, const sglVec3f& along) const {
        // With the normal along z and the edge along x the product is y, the left side. `along`
        // has to run from the smaller vertex to the larger, since m_bLeft refers to that way.
        const sglVec3f left = m_normals[side.m_nFace].cross(along);
        return side.m_bLeft ? left : -left;
    }
    /// The faces lie on each other, back to back.
    bool AreWall(const Side& a, const Side& b) const {
        // With opposite normals, different flags mean that both faces run the same way from the
        // edge and so cover each other. With equal flags they would lie on either side of it.
        return a.m_bLeft != b.m_bLeft && m_normals[a.m_nFace].dot(m_normals[b.m_nFace]) < -0.9999f;
    }

    // Where two bodies of a part touch, each has the wall between them. Nobody sees that: at the
    // edge there is only the surface that runs on from one body to the other. Returns its two faces
    // of the four, or nulls when the edge is something else.
    std::pair<const Side*, const Side*> FindSurfaceOverWall(const Side* sides,
                                                            sglVec3f along) const {
        constexpr float BEHIND = -0.01f;
        along.normalize();
        constexpr int ORDERS[][4] = {{0, 1, 2, 3}, {0, 2, 1, 3}, {0, 3, 1, 2},
                                     {1, 2, 0, 3}, {1, 3, 0, 2}, {2, 3, 0, 1}};
        for (const auto& order : ORDERS) {
            const Side &wall = sides[order[0]], &a = sides[order[2]], &b = sides[order[3]];
            if (!AreWall(wall, sides[order[1]]) || a.m_bLeft == b.m_bLeft || AreWall(a, b))
                continue;
            const sglVec3f &front = m_normals[a.m_nFace], &other = m_normals[b.m_nFace];
            const sglVec3f down = GetInward(wall, along);
            const bool behindOne = down.dot(front) < BEHIND, behindOther = down.dot(other) < BEHIND;
            const bool convex = GetInward(b, along).dot(front) < 0;
            // At a convex edge the body lies behind both planes, at a flat or concave one behind
            // either, and the wall has to run into the body. Take two boxes side by side with
            // level tops: both normals are z, the wall goes down along -z, the products are -1,
            // and the two tops are returned.
            if (convex ? behindOne && behindOther : behindOne || behindOther) return {&a, &b};
        }
        return {};
    }

    // Without a sliver its neighbours would have open borders, with its own normal a crease.
    void MendSlivers(LitEdgeTable& table) const {
        std::vector<bool> lacksNormal(table.m_normals.size());
        for (const std::uint32_t face : m_slivers)
            lacksNormal[face] = true;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> neighbours; // face, sliver
        table.ForEachEdge([&](std::uint32_t, const Edge& edge) {
            // Other edges don't tell clearly whose normal to take. Between two slivers the pair
            // goes in both ways round, so that either can hand a normal on to the other.
            if (table.CountFaces(edge) != 2) return;
            const std::uint32_t a = table.m_faces[edge.m_nFirstFace];
            const std::uint32_t b = table.m_faces[edge.m_nFirstFace + 1];
            if (lacksNormal[b]) neighbours.emplace_back(a, b);
            if (lacksNormal[a]) neighbours.emplace_back(b, a);
        });
        std::ranges::sort(neighbours);
        std::vector<std::uint32_t> givers;
        for (const auto& [face, sliver] : neighbours)
            if (!lacksNormal[face]) givers.push_back(face);
        // The list grows while it is walked, which carries normals onward: from the good face 5 to
        // sliver 6, then from 6 to sliver 7. It goes by index because push_back may move the
        // elements. A sliver that no good face reaches keeps its own normal.
        for (std::size_t i = 0; i < givers.size(); ++i) {
            const std::uint32_t giver = givers[i];
            auto next = std::ranges::lower_bound(neighbours, std::pair(giver, 0u));
            for (; next != neighbours.end() && next->first == giver; ++next) {
                if (!lacksNormal[next->second]) continue;
                lacksNormal[next->second] = false;
                table.m_normals[next->second] = table.m_normals[giver];
                givers.push_back(next->second);
            }
        }
    }

    // Vertex 4 of a set whose vertices begin at 100 becomes represents[104].
    std::uint32_t GetVertex(std::size_t index) const {
        return std::uint32_t(
            m_represents.empty() ? index : std::size_t(m_represents[m_nFirstVertex + index]));
    }

    /// `left` says on which side of the way from `a` to `b` the face lies.
    void AddSide(std::size_t a, std::size_t b, std::uint32_t face, bool left) {
        if (a == b) return;
        const std::uint32_t from = GetVertex(a), to = GetVertex(b);
        // Both faces have to name an edge the same way round to meet in the table. When the
        // vertices swap, the face changes sides: from 7 to 3 with the face on the left is kept as
        // 3 to 7 with m_bLeft 0.
        m_sides.push_back({std::min(from, to), std::max(from, to), face, left == (from < to)});
    }

    void AddLines(const sglGeoSet& set) {
        // One face serves all strips of the set. Strips of 3 and 2 vertices give the segments 0-1,
        // 1-2 and 3-4; nothing joins 2 and 3.
        const std::uint32_t face = AddFace({1, 0, 0});
        const sglIndexPtr& lengths = *set.getTopology().lengths;
        std::size_t first = 0;
        for (unsigned strip = 0; strip < set.getNumPrimitives(); first += lengths[strip++])
            for (std::size_t i = 1; i < lengths[strip]; ++i)
                AddSide(first + i - 1, first + i, face, true);
    }

    // A face's number is the place of its normal. Triangles that are left out take none, so face
    // numbers needn't match those of the triangles.
    std::uint32_t AddFace(const sglVec3f& normal) {
        m_normals.push_back(normal);
        return std::uint32_t(m_normals.size() - 1);
    }

    template <class GetIndex>
    void AddTriangles(const sglGeoSet& set, std::size_t corners, GetIndex getIndex) {
        const auto add = [&](std::size_t first, std::size_t second, std::size_t third) {
            const std::uint32_t a = getIndex(first), b = getIndex(second), c = getIndex(third);
            const sglVec3f points[] = {set.getVertices().getPoint<float>(a),
                                       set.getVertices().getPoint<float>(b),
                                       set.getVertices().getPoint<float>(c)};
            // Compared by place, as vertices with different numbers may coincide. Such a triangle
            // has no area and would bring in an edge without length.
            if (points[0] == points[1] || points[1] == points[2] || points[0] == points[2]) return;
            sglVec3f normal = (points[1] - points[0]).cross(points[2] - points[0]);
            const float area = normal.normalize();
            if (!std::isfinite(area)) return;
            const std::uint32_t face = AddFace(normal);
            if (IsSliver(points, area)) m_slivers.push_back(face);
            AddSide(a, b, face, true);
            AddSide(b, c, face, true);
            AddSide(c, a, face, true);
        };
        if (set.getPrimitiveMode() == GL_TRIANGLES) {
            // Some triangles come twice, for their front and their back.
            const auto hasBack = [&](std::size_t corner) {
                // The back follows directly, with the same first corner and the other two swapped,
                // as in 0 1 2 0 2 1. Both count as one face; otherwise a border would have two
                // faces and look like the inside of a surface.
                return corner + 6 <= corners && getIndex(corner) == getIndex(corner + 3) &&
                       getIndex(corner + 1) == getIndex(corner + 5) &&
                       getIndex(corner + 2) == getIndex(corner + 4) &&
                       getIndex(corner) != getIndex(corner + 2);
            };
            for (std::size_t corner = 0; corner < corners; corner += hasBack(corner) ? 6 : 3)
                add(corner, corner + 1, corner + 2);
            return;
        }
        sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), set.getTopology().lengths,
                          add);
    }

    // First by the smaller vertex, which costs one pass; the few sides of a vertex then by the
    // other one. Faces keep their order.
    void SortByVertices(std::size_t vertices) {
        // Counting one entry further on makes the sums the start of each vertex. With two sides
        // from vertex 0 and one from vertex 2, of three vertices, the entries are 0, 2, 2, 3, and
        // 2, 2, 3, 3 once the sides are placed.
        std::vector<std::uint32_t> places(vertices + 1);
        for (const Side& side : m_sides)
            ++places[side.m_nFrom + 1];
        for (std::size_t i = 1; i <= vertices; ++i)
            places[i] += places[i - 1];
        std::vector<Side> sorted(m_sides.size());
        for (const Side& side : m_sides)
            sorted[places[side.m_nFrom]++] = side;
        m_sides = std::move(sorted);
        // Each place has moved on to the end of its vertex.
        std::uint32_t begin = 0;
        for (std::size_t i = 0; i < vertices; begin = places[i++])
            std::sort(m_sides.begin() + begin, m_sides.begin() + places[i],
                      [](const Side& a, const Side& b) {
                          // Brings the sides of an edge together, as Build expects, and puts the
                          // edges into the order in which FindEdge searches. The face as second
                          // key is needed because std::sort doesn't keep the order of equal
                          // elements.
                          return std::pair(a.m_nTo, a.m_nFace) < std::pair(b.m_nTo, b.m_nFace);
                      });
    }

    std::vector<Side> m_sides;
    std::vector<sglVec3f> m_normals;
    std::vector<std::uint32_t> m_slivers;
    std::span<const std::int32_t> m_represents;
    std::size_t m_nFirstVertex = 0;
};

const LitEdgeTable::Edge* LitEdgeTable::FindEdge(std::uint32_t a, std::uint32_t b) const {
    const std::uint32_t from = std::min(a, b), to = std::max(a, b);
    if (from >= GetVertexCount()) return nullptr;
    const std::span<const Edge> edges = GetEdges(from);
    const auto place = std::ranges::lower_bound(edges, to, {}, &Edge::m_nTo);
    return place != edges.end() && place->m_nTo == to ? &*place : nullptr;
}

std::size_t CountGeoSetVertices(const sglGeoSet* set) {
    return HasEdges(set) || IsOneOf(set, {SGL_KIND_POINTS}) ? geoset::CountVertices(*set) : 0;
}

std::size_t CountGeoSetIndices(const sglGeoSet* set) {
    return IsOneOf(set, {SGL_KIND_INDEXED_TRIANGLES, SGL_KIND_INDEXED_TRIANGLE_STRIPS,
                         SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS})
               ? geoset::CountCorners(*set)
               : 0;
}

LitEdgeTable BuildEdgeTable(const sglGeoSet* set) {
    const std::size_t vertices = HasEdges(set) && set->isValid() ? CountGeoSetVertices(set) : 0;
    if (vertices < 2) return {};
    LitEdgeTable::Builder builder(set->getNumTriangles());
    // Without representatives indexed vertices keep their own numbers: two at the same place with
    // different indices aren't joined, and the triangles there have a border between them.
    builder.Add(*set, {}, 0);
    return builder.Build(vertices,
                         [&](std::size_t i) { return set->getVertices().getPoint<float>(i); });
}

static LitMergedEdges MergeSetEdges(const std::vector<sglRef<sglDrawable>>& drawables,
                                    bool hasNormals, bool withBorders) {
    LitMergedEdges merged;
    std::vector<const sglGeoSet*> sets;
    std::size_t triangles = 0;
    for (const auto& drawable : drawables) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!HasEdges(set) || !set->isValid() || !set->getNumPrimitives()) continue;
        sets.push_back(set);
        triangles += set->getNumTriangles();
        // One set without suitable normals turns them off for all, since m_normals has to run
        // parallel to m_vertices.
        hasNormals = hasNormals && set->getNormals().isUsable() &&
                     set->getNormalBinding() == SGL_PER_VERTEX &&
                     IsOneOf(set, {SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS});
    }
    std::vector<std::size_t> firstVertices;
    for (const sglGeoSet* set : sets) {
        firstVertices.push_back(merged.m_vertices.size());
        for (std::size_t i = 0, count = CountGeoSetVertices(set); i < count; ++i) {
            merged.m_vertices.push_back(set->getVertices().getPoint<float>(i));
            if (hasNormals) merged.m_normals.push_back(set->getNormals().getNormal(i));
        }
    }
    if (sets.empty()) return merged;

    const std::size_t vertices = merged.m_vertices.size();
    std::vector<std::int32_t> represents(vertices);
    WeldVertices(merged.m_vertices.data(), vertices, represents.data(), 0,
                 {.normals = hasNormals ? merged.m_normals.data() : nullptr});
    LitEdgeTable::Builder builder(triangles);
    for (std::size_t i = 0; i < sets.size(); ++i) {
        builder.Add(*sets[i], represents, firstVertices[i]);
        if (!withBorders) continue;
        // A border of the set alone, in the numbers of the whole.
        const LitEdgeTable own = BuildEdgeTable(sets[i]);
        // The lists follow the sets that were accepted, not `drawables`: one that was skipped
        // above has no list.
        LitMergedEdges::Borders& borders = merged.m_borders.emplace_back();
        for (std::uint32_t vertex = 0; vertex < own.GetVertexCount(); ++vertex)
            for (const LitEdgeTable::Edge& edge : own.GetEdges(vertex)) {
                if (own.CountFaces(edge) != 1) continue;
                const auto a = std::uint32_t(represents[firstVertices[i] + vertex]);
                const auto b = std::uint32_t(represents[firstVertices[i] + edge.m_nTo]);
                // The representatives may stand in the other order than the set's own numbers, so
                // each pair is put in order again, and the list after it.
                borders.push_back(std::minmax(a, b));
            }
        std::ranges::sort(borders);
    }
    merged.m_table = builder.Build(vertices, [&](std::size_t i) { return merged.m_vertices[i]; });
    return merged;
}

CLitMapSegment BuildSegmentMap(const std::vector<sglRef<sglDrawable>>& drawables,
                               bool withNormals) {
    // The result is cut down to its base. The borders that this drops are empty, as none were
    // asked for.
    return MergeSetEdges(drawables, withNormals, false);
}

LitMergedEdges BuildMergedEdgeTable(const std::vector<sglRef<sglDrawable>>& drawables) {
    return MergeSetEdges(drawables, true, true);
}
