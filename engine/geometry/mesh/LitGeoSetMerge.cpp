/*
 * Joins sets of one class into a single set by writing their arrays one after the other. Merger
 * first measures each member. Begin then makes the set with its vertices and state, and the Add
 * methods and JoinIndices supply what the class needs besides. They all walk the members through
 * ForEach, so the elements of a member lie in the same order in every array, and indices are
 * shifted by the number of elements before them. Each MergeGeoSets checks IsWorthIt before
 * anything else.
 */
#include "engine/geometry/mesh/LitGeoSetMerge.h"

#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/state/sglMaterial.h"

namespace {

/// An array that is filled member by member.
template <class T>
class Joined {
public:
    // The memory isn't initialised, and Append doesn't check the end. The counts appended must
    // therefore add up to exactly this count, which is why sizes and loops both use the members'
    // extents.
    explicit Joined(std::size_t count) : m_array(std::make_unique_for_overwrite<T[]>(count)) {}

    template <class Function>
    void Append(std::size_t count, Function value) {
        for (std::size_t i = 0; i < count; ++i)
            m_array[m_nNext++] = value(i);
    }
    // Indices into the member's own elements, which begin at `base`.
    void AppendIndices(const sglIndexPtr& indices, std::size_t count, std::size_t base = 0) {
        // With a base of 4, the indices 0, 2, 1 are written as 4, 6, 5.
        Append(count, [&](std::size_t i) { return T(indices[i] + base); });
    }
    // Gives the array away, so it has to be the last call.
    sglRef<sglDataPtr> Take() { return geoset::Hold(std::move(m_array)); }

private:
    std::unique_ptr<T[]> m_array;
    std::size_t m_nNext = 0;
};

/// What the arrays of a member take up.
struct Extent {
    std::size_t m_nPrimitives = 0;
    std::size_t m_nCorners = 0;
    std::size_t m_nVertices = 0;
    std::size_t m_nNormals = 0;
    std::size_t m_nTexCoords = 0;

    // Used for two sums: the total size of the merged arrays, and in ForEach the place where the
    // next member begins.
    void operator+=(const Extent& other) {
        m_nPrimitives += other.m_nPrimitives;
        m_nCorners += other.m_nCorners;
        m_nVertices += other.m_nVertices;
        m_nNormals += other.m_nNormals;
        m_nTexCoords += other.m_nTexCoords;
    }
};

/// Sets of one class on their way into one.
template <class Set>
class Merger {
public:
    // What is skipped here needs no check later: the members kept are not null and have primitives
    // and usable vertices. Just their pointers are stored, so the sets must outlive the merger.
    explicit Merger(const std::vector<const Set*>& members) {
        for (const Set* member : members)
            if (member && member->getNumPrimitives() && member->getVertices().isUsable())
                Add(*member);
    }

    // Must be true before the other methods are called, as several of them read the first member.
    bool IsWorthIt() const { return m_members.size() > 1; }

    // With the vertices and the looks that all kinds have.
    sglRef<Set> Begin() const {
        const auto merged = sglMake<Set>();
        merged->setNumPrimitives(unsigned(m_total.m_nPrimitives));
        Joined<sglVec3f> vertices(m_total.m_nVertices);
        ForEach([&](const Set& member, const Extent& extent, const Extent&) {
            vertices.Append(extent.m_nVertices, [&](std::size_t i) {
                return member.getVertices().template getPoint<float>(i);
            });
        });
        merged->setVertices(vertices.Take());
        Set& first = const_cast<Set&>(*m_members.front().first);
        // The state of the first member stands for the whole; that of the others isn't compared.
        merged->setStatelets(0, first.getStateSet(0)->getStatelets().get());
        return merged;
    }

    void AddNormals(Set& merged) const {
        // One array with one binding has to cover all vertices, so a single member without
        // per-vertex normals leaves the merged set without any.
        if (!m_bNormals) return;
        Joined<sglVec3f> normals(m_total.m_nNormals);
        ForEach([&](const Set& member, const Extent& extent, const Extent&) {
            normals.Append(extent.m_nNormals,
                           [&](std::size_t i) { return member.getNormals().getNormal(i); });
        });
        merged.setNormals(SGL_PER_VERTEX, normals.Take());
    }
    bool HasNormals() const { return m_bNormals; }

