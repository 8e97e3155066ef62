/*
 * Builds edge tables from triangles, strips, polygons and lines, and checks which edges exist, how
 * many faces meet at them and which way those face. Vertices at the same place are joined under
 * the lowest of their indices, so neighbours find each other without shared indices. Merged tables
 * do the same across several sets, keep the borders of each set, and hold vertices apart where
 * normals differ.
 */
#include "engine/geometry/mesh/LitMeshTopology.h"

#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "tests/engine/geometry/GeoSets.h"

#include <gtest/gtest.h>

#include <map>

namespace {

using namespace test;

// Faces of each edge.
std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t>
CountFaces(const LitEdgeTable& table) {
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t> counts;
    // An edge stores just its far end. The near end is the vertex under which it is listed, which
    // is the lower index in the expected maps.
    for (std::uint32_t vertex = 0; vertex < table.GetVertexCount(); ++vertex)
        for (const LitEdgeTable::Edge& edge : table.GetEdges(vertex))
            counts[{vertex, edge.m_nTo}] = table.CountFaces(edge);
    return counts;
}

using Counts = std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t>;

// D is lifted out of the plane of the other three, so triangles A, B, C and B, D, C have different
// normals.
const sglVec3f A{0, 0, 0}, B{1, 0, 0}, C{0, 1, 0}, D{1, 1, 1};

TEST(LitMeshTopology, NeighbouringTrianglesShareAnEdge) {
    // Corners 1 and 3, and 2 and 5, lie at the same places.
    const auto set = MakeTriangles({A, B, C, B, D, C});
    const LitEdgeTable table = BuildEdgeTable(set.get());
    EXPECT_EQ(CountFaces(table),
              (Counts{{{0, 1}, 1}, {{0, 2}, 1}, {{1, 2}, 2}, {{1, 4}, 1}, {{2, 4}, 1}}));
    // Asking from the higher to the lower index must find the same edge.
    const LitEdgeTable::Edge* const shared = table.FindEdge(2, 1);
    ASSERT_TRUE(shared);
    EXPECT_EQ(table.GetNormal(*shared, 0), (sglVec3f{0, 0, 1}));
    // The second normal points along (-1, -1, 1), on the same side as the first.
    EXPECT_GT(table.GetNormal(*shared, 1).z, 0);
    EXPECT_FALSE(table.FindEdge(0, 4));
}

TEST(LitMeshTopology, SkipsBacksOfDoubleSidedTrianglesAndDegenerateOnes) {
    EXPECT_EQ(CountFaces(BuildEdgeTable(MakeTriangles({A, B, C, A, C, B}).get())),
              (Counts{{{0, 1}, 1}, {{0, 2}, 1}, {{1, 2}, 1}}));
    // Its neighbours needn't have backs.
    const auto mixed = MakeTriangles({A, B, C, A, C, B, B, D, C});
    // Two of the three triangles are front and back of one, so the edges are the three of A, B, C
    // plus B-D and C-D.
    EXPECT_EQ(CountFaces(BuildEdgeTable(mixed.get())).size(), 5u);
    // A triangle with two corners at one place adds no edges at all, not even between its distinct
    // corners.
    EXPECT_TRUE(CountFaces(BuildEdgeTable(MakeTriangles({A, A, B, A, B, B}).get())).empty());
    EXPECT_EQ(BuildEdgeTable(nullptr).GetVertexCount(), 0u);
}

TEST(LitMeshTopology, TrianglesOfAStripFaceTheSameWay) {
    const LitEdgeTable table = BuildEdgeTable(MakeStrips({{0, 1, 2, 3}}).get());
    const LitEdgeTable::Edge* const shared = table.FindEdge(1, 2);
    ASSERT_TRUE(shared);
    ASSERT_EQ(table.CountFaces(*shared), 2u);
    // Every other triangle of a strip winds the opposite way. Without turning those round, the two
    // normals would point in opposite directions.
    EXPECT_EQ(table.GetNormal(*shared, 0), table.GetNormal(*shared, 1));
}

TEST(LitMeshTopology, PlainStripsAndPolygonsHaveEdgesToo) {
    const auto strip = sglMake<sglTriangleStripSet>();
    strip->setStripLengths(MakeArray<std::uint32_t>({4}));
    const auto polygon = sglMake<sglIndexedPolygonSet>();
    polygon->setStripLengths(MakeArray<std::uint32_t>({4}));
    polygon->setVertexIndices(MakeArray<std::uint32_t>({0, 1, 3, 2}));
    // The strip splits into 0, 1, 2 and 1, 2, 3, which share 1-2. The polygon runs 0, 1, 3, 2 and
    // is split from its first corner, so its inner edge is 0-3. The outer four edges are the same
    // for both.
    const std::pair<std::uint32_t, std::uint32_t> diagonals[] = {{1, 2}, {0, 3}};
    for (const bool isPolygon : {false, true}) {
        sglGeoSet& set = isPolygon ? static_cast<sglGeoSet&>(*polygon) : *strip;
        set.setNumPrimitives(1);
        set.setVertices(MakeArray<sglVec3f>({A, B, C, D}));
        Counts edges{{{0, 1}, 1}, {{0, 2}, 1}, {{1, 3}, 1}, {{2, 3}, 1}};
        edges[diagonals[isPolygon]] = 2;
        EXPECT_EQ(CountFaces(BuildEdgeTable(&set)), edges);
    }
}

TEST(LitMeshTopology, LineStripsHaveBordersOnly) {
    const auto lines = sglMake<sglLineStripSet>();
    lines->setNumPrimitives(2);
    lines->setVertices(MakeArray<sglVec3f>({A, B, C, D, A}));
    // The second strip has a single point and so adds no edge.
    lines->setStripLengths(MakeArray<std::uint32_t>({4, 1}));
    const LitEdgeTable table = BuildEdgeTable(lines.get());
    EXPECT_EQ(CountFaces(table), (Counts{{{0, 1}, 1}, {{1, 2}, 1}, {{2, 3}, 1}}));
    // A line has no face to be perpendicular to. The place of the normal holds the direction of
    // the line, here from A to B.
    EXPECT_EQ(table.GetNormal(*table.FindEdge(0, 1), 0), (sglVec3f{1, 0, 0}));
}

TEST(LitMeshTopology, SetsThatTouchAreOneMeshWithBordersOfTheirOwn) {
    const LitMergedEdges merged =
        BuildMergedEdgeTable({MakeTriangles({A, B, C}), MakeTriangles({B, D, C})});
    // Joining doesn't remove vertices: the three of the second set are still there as 3 to 5,
    // though its edges refer to 1 and 2 for B and C.
    EXPECT_EQ(merged.m_vertices.size(), 6u);
    EXPECT_TRUE(merged.m_normals.empty());
    const LitEdgeTable::Edge* const seam = merged.m_table.FindEdge(1, 2);
    ASSERT_TRUE(seam);
    EXPECT_EQ(merged.m_table.CountFaces(*seam), 2u);
    ASSERT_EQ(merged.m_borders.size(), 2u);
    // Borders are counted within a set. The seam 1-2 therefore still belongs to the second set's
    // borders, although two faces meet there in the merged table.
    const LitMergedEdges::Borders second{{1, 2}, {1, 4}, {2, 4}};
    EXPECT_EQ(merged.m_borders[1], second);
}

TEST(LitMeshTopology, VerticesOfACreaseStayApart) {
    const auto flat = MakeStrips({{0, 1, 2}}), steep = MakeStrips({{0, 1, 2}});
    steep->setNormals(SGL_PER_VERTEX, MakeArray(std::vector<sglVec3f>(3, sglVec3f{1, 0, 0})));
    const LitMergedEdges merged = BuildMergedEdgeTable({flat, steep});
    // Both strips lie at the same places, so joining by place alone would leave 3 edges.
    EXPECT_EQ(CountFaces(merged.m_table).size(), 6u);
}

} // namespace
