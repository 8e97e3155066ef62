/*
 * Cleans up a set of mesh edges and strings them into polylines. WeldEdgeSet has to run first: it
 * maps points that coincide to one index, then sorts the edges and drops doubles. ChainEdgeSet
 * relies on that order and walks the edges through EdgesByVertex, which hands each of them out
 * once. The edge set is changed in place, while the polylines get copies of the positions.
 */
#include "engine/geometry/outline/LitEdgeSet.h"

#include "engine/geometry/mesh/LitWeldVertices.h"

#include <algorithm>
#include <cassert>
#include <numeric>
#include <optional>

namespace {

/// The edges at each vertex; an edge can be taken once, from either end.
class EdgesByVertex {
public:
    EdgesByVertex(const LitEdgeSet& edges, std::size_t vertices)
        : m_edges(edges), m_ends(vertices + 1), m_places(2 * edges.size()), m_taken(edges.size()) {
        for (const auto& [a, b] : edges) {
            assert(a < vertices && b < vertices);
            ++m_ends[a + 1];
            ++m_ends[b + 1];
        }
        // The sums turn counts into starts, and the loop below moves each start to its end. Edges
        // 0-1 and 1-2 give the counts 0 1 2 1, the starts 0 1 3 4 and, once filled, the ends 1 3 4
        // 4. m_next has to be copied in between, while m_ends still holds starts.
        std::partial_sum(m_ends.begin(), m_ends.end(), m_ends.begin());
        m_next = m_ends;
        // In a sorted set the places of a vertex run by rising neighbour: at 5 come 2-5, 4-5, then
        // 5-7. Take thereby goes to the lowest index first.
        for (std::uint32_t i = 0; i < edges.size(); ++i) {
            m_places[m_ends[edges[i].first]++] = i;
            m_places[m_ends[edges[i].second]++] = i;
        }
    }

    /// Returns the other end of the vertex's first free edge.
    std::optional<std::uint32_t> Take(std::uint32_t vertex) {
        while (m_next[vertex] < m_ends[vertex]) {
            const std::uint32_t edge = m_places[m_next[vertex]++];
            if (m_taken[edge]) continue;
            m_taken[edge] = true;
            return m_edges[edge].first == vertex ? m_edges[edge].second : m_edges[edge].first;
        }
        return {};
    }

private:
    // Held by reference, so the set has to outlive this object and stay unchanged.
    const LitEdgeSet& m_edges;
    // For each vertex, the range of m_places that hasn't been looked at.
    std::vector<std::uint32_t> m_next;
    std::vector<std::uint32_t> m_ends;
    std::vector<std::uint32_t> m_places;
    std::vector<bool> m_taken;
};

} // namespace

void WeldEdgeSet(std::span<const sglVec3f> points, LitEdgeSet& edges, double tolerance) {
    // An outline touches few of the points of its mesh: only those are welded.
    std::vector<bool> isUsed(points.size());
    for (const auto& [a, b] : edges) {
        assert(a < points.size() && b < points.size());
        isUsed[a] = isUsed[b] = true;
    }
    std::vector<std::uint32_t> used, placeOf(points.size());
    std::vector<sglVec3f> positions;
    for (std::uint32_t i = 0; i < points.size(); ++i) {
        if (!isUsed[i]) continue;
        placeOf[i] = std::uint32_t(used.size());
        used.push_back(i);
        positions.push_back(points[i]);
    }
    std::vector<std::int32_t> represents(used.size());
    WeldVertices(positions.data(), positions.size(), represents.data(), tolerance);

    // Two steps lead back: represents yields a place among the used points, and used turns it into
    // an index of the full array.
    for (auto& edge : edges)
        edge = std::minmax(used[represents[placeOf[edge.first]]],
                           used[represents[placeOf[edge.second]]]);
    // Both ends may have been welded into one point. Such an edge would be listed twice at its
    // vertex.
    std::erase_if(edges, [](const auto& edge) { return edge.first == edge.second; });
    std::ranges::sort(edges);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
}

LitPolylines ChainEdgeSet(const LitEdgeSet& edges, std::span<const sglVec3f> points) {
    LitPolylines polylines;
    std::vector<sglVec3f>& chained = polylines.m_points;
    EdgesByVertex free(edges, points.size());
    const auto follow = [&](std::optional<std::uint32_t> vertex) {
        for (; vertex; vertex = free.Take(*vertex))
            chained.push_back(points[*vertex]);
    };
    for (const auto& edge : edges) {
        const std::uint32_t start = edge.first;
        while (const auto second = free.Take(start)) {
            // An offset, as iterators wouldn't survive the growth of the vector.
            const auto first = std::ptrdiff_t(chained.size());
            chained.push_back(points[start]);
            follow(second);
            // What leads up to the start is found backwards, and moved to the front.
            const auto head = std::ptrdiff_t(chained.size());
            follow(free.Take(start));
            std::reverse(chained.begin() + head, chained.end());
            // Edges 0-1 and 0-2 first give 0 1, then 2 from the other side; the rotation makes it
            // 2 0 1. A closed loop comes back to its start in the first walk and holds that point
            // at both ends.
            std::rotate(chained.begin() + first, chained.begin() + head, chained.end());
            polylines.m_lengths.push_back(std::uint32_t(std::ssize(chained) - first));
        }
    }
    return polylines;
}