    void AddColor(Set& merged) const {
        // Takes the first colour of the first member for the whole set, whatever the binding was
        // there. Colours of the other members aren't looked at.
        const sglColorPtr& colors = m_members.front().first->getColors();
        if (colors.isUsable())
            merged.setColors(SGL_OVERALL, geoset::Fill<sglVec4f>(1, [&](std::size_t i) {
                                 return colors.getColor(i);
                             }));
    }

    void AddStripLengths(Set& merged) const {
        // Lengths are counts and not places, so they are joined without a base: strips of 4, 5 and
        // then 3 stay 4, 5, 3.
        Joined<std::uint32_t> lengths(m_total.m_nPrimitives);
        ForEach([&](const Set& member, const Extent& extent, const Extent&) {
            lengths.AppendIndices(member.getStripLengths(), extent.m_nPrimitives);
        });
        merged.setStripLengths(lengths.Take());
    }

    // `get` gives the indices of a member, `base` where the elements begin that they lead to.
    sglRef<sglDataPtr> JoinIndices(const sglIndexPtr& (Set::*get)() const,
                                   std::size_t Extent::*base) const {
        // If the first member has 4 vertices, index 0 of the second becomes 4. A member without
        // usable indices still gets a zero for each corner, so that the corners of the members
        // after it keep their places.
        Joined<std::uint32_t> indices(m_total.m_nCorners);
        ForEach([&](const Set& member, const Extent& extent, const Extent& start) {
            const sglIndexPtr& own = (member.*get)();
            if (own.isUsable())
                indices.AppendIndices(own, extent.m_nCorners, start.*base);
            else
                indices.Append(extent.m_nCorners, [](std::size_t) { return 0; });
        });
        return indices.Take();
    }

    // True when there are any.
    bool AddTexCoords(Set& merged) const {
        const Set& first = *m_members.front().first;
        // The number of layers is taken from the first member alone, and the others are fitted to
        // it.
        const int units = CountMatchingTextureLayers(&first);
        if (!units || !m_total.m_nTexCoords) return false;
        // Can't be null here, since a layer count above 0 requires a material.
        const sglMaterial& material = *GetGeoSetMaterial(&first);
        sglTexCoordList list;
        for (int unit = 0; unit < units; ++unit) {
            constexpr int generated = 1;
            if (material.textureLayers[unit].mapping == generated) {
                // An empty entry keeps the later units at their positions: with three layers of
                // which the second is generated, the list is array, empty, array.
                list.emplace_back();
                continue;
            }
            Joined<sglVec2f> texCoords(m_total.m_nTexCoords);
            ForEach([&](const Set& member, const Extent& extent, const Extent&) {
                const sglTexCoordList& own = geoset::GetTexCoords(member);
                // Decided for each unit, as a member may have fewer units than the first. It then
                // gets zeros over its whole extent, so that the next member's coordinates begin at
                // the right place.
                const bool given = std::size_t(unit) < own.size() && own[unit].isUsable();
                texCoords.Append(extent.m_nTexCoords, [&](std::size_t i) {
                    if (!given) return sglVec2f{0, 0};
                    const sglVec4f texCoord = own[unit].getTexCoord(i);
                    return sglVec2f{texCoord.x, texCoord.y};
                });
            });
            // Matches sglVec2f above: two floats per coordinate, whatever size the members had.
            list.emplace_back(texCoords.Take(), SGL_FLOAT, 2);
        }
        merged.setTexCoords(std::move(list));
        return true;
    }

private:
    void Add(const Set& member) {
        const sglIndexPtr* const texCoordIndices = member.getTopology().texCoordIndices;
        Extent extent;
        extent.m_nPrimitives = member.getNumPrimitives();
        extent.m_nCorners = geoset::CountCorners(member);
        extent.m_nVertices = geoset::CountVertices(member);
        // Normals with another binding count as none, because they can't be joined into a
        // per-vertex array.
        if (member.getNormals().isUsable() && member.getNormalBinding() == SGL_PER_VERTEX)
            extent.m_nNormals = geoset::CountNormals(member);
        // Once cleared the flag stays so, and it holds for all members, including those added
        // before.
        if (!extent.m_nNormals) m_bNormals = false;
        // Room for coordinates, also where the member has none. Those with the vertices' indices
        // reach as far as the vertices.
        const bool isIndexed = texCoordIndices && texCoordIndices->isUsable();
        if (isIndexed || !member.getTopology().indexesPrimitives)
            extent.m_nTexCoords = isIndexed
                                      ? geoset::CountElements(*texCoordIndices, extent.m_nCorners)
                                      : extent.m_nVertices;
        m_total += extent;
        m_members.emplace_back(&member, extent);
    }

