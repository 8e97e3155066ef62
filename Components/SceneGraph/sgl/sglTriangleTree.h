#pragma once

#include "sgl/sglBoxBound.h"
#include "sgl/sglGeoSetDataPtr.h"
#include "sgl/sglProbe.h"
#include "sgl/sglVec.h"

#include <array>
#include <cstdint>
#include <vector>

class sglGeoSet;

/// The triangles of one geometry set in nested boxes, so that a ray only meets those near it.
class sglTriangleTree {
public:
    /// From this many corners on, building a tree pays from the second ray on.
    static constexpr std::size_t WORTHWHILE_CORNERS = 6000;

    explicit sglTriangleTree(const sglGeoSet& set);

    /// Of the geometry it was built from.
    std::uint32_t getGeometryStamp() const { return m_geometryStamp; }

    /// 1 when the ray of the probe hits; the ray then ends at the nearest hit.
    template <typename T>
    int probe(sglProbeTemplate<T>& probe, const sglVertexPtr& vertices) const;

private:
    /// By the numbers of its vertices.
    using Triangle = std::array<std::uint32_t, 3>;

    struct Node {
        sglVec3f min;
        /// Of the triangles, or the first of two child nodes when there are none.
        std::uint32_t first;
        sglVec3f max;
        std::uint32_t numTriangles;
    };

    void build(std::size_t node, std::uint32_t first, std::uint32_t end,
               const std::vector<sglBoxBound>& boxes, std::vector<std::uint32_t>& order);

    std::uint32_t m_geometryStamp;
    std::vector<Triangle> m_triangles;
    std::vector<Node> m_nodes;
};
