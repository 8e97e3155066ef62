/*
 * Checks that unused vertices are dropped and the indices renumbered, and that the lowest Z comes
 * from used vertices alone. Attributes that share an index array must move together, while those
 * with an index array of their own are renumbered separately.
 */
#include "engine/geometry/mesh/LitGeoSetCompaction.h"

#include "engine/geometry/math/LitFrame.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "tests/engine/geometry/GeoSets.h"

#include <gtest/gtest.h>

TEST(LitGeoSetCompaction, AttributesOfOneIndexArrayStayTogether) {
    const auto set = test::MakeStrips({{5, 2, 5, 9}});
    std::vector<sglVec4f> colors(10);
    colors[5] = {1, 0, 0, 1};
    set->setColors(SGL_PER_VERTEX, test::MakeArray(colors));
    CompactGeoSetVertices(set.get());
    // Vertices 2, 5 and 9 are in use and keep their order as 0, 1 and 2, so 5, 2, 5, 9 becomes 1,
    // 0, 1, 2.
    EXPECT_EQ((std::vector<std::vector<std::uint32_t>>{{1, 0, 1, 2}}), test::GetStrips(*set));
    EXPECT_EQ(9, set->getVertices().getPoint<float>(2).x);
    EXPECT_EQ(colors[5], set->getColors().getColor(1));
}

TEST(LitGeoSetCompaction, SeparateIndexArraysAreRenumberedEachByItself) {
    const auto set = sglMake<sglIndexedTriangleSet>();
    set->setNumPrimitives(1);
    set->setVertices(test::MakeArray<sglVec3f>({{0, 0, -99}, {0, 0, 1}, {1, 0, 2}, {0, 1, 3}}));
    set->setVertexIndices(test::MakeArray<std::uint32_t>({3, 1, 2}));
    set->setNormals(SGL_PER_VERTEX, test::MakeArray<sglVec3f>({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}));
    set->setNormalIndices(test::MakeArray<std::uint32_t>({2, 2, 0}));

    CLitFrame placed, upsideDown({0, 0, 0}, {1, 0, 0}, {0, -1, 0});
    placed.SetOrigin({0, 0, 10});
    // Vertex 0 at z = -99 isn't indexed and must not count. The others lie at 11, 12 and 13 once
    // placed, and seen upside down the lowest is -13.
    EXPECT_DOUBLE_EQ(11, GetLowestZInFrame(set.get(), placed, {}));
    EXPECT_DOUBLE_EQ(-13, GetLowestZInFrame(set.get(), placed, upsideDown));

    CompactGeoSetVertices(set.get());
    EXPECT_EQ(2u, set->getVertexIndices()[0]);
    EXPECT_EQ(3, set->getVertices().getPoint<float>(2).z);
    EXPECT_EQ(1u, set->getNormalIndices()[0]);
    EXPECT_EQ(1, set->getNormals().getNormal(1).z);
}