    // Also tells where the elements of a member begin.
    template <class Function>
    void ForEach(Function function) const {
        // Members with 4, 3 and 5 vertices begin at 0, 4 and 7. The sum grows after the call, so
        // the function sees the extents of the earlier members without its own.
        Extent start;
        for (const auto& [member, extent] : m_members) {
            function(*member, extent, start);
            start += extent;
        }
    }

    std::vector<std::pair<const Set*, Extent>> m_members;
    Extent m_total;
    bool m_bNormals = true;
};

} // namespace

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglMonoIndexedTriangleStripSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    merger.AddStripLengths(*merged);
    // The normals and coordinates are read with these same indices, so the vertices' base has to
    // fit them too: a member's elements must begin at the same place in all three arrays.
    merged->setIndices(
        merger.JoinIndices(&sglMonoIndexedTriangleStripSet::getIndices, &Extent::m_nVertices));
    merger.AddNormals(*merged);
    merger.AddTexCoords(*merged);
    return merged;
}

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglIndexedTriangleSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    // Here each attribute has its own indices and so its own base, for a member may have, say, 8
    // vertices but 6 normals.
    merged->setVertexIndices(
        merger.JoinIndices(&sglIndexedTriangleSet::getVertexIndices, &Extent::m_nVertices));
    merger.AddNormals(*merged);
    // Asks for the flag again, because indices without a normal array would lead nowhere.
    if (merger.HasNormals())
        merged->setNormalIndices(
            merger.JoinIndices(&sglIndexedTriangleSet::getNormalIndices, &Extent::m_nNormals));
    // The result tells whether coordinates were set; without them their indices are left out as
    // well.
    if (merger.AddTexCoords(*merged))
        merged->setTexCoordIndices(
            merger.JoinIndices(&sglIndexedTriangleSet::getTexCoordIndices, &Extent::m_nTexCoords));
    return merged;
}

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglIndexedTriangleStripSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    merger.AddStripLengths(*merged);
    merged->setVertexIndices(
        merger.JoinIndices(&sglIndexedTriangleStripSet::getVertexIndices, &Extent::m_nVertices));
    merger.AddNormals(*merged);
    if (merger.HasNormals())
        merged->setNormalIndices(
            merger.JoinIndices(&sglIndexedTriangleStripSet::getNormalIndices, &Extent::m_nNormals));
    if (merger.AddTexCoords(*merged))
        merged->setTexCoordIndices(merger.JoinIndices(
            &sglIndexedTriangleStripSet::getTexCoordIndices, &Extent::m_nTexCoords));
    return merged;
}

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglTriangleSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    // No indices to shift: corners follow the order of the arrays, so joining these end to end is
    // enough.
    merger.AddNormals(*merged);
    merger.AddTexCoords(*merged);
    return merged;
}

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglLineStripSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    // The lengths keep the strips of different members apart, although their vertices now lie in
    // one array.
    merger.AddStripLengths(*merged);
    merger.AddColor(*merged);
    return merged;
}

sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglPointSet*>& members) {
    const Merger merger(members);
    if (!merger.IsWorthIt()) return {};
    const auto merged = merger.Begin();
    merger.AddColor(*merged);
    return merged;
}
