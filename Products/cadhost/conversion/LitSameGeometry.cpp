/*
 * Finds meshes whose geometry is equal, so that a hash can sort out candidates and an exact
 * comparison can decide. IsSameGeometry walks the drawables of both meshes in pairs, compares
 * their looks and leaves the arrays to IsSameGeoSet. HashGeometry reads only the number of
 * primitives and the vertices, so equal hashes don't prove equal meshes.
 */
#include "Products/cadhost/conversion/LitSameGeometry.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "sgl/state/sglMaterial.h"

#include <bit>

namespace {

// Sets of any other kind are never equal by their content; IsSameGeometry then accepts only a
// drawable that both meshes share.
bool HasTrianglesOnly(const sglGeoSet& set) {
    switch (set.getStatisticsKind()) {
    case SGL_KIND_TRIANGLES:
    case SGL_KIND_INDEXED_TRIANGLES:
    case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
    case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS:
        return true;
    default:
        return false;
    }
}

bool HasSameNumbers(const sglIndexPtr* a, const sglIndexPtr* b, std::size_t count) {
    // Two missing arrays are equal, and so are two unusable ones. Elements are read only where
    // both arrays can be used.
    if (!a || !b) return a == b;
    if (!a->isUsable() || !b->isUsable()) return a->isUsable() == b->isUsable();
    // Copies of a geode read the same arrays.
    if (a->getElements() == b->getElements() && a->getStride() == b->getStride()) return true;
    for (std::size_t i = 0; i < count; ++i)
        if ((*a)[i] != (*b)[i]) return false;
    return true;
}

template <class Pointer, class Get>
bool HasSameVectors(const Pointer& a, const Pointer& b, std::size_t count, Get get) {
    // Both arrays must hold `count` elements. IsSameGeoSet compares the counts first and gets here
    // only if they agree.
    if (a.getElements() == b.getElements() && a.getStride() == b.getStride()) return true;
    for (std::size_t i = 0; i < count; ++i)
        if (!(get(a, i) == get(b, i))) return false;
    return true;
}

// Two sets without a material look the same; one with and one without don't. To ignore the colour,
// the local value takes over the other's diffuse colour, so that all its other members still
// decide.
bool HasSameLook(const sglDrawable& a, const sglDrawable& b, bool ignoreColor) {
    const sglMaterial *const first = FindMaterial(a), *const second = FindMaterial(b);
    if (first == second) return true;
    if (!first || !second) return false;
    CLitMaterial own(*first);
    const CLitMaterial other(*second);
    if (ignoreColor) own.m_diffuse = other.m_diffuse;
    return own == other;
}

sglVec3f GetPoint(const sglVertexPtr& vertices, std::size_t i) {
    return vertices.getPoint<float>(i);
}

} // namespace

bool IsSameGeoSet(const sglGeoSet& a, const sglGeoSet& b) {
    // The cheap tests come first, and both sets have to be valid before their arrays are counted
    // and read.
    if (a.getStatisticsKind() != b.getStatisticsKind() || !HasTrianglesOnly(a) ||
        a.getNumPrimitives() != b.getNumPrimitives() || !a.isValid() || !b.isValid() ||
        a.getNormalBinding() != b.getNormalBinding())
        return false;
    // What has texture coordinates stays as it is.
    if (!geoset::GetTexCoords(a).empty() || !geoset::GetTexCoords(b).empty()) return false;

    const sglGeoTopology first = a.getTopology(), second = b.getTopology();
    const std::size_t corners = geoset::CountCorners(a);
    const std::size_t vertices = geoset::CountVertices(a), normals = geoset::CountNormals(a);
    // Sets without corners are never the same. The counts are compared before the arrays, as each
    // array is read up to a count that must hold for both. Normal indices go by corner if normals
    // are bound per vertex, otherwise there is one for each normal.
    return corners > 0 && corners == geoset::CountCorners(b) &&
           vertices == geoset::CountVertices(b) && normals == geoset::CountNormals(b) &&
           HasSameNumbers(first.lengths, second.lengths, a.getNumPrimitives()) &&
           HasSameNumbers(first.vertexIndices, second.vertexIndices, corners) &&
           HasSameNumbers(first.normalIndices, second.normalIndices,
                          a.getNormalBinding() == SGL_PER_VERTEX ? corners : normals) &&
           HasSameVectors(a.getVertices(), b.getVertices(), vertices, &GetPoint) &&
           HasSameVectors(a.getNormals(), b.getNormals(), normals,
                          [](const auto& array, std::size_t i) { return array.getNormal(i); });
}

bool IsSameGeometry(const CLitActorMesh& a, const CLitActorMesh& b) {
    // These two must live until the end of the comparison: while they do, the drawables show the
    // look they came with and not the colours of groups.
    const CLitActor::OwnLook first(a), second(b);
    const LitDrawableList &mine = a.GetDrawables(), &others = b.GetDrawables();
    if (mine.empty() || mine.size() != others.size()) return false;
    // If only one mesh has a single colour, the colours are compared after all.
    const bool haveOneColor = a.HasUniformColour() && b.HasUniformColour();
    // Drawables are compared place by place, so the same sets in another order make a different
    // mesh.
    for (std::size_t i = 0; i < mine.size(); ++i) {
        if (mine[i] == others[i]) continue;
        const auto* const set = dynamic_cast<const sglGeoSet*>(mine[i].get());
        const auto* const other = dynamic_cast<const sglGeoSet*>(others[i].get());
        if (!set || !other || !HasSameLook(*set, *other, haveOneColor) ||
            !IsSameGeoSet(*set, *other))
            return false;
    }
    return true;
}

std::size_t HashGeometry(const CLitActorMesh& mesh) {
    std::uint64_t hash = 0;
    const auto add = [&](std::uint64_t value) {
        // The product carries the bits of a value upwards, and the shift brings the upper half
        // down again. The order of the values matters, as it does in the comparison.
        hash = (hash ^ value) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    };
    for (const auto& drawable : mesh.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        // What is left out here does no harm: meshes that are equal have the same drawable or two
        // valid sets at each place, so both skip the same ones.
        if (!set || !set->isValid()) continue;
        add(set->getNumPrimitives());
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
            // Adding 0 makes one of the two zeros.
            const sglVec3f point = set->getVertices().getPoint<float>(i) + sglVec3f();
            // x fills the upper half and y the lower one: a point that starts with 1 and 2 adds
            // 0x3F80000040000000.
            add(std::uint64_t(std::bit_cast<std::uint32_t>(point.x)) << 32 |
                std::bit_cast<std::uint32_t>(point.y));
            add(std::bit_cast<std::uint32_t>(point.z));
        }
    }
    return hash;
}
