/*
 * Rewrites the normals and texture coordinates of an indexed set so that both can be read with the
 * vertices' indices. FollowVertices finds one element for each vertex, or gives up on a conflict.
 * CleanGeoSet then writes the elements in the order of the vertices and hands the attribute the
 * vertices' own index array. Normals and coordinates are decided separately, so one may change
 * while the other stays.
 */
#include "engine/geometry/mesh/LitGeoSetCleaning.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglIndexedGeoSet.h"

#include <optional>

namespace {

// For each vertex the element that its corners take; nothing when they take different ones.
template <class IsSame>
std::optional<std::vector<std::uint32_t>>
FollowVertices(const sglIndexPtr& vertices, const sglIndexPtr& elements, std::size_t corners,
               std::size_t vertexCount, IsSame isSame) {
    constexpr std::uint32_t NONE = ~0u;
    // Vertices 0, 1, 2, 2, 1, 3 with elements 5, 6, 7, 7, 6, 8 give the places 5, 6, 7, 8. A
    // vertex that no corner uses gets elements[0], so there must be at least one corner;
    // CleanGeoSet returns early without any.
    std::vector<std::uint32_t> places(vertexCount, NONE);
    for (std::size_t corner = 0; corner < corners; ++corner) {
        std::uint32_t& place = places[vertices[corner]];
        const std::uint32_t element = elements[corner];
        if (place != NONE && place != element && !isSame(place, element)) return std::nullopt;
        if (place == NONE) place = element;
    }
    // Of vertices without corners.
    for (std::uint32_t& place : places)
        if (place == NONE) place = elements[0];
    return places;
}

} // namespace

void CleanGeoSet(sglGeoSet& set) {
    auto* const indexed = dynamic_cast<sglIndexedGeoSet*>(&set);
    const std::size_t corners = indexed ? geoset::CountCorners(set) : 0;
    const sglIndexPtr vertices = indexed ? indexed->getVertexIndices() : sglIndexPtr();
    if (corners == 0 || !vertices.isUsable() || set.getPrimitiveClass() != SGL_POLYGONS) return;
    const std::size_t count = geoset::CountVertices(set);

    const sglIndexPtr& normalIndices = indexed->getNormalIndices();
    if (set.getNormalBinding() == SGL_PER_VERTEX && normalIndices.isUsable()) {
        const sglNormalPtr normals = set.getNormals();
        const auto isSame = [&](std::uint32_t a, std::uint32_t b) {
            // Compares values, so a vertex may have several normal indices as long as they lead to
            // equal normals.
            return normals.getNormal(a) == normals.getNormal(b);
        };
        if (const auto places = FollowVertices(vertices, normalIndices, corners, count, isSame)) {
            const auto normal = [&](std::size_t i) { return normals.getNormal((*places)[i]); };
            set.setNormals(SGL_PER_VERTEX, geoset::Fill<sglVec3f>(count, normal));
            indexed->setNormalIndices(vertices.getHolder(), geoset::GetOffset(vertices),
                                      vertices.getStride());
        }
    }
    const sglIndexPtr& texCoordIndices = indexed->getTexCoordIndices();
    if (!geoset::GetTexCoords(set).empty() && texCoordIndices.isUsable()) {
        // Coordinates must agree by index: two indices at one vertex count as a conflict, even if
        // their values are equal.
        const auto isSame = [](std::uint32_t, std::uint32_t) { return false; };
        if (const auto places = FollowVertices(vertices, texCoordIndices, corners, count, isSame)) {
            geoset::CopyTexCoords(set, set, count, [&](std::size_t i) { return (*places)[i]; });
            indexed->setTexCoordIndices(vertices.getHolder(), geoset::GetOffset(vertices),
                                        vertices.getStride());
        }
    }
}
