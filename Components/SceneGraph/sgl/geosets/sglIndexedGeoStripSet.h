#pragma once

#include "sgl/geosets/sglIndexedGeoSet.h"

/// Strips whose indices follow each other in the index arrays.
class sglIndexedGeoStripSet : public sglIndexedGeoSet {
public:
    /// Number of indices of each strip.
    void setStripLengths(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    const sglIndexPtr& getStripLengths() const { return m_stripLengths; }

    unsigned getVerticesPerPrimitive() const override { return 0; }
    sglGeoTopology getTopology() const override {
        sglGeoTopology topology = sglIndexedGeoSet::getTopology();
        topology.lengths = &m_stripLengths;
        return topology;
    }

private:
    sglIndexPtr m_stripLengths;
};
