#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// Strips whose vertices follow each other in the vertex array.
class sglGeoStripSet : public sglGeoSet {
public:
    /// Number of vertices of each strip.
    void setStripLengths(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    const sglIndexPtr& getStripLengths() const { return m_stripLengths; }

    unsigned getVerticesPerPrimitive() const override { return 0; }
    sglGeoTopology getTopology() const override { return {.lengths = &m_stripLengths}; }

private:
    sglIndexPtr m_stripLengths;
};
