#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// Primitives whose vertices, normals, colours and texture coordinates share one index array.
/// Normals and colours per primitive aren't indexed.
class sglMonoIndexedGeoSet : public sglGeoSet {
public:
    void setIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    const sglIndexPtr& getIndices() const { return m_indices; }

    sglGeoTopology getTopology() const override {
        return {.vertexIndices = &m_indices,
                .normalIndices = &m_indices,
                .colorIndices = &m_indices,
                .texCoordIndices = &m_indices};
    }

private:
    sglIndexPtr m_indices;
};
