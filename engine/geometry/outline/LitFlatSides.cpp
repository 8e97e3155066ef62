/*
 * Records, for the edges between chosen points, what the normals of the mesh say about the faces
 * beside them. The constructor numbers the points, and AddFaces then walks the triangles of each
 * set with usable normals and collects their sides in one map. Because sides are keyed by point
 * numbers, faces from different sets meet in the same entry. IsFlat and IsBetweenFlatFaces just
 * read these entries.
 */
#include "engine/geometry/outline/LitFlatSides.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>

bool HasNormalsOfSurface(const sglGeoSet& set) {
    const auto* const data = dynamic_cast<const CLitUserDataGeoset*>(set.getUserData());
    // Sets without such user data count as having normals of their own. AddFaces depends on the
    // other conditions: it walks polygons and looks up a normal for each corner.
    return !(data && data->m_bNormalsComputed) && set.getPrimitiveClass() == SGL_POLYGONS &&
           set.isValid() && set.getNormals().isUsable() && set.getNormalBinding() == SGL_PER_VERTEX;
}

std::size_t LitFlatSides::Hash::operator()(const sglVec3f& point) const {
    std::size_t hash = 0;
    // Multiplying between the axes makes their order count, so that (1, 2, 0) and (2, 1, 0)
    // differ.
    for (int axis = 0; axis < 3; ++axis)
        hash = hash * 0x9E3779B97F4A7C15u + std::hash<float>()(point[axis]);
    return hash ^ hash >> 32;
}

LitFlatSides::LitFlatSides(const std::vector<sglRef<sglDrawable>>& mesh,
                           std::span<const sglVec3f> points) {
    // A repeated point keeps its first number and leaves the size as it was, so the numbers have
    // no gaps: A, B, A, C become 0, 1, 0, 2.
    for (const sglVec3f& point : points)
        m_points.emplace(point, std::uint32_t(m_points.size()));
    if (m_points.empty()) return;
    for (const sglRef<sglDrawable>& drawable : mesh)
        if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
            set && HasNormalsOfSurface(*set))
            AddFaces(*set);
}

std::optional<std::uint32_t> LitFlatSides::FindPoint(const sglVec3f& point) const {
    const auto found = m_points.find(point);
    if (found == m_points.end()) return {};
    return found->second;
}

void LitFlatSides::AddFaces(const sglGeoSet& set) {
    constexpr float ALIKE = 0.9994f;  // cosine of 2 degrees: documents round normals, too
    constexpr float CREASE = 0.9848f; // of 10
    const sglGeoTopology topology = set.getTopology();
    const auto getElement = [](const sglIndexPtr* indices, std::size_t corner) {
        return indices ? std::size_t((*indices)[corner]) : corner;
    };
    // Looked up once for each vertex, as several triangles share it.
    std::vector<std::optional<std::uint32_t>> places(geoset::CountVertices(set));
    for (std::size_t i = 0; i < places.size(); ++i)
        places[i] = FindPoint(set.getVertices().getPoint<float>(i));
    const auto addSide = [&](std::size_t from, std::size_t to) {
        const auto a = places[getElement(topology.vertexIndices, from)];
        const auto b = places[getElement(topology.vertexIndices, to)];
        // Sides that don't join two different chosen points are passed over, which keeps the map
        // small.
        if (!a || !b || a == b) return;
        const auto getNormal = [&](std::size_t corner) {
            return set.getNormals()
                .getNormal(getElement(topology.normalIndices, corner))
                .normalized();
        };
        const sglVec3f normal = getNormal(from);
        Edge& edge = m_edges[std::minmax(*a, *b)];
        // Along a flat face both corners have the same normal; along a chord of a round one it
        // turns. One round face clears m_bFlat for good, while m_flatNormal still keeps the normal
        // of a flat neighbour.
        if (normal.dot(getNormal(to)) > ALIKE)
            edge.m_flatNormal = normal;
        else
            edge.m_bFlat = false;
        // Compares with the face before, and the first face has none. A third face would overwrite
        // the result, which is why IsFlat asks for exactly two.
        edge.m_bCrease = edge.m_nFaces++ > 0 && normal.dot(edge.m_normal) < CREASE;
        edge.m_normal = normal;
    };
    sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          addSide(a, b);
                          addSide(b, c);
                          addSide(c, a);
                      });
}

const LitFlatSides::Edge* LitFlatSides::FindEdge(const sglVec3f& from, const sglVec3f& to) const {
    const auto a = FindPoint(from), b = FindPoint(to);
    const auto found = a && b ? m_edges.find(std::minmax(*a, *b)) : m_edges.end();
    return found == m_edges.end() ? nullptr : &found->second;
}

std::optional<bool> LitFlatSides::IsFlat(const sglVec3f& from, const sglVec3f& to) const {
    const Edge* const edge = FindEdge(from, to);
    if (!edge) return {};
    // One round face is enough for a no, even at a border, but a yes takes two flat faces and a
    // crease.
    if (!edge->m_bFlat) return false;
    if (edge->m_nFaces == 2 && edge->m_bCrease) return true;
    return {};
}

bool LitFlatSides::IsBetweenFlatFaces(const sglVec3f& from, const sglVec3f& corner,
                                      const sglVec3f& to) const {
    constexpr float LEAST_BEND = 0.996f, SMOOTH = 0.825f; // cosines of 5 degrees and 0.6 radians
    const Edge *const before = FindEdge(from, corner), *const after = FindEdge(corner, to);
    // An edge that is still flat has no round face beside it.
    if (!before || !after || before->m_bFlat || after->m_bFlat) return false;
    const float cosine = before->m_flatNormal.dot(after->m_flatNormal);
    // Flat faces that turn by 20 degrees have a cosine of 0.94 and pass. A single flat face on
    // both edges gives about 1 and fails.
    return cosine > SMOOTH && cosine < LEAST_BEND;
}
