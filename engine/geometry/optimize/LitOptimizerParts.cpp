/*
 * Cuts a strip set into parts that share no vertices. A walk over the indices joins strips that
 * use the same vertex, then strips and vertices are handed out to their parts, and finally each
 * part is written as a set whose indices count from 0. The steps must keep this order: which part
 * a strip belongs to is settled only when all strips have been walked.
 */
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <numeric>

namespace {

constexpr std::uint32_t NONE = UINT32_MAX;

/// Which strips hang together. A part is known by its first strip.
class StripParts {
public:
    explicit StripParts(std::size_t strips) : m_parents(strips) {
        std::iota(m_parents.begin(), m_parents.end(), 0);
    }

    std::uint32_t Find(std::uint32_t strip) {
        // Each step also hangs the strip on its grandparent, which shortens later searches.
        while (m_parents[strip] != strip)
            strip = m_parents[strip] = m_parents[m_parents[strip]];
        return strip;
    }
    // The lower root wins, so a root is always the first strip of its part, and
    // SplitConnectedStrips relies on this. After Join(1, 2) and Join(0, 2) all three strips have
    // the root 0. Joining strips of the same part changes nothing.
    void Join(std::uint32_t a, std::uint32_t b) {
        a = Find(a);
        b = Find(b);
        m_parents[std::max(a, b)] = std::min(a, b);
    }

private:
    std::vector<std::uint32_t> m_parents;
};

/// The strips of one part, and the vertices that they use, both in the order of the source.
struct Part {
    std::vector<std::uint32_t> m_strips;
    std::vector<std::uint32_t> m_vertices;
    std::size_t m_nCorners = 0;
};

} // namespace

void CLitOptimizer::SplitConnectedStrips(const sglMonoIndexedTriangleStripSet* set,
                                         std::vector<sglRef<sglGeoSet>>& parts) {
    if (!set || !set->isValid() || !set->getIndices().isUsable() ||
        !set->getStripLengths().isUsable())
        return;
    const sglIndexPtr& indices = set->getIndices();
    const sglIndexPtr& lengths = set->getStripLengths();
    const std::uint32_t strips = set->getNumPrimitives();

    // A strip joins the one that used the vertex before.
    StripParts joined(strips);
    // The last user of each vertex is enough, since the earlier ones are joined with it already.
    // Vertices count by number: two at the same place do not connect their strips.
    std::vector<std::uint32_t> users(geoset::CountVertices(*set), NONE);
    std::vector<std::size_t> firstCorners(strips);
    std::size_t corner = 0;
    for (std::uint32_t strip = 0; strip < strips; ++strip) {
        firstCorners[strip] = corner;
        for (const std::size_t end = corner + lengths[strip]; corner < end; ++corner) {
            std::uint32_t& user = users[indices[corner]];
            if (user != NONE) joined.Join(user, strip);
            user = strip;
        }
    }

    std::vector<Part> found;
    std::vector<std::uint32_t> places(strips); // of each strip's part
    // A root comes before the other strips of its part, so its place is known when they ask for
    // it. If strips 0 and 2 hang together and 1 is alone, the places become 0, 1, 0.
    for (std::uint32_t strip = 0; strip < strips; ++strip) {
        const std::uint32_t first = joined.Find(strip);
        if (first == strip) {
            places[strip] = std::uint32_t(found.size());
            found.emplace_back();
        }
        places[strip] = places[first];
        found[places[strip]].m_strips.push_back(strip);
        found[places[strip]].m_nCorners += lengths[strip];
    }
    // One table serves all parts, because the users of a vertex are all in the same one. If a part
    // uses vertices 4, 7 and 9, they become its 0, 1 and 2; unused vertices drop out.
    std::vector<std::uint32_t> numbers(users.size()); // of the vertices in their parts
    for (std::uint32_t vertex = 0; vertex < users.size(); ++vertex) {
        if (users[vertex] == NONE) continue;
        std::vector<std::uint32_t>& vertices = found[places[users[vertex]]].m_vertices;
        numbers[vertex] = std::uint32_t(vertices.size());
        vertices.push_back(vertex);
    }

    sglStateSet& state = *const_cast<sglMonoIndexedTriangleStripSet*>(set)->getStateSet(0);
    for (const Part& part : found) {
        const std::vector<std::uint32_t>& vertices = part.m_vertices;
        const auto copy = sglMake<sglMonoIndexedTriangleStripSet>();
        copy->setNumPrimitives(unsigned(part.m_strips.size()));
        copy->setStripLengths(geoset::Fill<std::uint32_t>(
            part.m_strips.size(), [&](std::size_t i) { return lengths[part.m_strips[i]]; }));
        // Needs no initial values: the strips of the part fill exactly m_nCorners entries.
        auto corners = std::make_unique_for_overwrite<std::uint32_t[]>(part.m_nCorners);
        std::uint32_t* next = corners.get();
        for (const std::uint32_t strip : part.m_strips)
            for (std::uint32_t i = 0; i < lengths[strip]; ++i)
                *next++ = numbers[indices[firstCorners[strip] + i]];
        copy->setIndices(geoset::Hold(std::move(corners)));
        copy->setVertices(geoset::Fill<sglVec3f>(vertices.size(), [&](std::size_t i) {
            return set->getVertices().getPoint<float>(vertices[i]);
        }));
        // Only normals that belong to vertices can follow them to their new numbers; those of
        // other bindings are not taken along.
        if (set->getNormals().isUsable() && set->getNormalBinding() == SGL_PER_VERTEX)
            copy->setNormals(SGL_PER_VERTEX,
                             geoset::Fill<sglVec3f>(vertices.size(), [&](std::size_t i) {
                                 return set->getNormals().getNormal(vertices[i]);
                             }));
        geoset::CopyTexCoords(*set, *copy, vertices.size(),
                              [&](std::size_t i) { return vertices[i]; });
        copy->setStatelets(0, state.getStatelets().get());
        parts.push_back(copy);
    }
}
