/*
 * Builds triangle sets from plain vectors and reads strips back as nested vectors, so that a test
 * can write its input and expected result as lists. MakeTriangles and MakeStrips hand copies made
 * by MakeArray to the set and give it a material as a statelet. GetStrips undoes the flattening
 * into indices and lengths that MakeStrips does.
 */
#pragma once

#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <vector>

/// Small geometry sets for tests of what works on them.
namespace test {

template <class T>
sglRef<sglDataPtr> MakeArray(const std::vector<T>& values) {
    // The values go into a heap array that the data pointer takes over, so the vector may be a
    // temporary.
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

inline sglRef<sglMaterial> MakeMaterial(float red) {
    const auto material = sglMake<sglMaterial>();
    material->setDiffuse(red, 0, 0, GL_FRONT_AND_BACK);
    material->setSpecular(1, 1, 1, GL_FRONT_AND_BACK);
    return material;
}

/// Separate triangles, three corners each.
inline sglRef<sglTriangleSet> MakeTriangles(const std::vector<sglVec3f>& corners, float red = 1) {
    const auto set = sglMake<sglTriangleSet>();
    // Whole division drops leftover corners: 7 corners give 2 triangles.
    set->setNumPrimitives(unsigned(corners.size() / 3));
    set->setVertices(MakeArray(corners));
    set->setStatelets(0, {MakeMaterial(red)});
    return set;
}

/// Vertex i lies at (i, i % 2, 0), so that neighbours make triangles.
inline sglRef<sglMonoIndexedTriangleStripSet>
MakeStrips(const std::vector<std::vector<std::uint32_t>>& strips, float red = 1) {
    std::vector<std::uint32_t> indices, lengths;
    for (const auto& strip : strips) {
        indices.insert(indices.end(), strip.begin(), strip.end());
        lengths.push_back(std::uint32_t(strip.size()));
    }
    // One vertex for each index from 0 to the largest, used or not: strips {0, 1, 2} and {5, 6, 7}
    // give 8 vertices. At least one strip must hold an index, since there is no largest one
    // otherwise.
    std::vector<sglVec3f> vertices(*std::max_element(indices.begin(), indices.end()) + 1);
    for (std::size_t i = 0; i < vertices.size(); ++i)
        vertices[i] = {float(i), float(i % 2), 0};
    const auto set = sglMake<sglMonoIndexedTriangleStripSet>();
    set->setNumPrimitives(unsigned(strips.size()));
    set->setVertices(MakeArray(vertices));
    set->setNormals(SGL_PER_VERTEX,
                    MakeArray(std::vector<sglVec3f>(vertices.size(), sglVec3f{0, 0, 1})));
    set->setIndices(MakeArray(indices));
    set->setStripLengths(MakeArray(lengths));
    set->setStatelets(0, {MakeMaterial(red)});
    return set;
}

/// The strips' indices.
inline std::vector<std::vector<std::uint32_t>>
GetStrips(const sglMonoIndexedTriangleStripSet& set) {
    std::vector<std::vector<std::uint32_t>> strips;
    // Runs on across the strips, whose indices lie one after another: with lengths 4 and 3 the
    // second strip reads indices 4 to 6.
    std::size_t corner = 0;
    for (unsigned strip = 0; strip < set.getNumPrimitives(); ++strip)
        for (std::uint32_t i = 0; i < set.getStripLengths()[strip]; ++i) {
            // A strip of length zero adds no entry to the result.
            if (i == 0) strips.emplace_back();
            strips.back().push_back(set.getIndices()[corner++]);
        }
    return strips;
}

} // namespace test
