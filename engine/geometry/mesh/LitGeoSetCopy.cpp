#include "engine/geometry/mesh/LitGeoSetCopy.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"

#include <functional>

namespace {

using namespace geoset;

/// The parts that all copies have.
struct Copier {
    const sglGeoSet& m_source;

    template <class Set>
    sglRef<Set> Begin(std::size_t vertexCount) const {
        const auto copy = sglMake<Set>();
        copy->setNumPrimitives(m_source.getNumPrimitives());
        copy->setVertices(Fill<sglVec3f>(vertexCount, [this](std::size_t i) {
            return m_source.getVertices().template getPoint<float>(i);
        }));
        copy->setStatelets(0,
                           const_cast<sglGeoSet&>(m_source).getStateSet(0)->getStatelets().get());
        return copy;
    }

    void AddNormals(sglGeoSet& copy, std::size_t count) const {
        const sglBinding binding = m_source.getNormalBinding();
        if (!m_source.getNormals().isUsable() ||
            (binding != SGL_PER_VERTEX && binding != SGL_OVERALL))
            return;
        copy.setNormals(SGL_PER_VERTEX, Fill<sglVec3f>(count, [&](std::size_t i) {
                            return m_source.getNormals().getNormal(binding == SGL_OVERALL ? 0 : i);
                        }));
    }

    void AddColor(sglGeoSet& copy) const {
        if (!m_source.getColors().isUsable()) return;
        copy.setColors(SGL_OVERALL, Fill<sglVec4f>(1, [this](std::size_t) {
                           return m_source.getColors().getColor(0);
                       }));
    }

    void AddTexCoords(sglGeoSet& copy, std::size_t count) const {
        CopyTexCoords(m_source, copy, count, std::identity());
    }

    void AddIndexedNormals(const sglIndexedGeoSet& source, sglIndexedGeoSet& copy,
                           std::size_t corners) const {
        // Other bindings have fewer indices than corners.
        if (!source.getNormalIndices().isUsable() || !source.getNormals().isUsable() ||
            source.getNormalBinding() != SGL_PER_VERTEX)
            return;
        copy.setNormalIndices(CopyIndices(source.getNormalIndices(), corners));
        AddNormals(copy, CountElements(source.getNormalIndices(), corners));
    }
};

sglRef<sglGeoSet> Copy(const sglTriangleSet& source) {
    const std::size_t corners = std::size_t(source.getNumPrimitives()) * 3;
    const Copier copier{source};
    const auto copy = copier.Begin<sglTriangleSet>(corners);
    copier.AddNormals(*copy, corners);
    return copy;
}

sglRef<sglGeoSet> Copy(const sglMonoIndexedTriangleStripSet& source) {
    const unsigned strips = source.getNumPrimitives();
    const std::size_t corners = SumLengths(source.getStripLengths(), strips);
    const std::size_t vertices = CountElements(source.getIndices(), corners);
    if (!vertices) return {};
    const Copier copier{source};
    const auto copy = copier.Begin<sglMonoIndexedTriangleStripSet>(vertices);
    copier.AddNormals(*copy, vertices);
    copier.AddTexCoords(*copy, vertices);
    copy->setIndices(CopyIndices(source.getIndices(), corners));
    copy->setStripLengths(CopyIndices(source.getStripLengths(), strips));
    return copy;
}

sglRef<sglGeoSet> Copy(const sglIndexedTriangleStripSet& source) {
    const unsigned strips = source.getNumPrimitives();
    const std::size_t corners = SumLengths(source.getStripLengths(), strips);
    const std::size_t vertices = CountElements(source.getVertexIndices(), corners);
    if (!vertices) return {};
    const Copier copier{source};
    const auto copy = copier.Begin<sglIndexedTriangleStripSet>(vertices);
    copier.AddIndexedNormals(source, *copy, corners);
    copy->setVertexIndices(CopyIndices(source.getVertexIndices(), corners));
    copy->setStripLengths(CopyIndices(source.getStripLengths(), strips));
    return copy;
}

sglRef<sglGeoSet> Copy(const sglIndexedTriangleSet& source) {
    const std::size_t corners = std::size_t(source.getNumPrimitives()) * 3;
    const std::size_t vertices = CountElements(source.getVertexIndices(), corners);
    if (!vertices) return {};
    const Copier copier{source};
    const auto copy = copier.Begin<sglIndexedTriangleSet>(vertices);
    copier.AddIndexedNormals(source, *copy, corners);
    copy->setVertexIndices(CopyIndices(source.getVertexIndices(), corners));
    if (source.getTexCoordIndices().isUsable()) {
        copy->setTexCoordIndices(CopyIndices(source.getTexCoordIndices(), corners));
        copier.AddTexCoords(*copy, CountElements(source.getTexCoordIndices(), corners));
    }
    return copy;
}

sglRef<sglGeoSet> Copy(const sglLineStripSet& source) {
    const unsigned strips = source.getNumPrimitives();
    const std::size_t vertices = SumLengths(source.getStripLengths(), strips);
    if (!vertices) return {};
    const Copier copier{source};
    const auto copy = copier.Begin<sglLineStripSet>(vertices);
    copier.AddColor(*copy);
    copy->setStripLengths(CopyIndices(source.getStripLengths(), strips));
    return copy;
}

sglRef<sglGeoSet> Copy(const sglPointSet& source) {
    const Copier copier{source};
    const auto copy = copier.Begin<sglPointSet>(source.getNumPrimitives());
    copier.AddColor(*copy);
    return copy;
}

template <class Set>
bool TryCopy(const sglGeoSet& source, sglRef<sglGeoSet>& copy) {
    const auto* const set = dynamic_cast<const Set*>(&source);
    if (set) copy = Copy(*set);
    return set;
}

} // namespace

sglRef<sglGeoSet> CopyGeoSet(const sglDrawable* drawable) {
    const auto* const set = dynamic_cast<const sglGeoSet*>(drawable);
    if (!set || !set->getNumPrimitives() || !set->getVertices().isUsable()) return {};
    sglRef<sglGeoSet> copy;
    (void)(TryCopy<sglTriangleSet>(*set, copy) ||
           TryCopy<sglMonoIndexedTriangleStripSet>(*set, copy) ||
           TryCopy<sglIndexedTriangleStripSet>(*set, copy) ||
           TryCopy<sglIndexedTriangleSet>(*set, copy) || TryCopy<sglLineStripSet>(*set, copy) ||
           TryCopy<sglPointSet>(*set, copy));
    return copy;
}
