/*
 * Splits the triangles of a set into runs of fixed size with a box around each, then tests a ray
 * against the boxes before the triangles. Only vertex numbers are stored, so probe() must get the
 * vertices of the set that the blocks were built from.
 */
#include "sgl/geosets/sglTriangleBlocks.h"

#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>

namespace {

constexpr std::size_t BLOCK_SIZE = 32;

/// A little larger than the points inside, so that rounding loses no triangle on a side of the box.
void widen(sglBoxBound& box) {
    constexpr float ROUNDING = 1e-6f;
    for (int i = 0; i < 3; ++i) {
        // In proportion to the larger coordinate, as float rounding is: a side from -1000 to 10
        // grows by 0.001 at both ends.
        const float margin = ROUNDING * std::max(std::abs(box.min[i]), std::abs(box.max[i]));
        box.min[i] -= margin;
        box.max[i] += margin;
    }
}

} // namespace

sglTriangleBlocks::sglTriangleBlocks(const sglGeoSet& set)
    : m_geometryStamp(set.getGeometryStamp()) {
    const sglGeoTopology topology = set.getTopology();
    const auto getVertex = [&](std::size_t corner) {
        return topology.vertexIndices ? (*topology.vertexIndices)[corner] : std::uint32_t(corner);
    };
    sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          // Comes before the push, while the size is still the new triangle's
                          // number. 70 triangles open boxes at 0, 32 and 64, so box k covers those
                          // from 32 * k on.
                          if (m_triangles.size() % BLOCK_SIZE == 0) m_boxes.emplace_back();
                          m_triangles.push_back({getVertex(a), getVertex(b), getVertex(c)});
                          for (const std::uint32_t vertex : m_triangles.back())
                              m_boxes.back().expandByPoint(
                                  set.getVertices().getPoint<float>(vertex));
                      });
    for (sglBoxBound& box : m_boxes)
        widen(box);
}

template <typename T>
int sglTriangleBlocks::probe(sglProbeTemplate<T>& probe, const sglVertexPtr& vertices) const {
    int hit = 0;
    for (std::size_t block = 0; block < m_boxes.size(); ++block) {
        // Copied afresh for each block, so that a segment shortened by an earlier hit can rule out
        // blocks behind it.
        sglRaySegment<T> ray = probe.segment;
        if (!m_boxes[block].testRay(ray)) continue;
        // The last block may be short: of 70 triangles, block 2 takes 64 to 69.
        const std::size_t end = std::min((block + 1) * BLOCK_SIZE, m_triangles.size());
        for (std::size_t i = block * BLOCK_SIZE; i < end; ++i) {
            const auto& [a, b, c] = m_triangles[i];
            probe.intersectTriangle(probe.segment, vertices.getPoint<T>(a), vertices.getPoint<T>(b),
                                    vertices.getPoint<T>(c), hit);
        }
    }
    return hit;
}

template int sglTriangleBlocks::probe(sglProbeTemplate<float>&, const sglVertexPtr&) const;
template int sglTriangleBlocks::probe(sglProbeTemplate<double>&, const sglVertexPtr&) const;
