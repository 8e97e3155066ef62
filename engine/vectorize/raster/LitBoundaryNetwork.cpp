/*
 * Smooths and thins out region outlines that share their corners. The constructor gives each
 * distinct corner one index, under which its corner, position and neighbours are found, and turns
 * each boundary into a chain of indices. Smoothing moves the positions but not the corners, so
 * turning points can still be told afterwards. Vertices are dropped from the chains alone, which
 * keeps the indices valid. Smooth first, while each vertex still has neighbours, then keep the
 * turning points, then simplify.
 */
#include "engine/vectorize/raster/LitBoundaryNetwork.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsCornerBefore(const QPoint& a, const QPoint& b) {
    return std::pair(a.y(), a.x()) < std::pair(b.y(), b.x());
}

template <class Set, class Value>
void AddOnce(Set& set, const Value& value) {
    if (!set.contains(value)) set.append(value);
}

} // namespace

CLitBoundaryNetwork::CLitBoundaryNetwork(const std::vector<LitRegionBoundary>& boundaries) {
    for (const LitRegionBoundary& boundary : boundaries)
        m_corners.insert(m_corners.end(), boundary.begin(), boundary.end());
    // Puts equal corners side by side for the removal of duplicates, and allows the binary search
    // that turns a corner into its index below.
    std::ranges::sort(m_corners, IsCornerBefore);
    m_corners.erase(std::unique(m_corners.begin(), m_corners.end()), m_corners.end());
    for (const QPoint& corner : m_corners)
        m_positions.push_back({float(corner.x()), float(corner.y())});
    for (const LitRegionBoundary& boundary : boundaries) {
        std::vector<Vertex>& chain = m_chains.emplace_back();
        for (const QPoint& corner : boundary)
            chain.push_back(Vertex(std::ranges::lower_bound(m_corners, corner, IsCornerBefore) -
                                   m_corners.begin()));
    }
}

std::vector<CLitBoundaryNetwork::Neighbours> CLitBoundaryNetwork::BuildAdjacency() const {
    std::vector<Neighbours> adjacency(m_corners.size());
    for (const std::vector<Vertex>& chain : m_chains)
        for (std::size_t i = 0; i < chain.size(); ++i) {
            // The last vertex leads back to the first. Two regions pass a common edge in opposite
            // directions, but it is entered once, so that it doesn't pull twice in smoothing.
            const Vertex from = chain[i], to = chain[(i + 1) % chain.size()];
            AddOnce(adjacency[from], to);
            AddOnce(adjacency[to], from);
        }
    return adjacency;
}

void CLitBoundaryNetwork::Remove(const std::vector<bool>& removed) {
    for (std::vector<Vertex>& chain : m_chains)
        std::erase_if(chain, [&](Vertex vertex) { return removed[vertex]; });
}

// Taubin's filter: a step towards the neighbours, then a slightly longer one away from them.
void CLitBoundaryNetwork::SmoothVertices() {
    constexpr int ROUNDS = 10;
    const std::vector<Neighbours> adjacency = BuildAdjacency();
    std::vector<sglVec2f> next(m_positions.size());
    for (int round = 0; round < ROUNDS; ++round)
        for (const float factor : {0.6307f, -0.6732f}) {
            // Reads the old positions and writes new ones, so the result doesn't depend on the
            // order of the vertices.
            for (std::size_t vertex = 0; vertex < next.size(); ++vertex) {
                sglVec2f pull{0, 0};
                for (const Vertex neighbour : adjacency[vertex])
                    pull = pull + (m_positions[neighbour] - m_positions[vertex]);
                next[vertex] =
                    m_positions[vertex] + pull * (factor / float(adjacency[vertex].size()));
            }
            m_positions.swap(next);
        }
}

void CLitBoundaryNetwork::KeepTurningPoints() {
    std::vector<bool> straight(m_corners.size(), true);
    for (const std::vector<Vertex>& chain : m_chains)
        for (std::size_t i = 0; i < chain.size(); ++i) {
            const Vertex vertex = chain[(i + 1) % chain.size()];
            const QPoint in = m_corners[vertex] - m_corners[chain[i]];
            const QPoint out = m_corners[chain[(i + 2) % chain.size()]] - m_corners[vertex];
            // A turn in one chain keeps the vertex for all. The steps from (0,0) to (1,0) to (2,0)
            // are equal, so the middle vertex goes unless another boundary turns there.
            if (in != out) straight[vertex] = false;
        }
    Remove(straight);
}

void CLitBoundaryNetwork::Simplify(float tolerance) {
    std::vector<Neighbours> adjacency = BuildAdjacency();
    std::vector<bool> removed(m_corners.size());
    // The removed vertices that each vertex stands for, ascending.
    std::vector<std::vector<Vertex>> absorbed(m_corners.size());

    const auto isDispensable = [&](Vertex vertex) {
        // Junctions have more than two neighbours. Vertices that are gone have none, and the last
        // two of a ring without junctions have one each, so these are passed over, too.
        if (adjacency[vertex].size() != 2) return false;
        const sglVec2f from = m_positions[adjacency[vertex][0]];
        const sglVec2f way = m_positions[adjacency[vertex][1]] - from;
        const auto isNearChord = [&](Vertex other) {
            const sglVec2f offset = m_positions[other] - from;
            // The cross product is the distance from the chord's line times the chord's length.
            // With a way of (4,0), an offset of (2,0.5) and a tolerance of 0.5, both sides are 2,
            // and the vertex may go.
            return std::abs(way.x * offset.y - way.y * offset.x) <=
                   tolerance * std::hypot(way.x, way.y);
        };
        // Testing the absorbed vertices again keeps small errors from adding up over many
        // removals.
        return isNearChord(vertex) && std::ranges::all_of(absorbed[vertex], isNearChord);
    };
    const auto remove = [&](Vertex vertex) {
        const Neighbours ends = std::exchange(adjacency[vertex], {});
        std::vector<Vertex> gone = std::exchange(absorbed[vertex], {});
        gone.insert(std::ranges::lower_bound(gone, vertex), vertex);
        for (const int side : {0, 1}) {
            adjacency[ends[side]].removeOne(vertex);
            AddOnce(adjacency[ends[side]], ends[1 - side]);
            std::vector<Vertex> both;
            std::ranges::set_union(absorbed[ends[side]], gone, std::back_inserter(both));
            absorbed[ends[side]] = std::move(both);
        }
        removed[vertex] = true;
    };
    // A removal changes the chords of its neighbours, which may free a vertex already passed, so
    // rounds go on until one removes nothing.
    for (bool changed = true; std::exchange(changed, false);)
        for (Vertex vertex = 0; vertex < adjacency.size(); ++vertex)
            if (isDispensable(vertex)) {
                remove(vertex);
                changed = true;
            }
    Remove(removed);
}

std::vector<std::vector<sglVec2f>> CLitBoundaryNetwork::GetOutlines() const {
    std::vector<std::vector<sglVec2f>> outlines;
    for (const std::vector<Vertex>& chain : m_chains) {
        std::vector<sglVec2f>& outline = outlines.emplace_back();
        for (const Vertex vertex : chain)
            outline.push_back(m_positions[vertex]);
    }
    return outlines;
}
