/*
 * Drops array elements that no corner refers to, and measures how low a placed set reaches.
 * Renumbering collects the elements that an index array uses and builds the matching new indices.
 * CompactGeoSetVertices picks the way by class: one renumbering for all attributes of a
 * mono-indexed set, a separate one for each index array of an indexed set. The measuring goes over
 * corners too, so unused vertices have no influence on it.
 */
#include "engine/geometry/mesh/LitGeoSetCompaction.h"

#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglIndexedGeoSet.h"
#include "sgl/geosets/sglMonoIndexedGeoSet.h"

#include <limits>
#include <vector>

namespace {

/// The elements that an index array uses, numbered anew from 0 in their order.
class Renumbering {
public:
    // Indices 7, 2, 7, 4 mark the elements 2, 4 and 7. These become 0, 1 and 2, so the new indices
    // are 2, 0, 2, 1.
    Renumbering(const sglIndexPtr& indices, std::size_t count) {
        std::vector<std::uint32_t> numbers(geoset::CountElements(indices, count));
        for (std::size_t i = 0; i < count; ++i)
            numbers[indices[i]] = 1;
        // The exchange stores the new number and returns the former mark, so an element is added
        // just when a corner uses it. Its number is the size of m_used before the addition. Unused
        // elements get a number as well, but no index leads to it.
        for (std::uint32_t element = 0; element < numbers.size(); ++element)
            if (std::exchange(numbers[element], std::uint32_t(m_used.size())))
                m_used.push_back(element);
        m_indices =
            geoset::Fill<std::uint32_t>(count, [&](std::size_t i) { return numbers[indices[i]]; });
    }

    const sglRef<sglDataPtr>& GetIndices() const { return m_indices; }

    void CompactVertices(sglGeoSet& set) const {
        // The new array is filled completely from the set's present vertices before setVertices
        // replaces them.
        set.setVertices(CompactArrayByIndices<sglVec3f>(
            [&](std::size_t i) { return set.getVertices().getPoint<float>(i); }));
    }
    void CompactNormals(sglGeoSet& set) const {
        set.setNormals(set.getNormalBinding(), CompactArrayByIndices<sglVec3f>([&](std::size_t i) {
                           return set.getNormals().getNormal(i);
                       }));
    }
    void CompactColors(sglGeoSet& set) const {
        set.setColors(set.getColorBinding(), CompactArrayByIndices<sglVec4f>([&](std::size_t i) {
                          return set.getColors().getColor(i);
                      }));
    }
    void CompactTexCoords(sglGeoSet& set) const {
        geoset::CopyTexCoords(set, set, m_used.size(), [&](std::size_t i) { return m_used[i]; });
    }

private:
    template <class Element, class Read>
    sglRef<sglDataPtr> CompactArrayByIndices(Read read) const {
        return geoset::Fill<Element>(m_used.size(), [&](std::size_t i) { return read(m_used[i]); });
    }

    std::vector<std::uint32_t> m_used;
    sglRef<sglDataPtr> m_indices;
};

void CompactMonoIndexed(sglMonoIndexedGeoSet& set, std::size_t corners) {
    // Takes the indices before anything changes. As they serve all attributes, the same
    // renumbering has to be applied to each per-vertex array before the new indices are set.
    const Renumbering elements(set.getIndices(), corners);
    if (set.getNormalBinding() == SGL_PER_VERTEX) elements.CompactNormals(set);
    if (set.getColorBinding() == SGL_PER_VERTEX) elements.CompactColors(set);
    elements.CompactTexCoords(set);
    elements.CompactVertices(set);
    set.setIndices(elements.GetIndices());
}

void CompactIndexed(sglIndexedGeoSet& set, std::size_t corners) {
    // Normals with another binding aren't looked up per corner, so they keep their array.
    if (set.getNormalBinding() == SGL_PER_VERTEX && set.getNormalIndices().isUsable()) {
        const Renumbering normals(set.getNormalIndices(), corners);
        normals.CompactNormals(set);
        set.setNormalIndices(normals.GetIndices());
    }
    if (set.getTexCoordIndices().isUsable()) {
        const Renumbering texCoords(set.getTexCoordIndices(), corners);
        texCoords.CompactTexCoords(set);
        set.setTexCoordIndices(texCoords.GetIndices());
    }
    // Numbered independently of normals and coordinates: a vertex may move to another place than
    // the normal at the same corner.
    const Renumbering vertices(set.getVertexIndices(), corners);
    vertices.CompactVertices(set);
    set.setVertexIndices(vertices.GetIndices());
}

} // namespace

void CompactGeoSetVertices(sglGeoSet* set) {
    const sglIndexPtr* const indices = set ? set->getTopology().vertexIndices : nullptr;
    if (!indices || !indices->isUsable() || !set->isValid()) return;
    const std::size_t corners = geoset::CountCorners(*set);
    if (!corners) return;
    if (auto* const mono = dynamic_cast<sglMonoIndexedGeoSet*>(set))
        CompactMonoIndexed(*mono, corners);
    else if (auto* const indexed = dynamic_cast<sglIndexedGeoSet*>(set))
        CompactIndexed(*indexed, corners);
}

double GetLowestZInFrame(const sglGeoSet* set, const CLitFrame& placed, const CLitFrame& measured) {
    double lowest = std::numeric_limits<double>::max();
    const sglIndexPtr* const indices = set ? set->getTopology().vertexIndices : nullptr;
    if (!set || !set->isValid() || (indices && !indices->isUsable())) return lowest;
    const sglMatrixf matrix = measured.GetInverseMatrix() * placed.GetMatrix();
    // The third row of the matrix, which is stored by columns. With element 14 as the shift it
    // gives the z of a transformed vertex without computing x and y: for a pure shift by 5 along
    // z, a vertex at z = -2 yields 3.
    const sglVec3d up{matrix[2], matrix[6], matrix[10]};
    // Without indices, corner i is vertex i. Shared vertices are looked at once per corner, which
    // doesn't change the minimum.
    for (std::size_t i = 0, corners = geoset::CountCorners(*set); i < corners; ++i) {
        const sglVec3d vertex(set->getVertices().getPoint<float>(indices ? (*indices)[i] : i));
        lowest = std::min(lowest, up.dot(vertex) + matrix[14]);
    }
    return lowest;
}
