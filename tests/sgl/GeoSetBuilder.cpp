/*
 * Turns squares into the primitives and arrays that each class of geometry set takes, so that one
 * description can be drawn through all of them. Squares are split by kind as they are added, and
 * their corners, lengths and values pile up in flat lists. Only build puts normals, colours and
 * texture coordinates in order, so these may be set before or after the squares. For kinds with
 * indices it reverses the arrays and passes reversed indices, and the two cancel out only if the
 * set really follows its indices.
 */
#include "tests/sgl/GeoSetBuilder.h"

#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"

// The value is kept once per corner for arrays per vertex and once per primitive for arrays per
// primitive. The length matters to the classes with strips; for the others only the number of
// lengths is used, as the number of primitives.
void GeoSetBuilder::addPrimitive(const std::vector<sglVec3f>& corners, int value) {
    for (const sglVec3f& corner : corners)
        m_corners.push_back({corner, value});
    m_lengths.push_back(std::uint32_t(corners.size()));
    m_primitiveValues.push_back(value);
}

void GeoSetBuilder::addSquare(const sglVec3f& corner, float size, int value) {
    // For corner (0, 0) and size 1 these are (0, 0), (1, 0), (1, 1) and (0, 1), counterclockwise
    // seen from +z. A point then lies at (0.5, 0.5).
    const sglVec3f a = corner, b = a + sglVec3f{size, 0, 0}, c = a + sglVec3f{size, size, 0},
                   d = a + sglVec3f{0, size, 0};
    switch (m_kind) {
    case POINT_SET:
        addPrimitive({(a + c) / 2}, value);
        break;
    case LINE_SET:
        for (const auto& side : {std::pair(a, b), {b, c}, {c, d}, {d, a}})
            addPrimitive({side.first, side.second}, value);
        break;
    case LINE_STRIPS:
        addPrimitive({a, b, c, d, a}, value);
        break;
    case TRIANGLE_SET:
    case INDEXED_TRIANGLES:
        addPrimitive({a, b, d}, value);
        addPrimitive({d, b, c}, value);
        break;
    case INDEXED_POLYGONS:
        addPrimitive({a, b, c, d}, value);
        break;
    default:
        // A strip turns its second triangle round, so a, b, d, c yields a b d and d b c: the same
        // triangles, facing the same way, as in the case of separate ones.
        addPrimitive({a, b, d, c}, value);
    }
}

namespace {

/// Indices 0, 1, 2 ... of elements that lie in reverse order.
sglRef<sglDataPtr> makeReverseIndices(std::size_t count) {
    std::vector<std::uint32_t> indices;
    // Counts down before storing: 3 gives 2, 1, 0, and 0 gives an empty array.
    while (count)
        indices.push_back(std::uint32_t(--count));
    return makeData(indices);
}

template <typename Set>
sglRef<sglGeoSet> makeStrips(const std::vector<std::uint32_t>& lengths) {
    auto set = sglMake<Set>();
    set->setStripLengths(makeData(lengths));
    return set;
}

} // namespace

template <typename T>
std::vector<T> GeoSetBuilder::arrange(sglBinding binding, const std::vector<T>& values) const {
    // Takes the first value whatever the squares ask for, so the values must not be empty.
    if (binding == SGL_OVERALL) return {values.front()};
    std::vector<T> result;
    if (binding == SGL_PER_PRIMITIVE)
        for (const int value : m_primitiveValues)
            result.push_back(values[value]);
    else
        for (const Corner& corner : m_corners)
            result.push_back(values[corner.value]);
    // The mono-indexed kind has one index array, which counts corners, so its values per primitive
    // stay in order. For primitives with values 0 and 1 the other indexed kinds get values[1],
    // values[0], and the indices 1, 0 put them right.
    const bool reversed = binding == SGL_PER_PRIMITIVE
                              ? isIndexed() && m_kind != MONO_INDEXED_TRIANGLE_STRIPS
                              : isIndexed();
    if (reversed) std::reverse(result.begin(), result.end());
    return result;
}

sglRef<sglGeoSet> GeoSetBuilder::build() const {
    sglRef<sglGeoSet> set;
    switch (m_kind) {
    case POINT_SET:
        set = sglMake<sglPointSet>();
        break;
    case LINE_SET:
        set = sglMake<sglLineSet>();
        break;
    case LINE_STRIPS:
        set = makeStrips<sglLineStripSet>(m_lengths);
        break;
    case TRIANGLE_SET:
        set = sglMake<sglTriangleSet>();
        break;
    case TRIANGLE_STRIPS:
        set = makeStrips<sglTriangleStripSet>(m_lengths);
        break;
    case INDEXED_TRIANGLES:
        set = sglMake<sglIndexedTriangleSet>();
        break;
    case INDEXED_TRIANGLE_STRIPS:
        set = makeStrips<sglIndexedTriangleStripSet>(m_lengths);
        break;
    case INDEXED_POLYGONS:
        set = makeStrips<sglIndexedPolygonSet>(m_lengths);
        break;
    case MONO_INDEXED_TRIANGLE_STRIPS:
        set = makeStrips<sglMonoIndexedTriangleStripSet>(m_lengths);
        break;
    }

    std::vector<sglVec3f> positions;
    for (const Corner& corner : m_corners)
        positions.push_back(corner.position);
    // Corner i moves to place n - 1 - i, where the reversed index finds it. The strip lengths are
    // not reversed, because they count along the indices and not along the array.
    if (isIndexed()) std::reverse(positions.begin(), positions.end());

    set->setNumPrimitives(unsigned(m_lengths.size()));
    set->setVertices(makeData(positions));
    if (m_normalBinding)
        set->setNormals(m_normalBinding, makeData(arrange(m_normalBinding, m_normals)));
    if (m_colorBinding) set->setColors(m_colorBinding, makeData(arrange(m_colorBinding, m_colors)));
    if (!m_texCoords.empty())
        set->setTexCoords(
            {sglTexCoordPtr(makeData(arrange(SGL_PER_VERTEX, m_texCoords)), SGL_FLOAT, 2)});

    const auto reverse = makeReverseIndices(m_corners.size());
    if (auto* const monoIndexed = dynamic_cast<sglMonoIndexedGeoSet*>(set.get()))
        monoIndexed->setIndices(reverse);
    if (auto* const indexed = dynamic_cast<sglIndexedGeoSet*>(set.get())) {
        const auto reversePrimitives = makeReverseIndices(m_lengths.size());
        indexed->setVertexIndices(reverse);
        indexed->setTexCoordIndices(reverse);
        // Arrays per primitive are shorter than the corners and need indices of their own. With a
        // single strip of 4 corners, the corner index 3 would reach past the only normal.
        indexed->setNormalIndices(m_normalBinding == SGL_PER_PRIMITIVE ? reversePrimitives
                                                                       : reverse);
        indexed->setColorIndices(m_colorBinding == SGL_PER_PRIMITIVE ? reversePrimitives : reverse);
    }
    return set;
}
