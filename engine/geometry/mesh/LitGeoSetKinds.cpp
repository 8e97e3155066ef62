/*
 * Creates sets by their kind number and carries index arrays from one set to another without the
 * caller knowing the class. The constructor of LitGeoSetIndices gathers the arrays through the
 * set's topology, which is the same for all classes. GiveTo goes the other way and has to find the
 * class by casts, as the setters differ.
 */
#include "engine/geometry/mesh/LitGeoSetKinds.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"

sglRef<sglGeoSet> MakeGeoSet(int kind) {
    switch (kind) {
    case SGL_KIND_POINTS:
        return sglMake<sglPointSet>();
    case SGL_KIND_LINES:
        return sglMake<sglLineSet>();
    case SGL_KIND_LINE_STRIPS:
        return sglMake<sglLineStripSet>();
    case SGL_KIND_TRIANGLES:
        return sglMake<sglTriangleSet>();
    case SGL_KIND_TRIANGLE_STRIPS:
        return sglMake<sglTriangleStripSet>();
    case SGL_KIND_INDEXED_TRIANGLES:
        return sglMake<sglIndexedTriangleSet>();
    case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
        return sglMake<sglIndexedTriangleStripSet>();
    case SGL_KIND_INDEXED_POLYGONS:
        return sglMake<sglIndexedPolygonSet>();
    case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS:
        return sglMake<sglMonoIndexedTriangleStripSet>();
    // Callers must check for null, as CopyGeoSet does.
    default:
        return nullptr;
    }
}

LitGeoSetIndices::LitGeoSetIndices(const sglGeoSet& set) {
    const sglGeoTopology topology = set.getTopology();
    // The topology has null for an array that the class doesn't know; the target then stays as
    // constructed by default.
    const auto take = [](sglIndexPtr& target, const sglIndexPtr* source) {
        if (source) target = *source;
    };
    take(m_lengths, topology.lengths);
    take(m_vertices, topology.vertexIndices);
    take(m_normals, topology.normalIndices);
    take(m_colors, topology.colorIndices);
    take(m_texCoords, topology.texCoordIndices);
}

template <class Set>
static void Give(Set& set, void (Set::*setter)(sglRef<sglDataPtr>, std::ptrdiff_t, int),
                 const sglIndexPtr& indices) {
    if (indices.isUsable())
        (set.*setter)(indices.getHolder(), geoset::GetOffset(indices), indices.getStride());
}

void LitGeoSetIndices::GiveTo(sglGeoSet& set) const {
    // The order of the casts picks the family of the class; strips with indices are found inside
    // the branches of their indexed families, where they need their lengths as well as their
    // indices.
    if (auto* const strips = dynamic_cast<sglGeoStripSet*>(&set)) {
        Give(*strips, &sglGeoStripSet::setStripLengths, m_lengths);
    } else if (auto* const mono = dynamic_cast<sglMonoIndexedGeoSet*>(&set)) {
        // One index array serves all attributes here, so the indices of normals, colours and
        // coordinates aren't handed over.
        Give(*mono, &sglMonoIndexedGeoSet::setIndices, m_vertices);
        if (auto* const monoStrips = dynamic_cast<sglMonoIndexedGeoStripSet*>(mono))
            Give(*monoStrips, &sglMonoIndexedGeoStripSet::setStripLengths, m_lengths);
    } else if (auto* const indexed = dynamic_cast<sglIndexedGeoSet*>(&set)) {
        Give(*indexed, &sglIndexedGeoSet::setVertexIndices, m_vertices);
        Give(*indexed, &sglIndexedGeoSet::setNormalIndices, m_normals);
        Give(*indexed, &sglIndexedGeoSet::setColorIndices, m_colors);
        Give(*indexed, &sglIndexedGeoSet::setTexCoordIndices, m_texCoords);
        if (auto* const indexedStrips = dynamic_cast<sglIndexedGeoStripSet*>(indexed))
            Give(*indexedStrips, &sglIndexedGeoStripSet::setStripLengths, m_lengths);
    }
}
