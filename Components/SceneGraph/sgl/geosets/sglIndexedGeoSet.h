#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// Primitives with indices of their own for each attribute, so that a vertex can have several
/// normals or texture coordinates.
class sglIndexedGeoSet : public sglGeoSet {
public:
    /// @name Indices
    /// One for each corner; of normals and colours that are bound per primitive, one a primitive.
    /// An attribute without the indices it needs is left out.
    /// @{
    void setVertexIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    void setNormalIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    void setColorIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);
    /// For all texture units.
    void setTexCoordIndices(sglRef<sglDataPtr> data, std::ptrdiff_t offset = 0, int stride = 0);

    const sglIndexPtr& getVertexIndices() const { return m_vertexIndices; }
    const sglIndexPtr& getNormalIndices() const { return m_normalIndices; }
    const sglIndexPtr& getTexCoordIndices() const { return m_texCoordIndices; }
    /// @}

    sglGeoTopology getTopology() const override {
        return {.vertexIndices = &m_vertexIndices,
                .normalIndices = &m_normalIndices,
                .colorIndices = &m_colorIndices,
                .texCoordIndices = &m_texCoordIndices,
                .indexesPrimitives = true};
    }

private:
    sglIndexPtr m_vertexIndices;
    sglIndexPtr m_normalIndices;
    sglIndexPtr m_colorIndices;
    sglIndexPtr m_texCoordIndices;
};
