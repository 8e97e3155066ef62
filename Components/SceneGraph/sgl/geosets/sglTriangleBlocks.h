#pragma once

#include "sgl/base/sglBoxBound.h"
#include "sgl/draw/sglProbe.h"
#include "sgl/geosets/sglGeoSetDataPtr.h"

#include <array>
#include <cstdint>
#include <vector>

class sglGeoSet;

/// The triangles of one geometry set in blocks with a box each, so that a ray only meets those of
/// the blocks in its way. Neighbours in a mesh mostly follow each other: to box them in as they
/// come costs no more than one walk through all triangles.
class sglTriangleBlocks {
public:
    explicit sglTriangleBlocks(const sglGeoSet& set);

    /// Of the geometry they were built from.
    std::uint32_t getGeometryStamp() const { return m_geometryStamp; }

    /// 1 when the ray of the probe hits; the ray then ends at the nearest hit.
    template <typename T>
    int probe(sglProbeTemplate<T>& probe, const sglVertexPtr& vertices) const;

private:
    /// By the numbers of its vertices.
    using Triangle = std::array<std::uint32_t, 3>;

    std::uint32_t m_geometryStamp;
    std::vector<Triangle> m_triangles;
    std::vector<sglBoxBound> m_boxes;
};
