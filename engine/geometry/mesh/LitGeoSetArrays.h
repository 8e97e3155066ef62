#pragma once

#include "sgl/geosets/sglDataPtr.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <algorithm>
#include <memory>
#include <vector>

/// Arrays of geometry sets: how long they are, and new ones in their place.
namespace geoset {

template <class T>
sglRef<sglDataPtr> Hold(std::unique_ptr<T[]> array) {
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

/// An array of `value(i)`.
template <class T, class Function>
sglRef<sglDataPtr> Fill(std::size_t count, Function value) {
    auto array = std::make_unique_for_overwrite<T[]>(count);
    for (std::size_t i = 0; i < count; ++i)
        array[i] = value(i);
    return Hold(std::move(array));
}

template <class T>
sglRef<sglDataPtr> Copy(const std::vector<T>& values) {
    return Fill<T>(values.size(), [&](std::size_t i) { return values[i]; });
}

/// Bytes from the beginning of its data to the first element of an array; 0 without data.
template <class Pointer>
std::ptrdiff_t GetOffset(const Pointer& array) {
    if (!array.isUsable()) return 0;
    return static_cast<const char*>(static_cast<const void*>(array.getElements())) -
           static_cast<const char*>(array.getHolder()->getData());
}

/// Of the first state set, an array a texture unit.
inline const sglTexCoordList& GetTexCoords(const sglGeoSet& set) {
    return const_cast<sglGeoSet&>(set).getStateSet(0)->getTexCoords();
}

/// Gives the target arrays of `count` pairs: the source's at `place(i)`, for each of its units.
template <class Place>
void CopyTexCoords(const sglGeoSet& source, sglGeoSet& target, std::size_t count, Place place) {
    sglTexCoordList list;
    for (const sglTexCoordPtr& unit : GetTexCoords(source)) {
        const auto pair = [&](std::size_t i) {
            const sglVec4f texCoord = unit.getTexCoord(place(i));
            return sglVec2f{texCoord.x, texCoord.y};
        };
        if (unit.isUsable())
            list.emplace_back(Fill<sglVec2f>(count, pair), SGL_FLOAT, 2);
        else
            list.emplace_back();
    }
    if (!list.empty()) target.setTexCoords(std::move(list));
}

/// 0 without lengths.
inline std::size_t SumLengths(const sglIndexPtr& lengths, unsigned strips) {
    std::size_t sum = 0;
    for (unsigned i = 0; lengths.isUsable() && i < strips; ++i)
        sum += lengths[i];
    return sum;
}

/// How many elements the indices reach into; 0 without indices.
inline std::size_t CountElements(const sglIndexPtr& indices, std::size_t count) {
    std::size_t elements = 0;
    for (std::size_t i = 0; indices.isUsable() && i < count; ++i)
        elements = std::max(elements, std::size_t(indices[i]) + 1);
    return elements;
}

/// Corners of all primitives together.
inline std::size_t CountCorners(const sglGeoSet& set) {
    const sglIndexPtr* const lengths = set.getTopology().lengths;
    return lengths ? SumLengths(*lengths, set.getNumPrimitives())
                   : std::size_t(set.getNumPrimitives()) * set.getVerticesPerPrimitive();
}

/// Vertices that the primitives use; without indices, one a corner.
inline std::size_t CountVertices(const sglGeoSet& set) {
    const sglIndexPtr* const indices = set.getTopology().vertexIndices;
    const std::size_t corners = CountCorners(set);
    return indices ? CountElements(*indices, corners) : corners;
}

/// Of normals per vertex; 0 without any.
inline std::size_t CountNormals(const sglGeoSet& set) {
    if (!set.getNormals().isUsable() || set.getNormalBinding() == SGL_OFF) return 0;
    if (set.getNormalBinding() == SGL_OVERALL) return 1;
    const sglGeoTopology topology = set.getTopology();
    if (set.getNormalBinding() == SGL_PER_PRIMITIVE)
        return topology.indexesPrimitives && topology.normalIndices
                   ? CountElements(*topology.normalIndices, set.getNumPrimitives())
                   : set.getNumPrimitives();
    const std::size_t corners = CountCorners(set);
    return topology.normalIndices ? CountElements(*topology.normalIndices, corners) : corners;
}

} // namespace geoset
