#pragma once

#include "engine/vectorize/raster/LitRegionTracer.h"
#include "sgl/sglVec.h"

#include <QVarLengthArray>

#include <cstdint>

/// The boundaries of all regions as one graph. Regions that touch share its vertices, so they meet
/// without gaps or overlaps however their outlines are smoothed and thinned out.
class CLitBoundaryNetwork {
public:
    explicit CLitBoundaryNetwork(const std::vector<LitRegionBoundary>& boundaries);

    /// Takes the steps out of the boundaries without shrinking them.
    void SmoothVertices();
    /// Drops the vertices at which no boundary turned before it was smoothed.
    void KeepTurningPoints();
    /// Drops vertices while the outlines stay within the tolerance, in pixels. Junctions stay.
    void Simplify(float tolerance);

    /// In the order of the boundaries.
    std::vector<std::vector<sglVec2f>> GetOutlines() const;

private:
    using Vertex = std::uint32_t;
    using Neighbours = QVarLengthArray<Vertex, 4>;

    std::vector<Neighbours> BuildAdjacency() const;
    void Remove(const std::vector<bool>& removed);

    /// By vertex, row after row.
    /// @{
    std::vector<QPoint> m_corners;
    std::vector<sglVec2f> m_positions;
    /// @}
    /// Closed.
    std::vector<std::vector<Vertex>> m_chains;
};
