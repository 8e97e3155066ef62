/*
 * Reads a set of strips as a pipe whose vertices lie ring after ring, so that vertex j of ring i
 * is number i * m_nRingSize + j; a drawable that doesn't fit leaves no rings, and both queries
 * then return empty lists.
 */
#include "engine/geometry/mesh/LitPipeRings.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"

LitPipeRings::LitPipeRings(const sglDrawable* drawable) {
    const auto* const strips = dynamic_cast<const sglMonoIndexedGeoStripSet*>(drawable);
    if (!strips || !strips->getVertices().isUsable()) return;
    const std::size_t vertices = geoset::CountVertices(*strips);
    const std::size_t rings = std::size_t(strips->getNumPrimitives()) + 1;
    // The vertices have to divide evenly among the rings: 3 strips make 4 rings, so 32 vertices
    // give rings of 8, while 30 are refused.
    if (!vertices || vertices % rings) return;
    m_pVertices = &strips->getVertices();
    m_nRings = rings;
    m_nRingSize = vertices / rings;
}

std::vector<LitCircle> LitPipeRings::FitCircles() const {
    std::vector<LitCircle> circles;
    std::vector<sglVec3f> ring(m_nRingSize);
    for (std::size_t i = 0; i < m_nRings; ++i) {
        for (std::size_t j = 0; j < m_nRingSize; ++j)
            ring[j] = m_pVertices->getPoint<float>(i * m_nRingSize + j);
        if (const std::optional<LitCircle> circle = FitCircle(ring)) circles.push_back(*circle);
    }
    return circles;
}

std::vector<sglVec3f> LitPipeRings::GetSeam() const {
    std::vector<sglVec3f> seam;
    for (std::size_t i = 0; i < m_nRings; ++i)
        seam.push_back(m_pVertices->getPoint<float>(i * m_nRingSize));
    return seam;
}
