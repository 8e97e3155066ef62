/*
 * Prepares indexed triangles for drawing as strips. Weld and then Compact clean up the mesh: the
 * first only redirects indices, and the second drops what this leaves without use.
 * MakeTriangleStrips orders the triangles piece by piece, joins them to strips and has
 * SplitDegenerateStrips cut out those without area. MakeStripSet puts the result and the vertices
 * into a geometry set.
 */
#include "Products/cadhost/conversion/LitTriangleStrips.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"

#include <meshoptimizer.h>

#include <algorithm>

void LitTriangles::Weld() {
    // Each vertex gets the number of the one that stands for its group. There must be as many
    // normals as positions, since both are read by the same number.
    std::vector<std::int32_t> representatives(positions.size());
    WeldVertices(positions.data(), positions.size(), representatives.data(), 0,
                 {.normals = normals.data()});
    for (std::uint32_t& index : indices)
        index = std::uint32_t(representatives[index]);
}

void LitTriangles::Compact() {
    constexpr std::uint32_t UNUSED = ~0u;
    std::vector<std::uint32_t> numbers(positions.size(), UNUSED);
    std::vector<sglVec3f> usedPositions, usedNormals;
    std::size_t kept = 0;
    // The indices are rewritten in place. This works because `kept` never passes `i` and the three
    // corners are read before anything is written. From 5 7 5, 7 9 8 the first triangle goes and
    // the second becomes 0 1 2, with three vertices left.
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const std::uint32_t corners[] = {indices[i], indices[i + 1], indices[i + 2]};
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
            continue;
        for (const std::uint32_t corner : corners) {
            if (numbers[corner] == UNUSED) {
                numbers[corner] = std::uint32_t(usedPositions.size());
                usedPositions.push_back(positions[corner]);
                usedNormals.push_back(normals[corner]);
            }
            indices[kept++] = numbers[corner];
        }
    }
    indices.resize(kept);
    positions = std::move(usedPositions);
    normals = std::move(usedNormals);
}

LitTriangleStrips SplitDegenerateStrips(const LitTriangleStrips& strips) {
    LitTriangleStrips pieces;
    const auto append = [&](const std::uint32_t* begin, const std::uint32_t* end) {
        pieces.lengths.push_back(std::uint32_t(end - begin));
        pieces.indices.insert(pieces.indices.end(), begin, end);
    };
    const std::uint32_t* strip = strips.indices.data();
    for (const std::uint32_t length : strips.lengths) {
        // Triangle `i` of a strip has the corners `i` to `i + 2`, so a strip of `length` indices
        // has `length - 2` triangles. The strip 0 1 2 2 3 4 is cut into 0 1 2 and 3 2 4: its two
        // middle triangles have vertex 2 twice, and the last one, at the odd place 3, is turned.
        const auto isDegenerate = [&](std::uint32_t i) {
            return strip[i] == strip[i + 1] || strip[i + 1] == strip[i + 2] ||
                   strip[i + 2] == strip[i];
        };
        for (std::uint32_t first = 0; first + 2 < length; ++first) {
            if (isDegenerate(first)) continue;
            // Every other triangle of a strip is turned round; one that comes first isn't.
            if (first % 2 == 1) {
                // Such a triangle goes alone. If the next one is good, it has an even place and
                // can begin a longer strip without being turned.
                const std::uint32_t turned[] = {strip[first + 1], strip[first], strip[first + 2]};
                append(std::begin(turned), std::end(turned));
                continue;
            }
            std::uint32_t end = first + 1;
            while (end + 2 < length && !isDegenerate(end))
                ++end;
            // The triangles from `first` up to, but not including, `end` need two more indices
            // than their number.
            append(strip + first, strip + end + 2);
            // `end` is degenerate or behind the last triangle, so the loop may step over it.
            first = end;
        }
        strip += length;
    }
    return pieces;
}

LitTriangleStrips MakeTriangleStrips(const std::vector<std::uint32_t>& indices,
                                     std::size_t vertexCount) {
    // A multiple of three, so that no triangle is cut: 25000 triangles make pieces of 10000, 10000
    // and 5000.
    constexpr std::size_t PIECE = 3 * 10000;
    constexpr std::uint32_t RESTART = ~0u;
    LitTriangleStrips strips;
    std::vector<std::uint32_t> ordered, joined;
    for (std::size_t first = 0; first < indices.size(); first += PIECE) {
        const std::size_t count = std::min(PIECE, indices.size() - first);
        ordered.resize(count);
        meshopt_optimizeVertexCacheStrip(ordered.data(), &indices[first], count, vertexCount);
        // The array first gets room for the worst case, then the length that was really written.
        joined.resize(meshopt_stripifyBound(count));
        joined.resize(meshopt_stripify(joined.data(), ordered.data(), count, vertexCount, RESTART));
        // The restart index parts the strips and isn't taken over: 0 1 2 3, restart, 4 5 6 gives
        // the lengths 4 and 3.
        for (auto begin = joined.begin(); begin != joined.end();) {
            const auto end = std::find(begin, joined.end(), RESTART);
            strips.lengths.push_back(std::uint32_t(end - begin));
            strips.indices.insert(strips.indices.end(), begin, end);
            begin = end == joined.end() ? end : end + 1;
        }
    }
    return SplitDegenerateStrips(strips);
}

// One list of indices serves positions and normals, so both need the same length and order.
sglRef<sglMonoIndexedTriangleStripSet> MakeStripSet(const std::vector<sglVec3f>& positions,
                                                    const std::vector<sglVec3f>& normals,
                                                    const LitTriangleStrips& strips) {
    auto set = sglMake<sglMonoIndexedTriangleStripSet>();
    set->setNumPrimitives(unsigned(strips.lengths.size()));
    set->setVertices(geoset::Copy(positions));
    set->setNormals(SGL_PER_VERTEX, geoset::Copy(normals));
    set->setIndices(geoset::Copy(strips.indices));
    set->setStripLengths(geoset::Copy(strips.lengths));
    return set;
}
