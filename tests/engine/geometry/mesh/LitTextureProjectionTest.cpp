/*
 * Checks how points are mapped to texture coordinates, first one by one and then for whole
 * geometry sets below a node. A projection scales local positions by a bounding box, or takes
 * angles round the Z axis. For a node, one box spans the geometry of the geode, so the texture
 * runs on across neighbouring sets. Vertices that no index uses must not widen that box.
 */
#include "engine/geometry/mesh/LitTextureProjection.h"

#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr float PI = std::numbers::pi_v<float>;

bool isNear(const sglVec2f& a, const sglVec2f& b) {
    return std::abs(a.x - b.x) < 1e-5f && std::abs(a.y - b.y) < 1e-5f;
}

} // namespace

TEST(LitTextureProjection, measures_angles_round_the_axis) {
    // On the axis the angle is undefined, and 0 is the agreed answer.
    EXPECT_EQ(ToCylindrical({0, 0, 5}).theta, 0);
    EXPECT_EQ(ToCylindrical({0, 0, 5}).z, 5);
    // Angles run from 0 up to a full turn, so this is 270 degrees and not -90.
    EXPECT_NEAR(ToCylindrical({0, -1, 0}).theta, 1.5f * PI, 1e-6);
    EXPECT_NEAR(ToCylindrical({3, 4, 0}).r, 5, 1e-6);
}

TEST(LitTextureProjection, lays_the_texture_over_the_box_or_round_it) {
    struct Case {
        std::int32_t mode;
        sglVec3f point;
        sglVec2f texture;
    };
    // Planar mode ignores Z and maps -1 to 0 and 1 to 1, so (1, 0, 9) gives (1, 0.5). Round the
    // axis, the first coordinate rises from 0 to 1 over half a turn and falls back over the other
    // half, which is why y = 1 and y = -1 both give 0.5 and no seam appears. In spherical mode the
    // second coordinate runs from 0 at the bottom pole to 1 at the top.
    const Case cases[] = {{LIT_PROJECTION_PLANAR, {-1, -1, 0}, {0, 0}},
                          {LIT_PROJECTION_PLANAR, {1, 0, 9}, {1, 0.5f}},
                          {LIT_PROJECTION_CYLINDRICAL, {1, 0, -1}, {0, 0}},
                          {LIT_PROJECTION_CYLINDRICAL, {-1, 0, 1}, {1, 1}},
                          {LIT_PROJECTION_CYLINDRICAL, {0, 1, 0}, {0.5f, 0.5f}},
                          {LIT_PROJECTION_CYLINDRICAL, {0, -1, 0}, {0.5f, 0.5f}},
                          {LIT_PROJECTION_SPHERICAL, {0, 0, 1}, {0, 1}},
                          {LIT_PROJECTION_SPHERICAL, {0, 1, 0}, {0.5f, 0.5f}},
                          {LIT_PROJECTION_SPHERICAL, {0, 0, -1}, {0, 0}}};
    const CLitBBox box({-1, -1, -1}, {1, 1, 1});
    for (const Case& c : cases)
        EXPECT_TRUE(
            isNear(ProjectTextureCoordinate(c.point, {CLitFrame(), c.mode}, box), c.texture))
            << c.mode << ' ' << c.point.x << ' ' << c.point.y << ' ' << c.point.z;
    // Without an extent there is nothing to measure by.
    const CLitBBox line({0, -1, 0}, {0, 1, 0});
    // The box has no width along X, so scaling by it would divide 0 by 0.
    EXPECT_EQ(ProjectTextureCoordinate({0, 1, 0}, {CLitFrame(), LIT_PROJECTION_PLANAR}, line).x, 0);
}

TEST(LitTextureProjection, gives_the_first_geode_coordinates) {
    const auto square = sglMake<sglIndexedTriangleSet>();
    // Vertex 0 is used by no triangle. If it counted, the box would reach to 9 and vertex 3 would
    // get 2/9 in place of 1.
    square->setVertices(sglMake<sglDeleteableDataPtr<sglVec3f>>(
        new sglVec3f[5]{{9, 9, 9}, {0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}));
    square->setVertexIndices(
        sglMake<sglDeleteableDataPtr<std::uint32_t>>(new std::uint32_t[6]{1, 2, 3, 1, 3, 4}));
    square->setNumPrimitives(2);
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(square.get());
    const auto group = sglMake<sglGroup>();
    group->addChild(geode.get());

    // Imported coordinates are left as they are, and this set has none, so none may appear.
    GenerateTextureCoordinates(group.get(), {CLitFrame(), LIT_PROJECTION_IMPORTED});
    EXPECT_TRUE(square->getStateSet(0)->getTexCoords().empty());
    GenerateTextureCoordinates(group.get(), {CLitFrame(), LIT_PROJECTION_PLANAR});
    ASSERT_EQ(square->getStateSet(0)->getTexCoords().size(), 1u);
    const sglTexCoordPtr& coords = square->getStateSet(0)->getTexCoords()[0];
    // Texture indices follow the vertex indices, so a coordinate can be looked up by its vertex
    // number.
    EXPECT_EQ(square->getTexCoordIndices()[2], 3u);
    EXPECT_EQ(coords.getTexCoord(3).x, 1);
    EXPECT_EQ(coords.getTexCoord(4).x, 0);
    EXPECT_EQ(coords.getTexCoord(4).y, 1);

    // The texture goes on over faces of another colour.
    const auto beside = sglMake<sglTriangleSet>();
    beside->setVertices(
        sglMake<sglDeleteableDataPtr<sglVec3f>>(new sglVec3f[3]{{2, 0, 0}, {4, 0, 0}, {2, 2, 0}}));
    beside->setNumPrimitives(1);
    geode->addGeometry(beside.get());
    const auto strip = sglMake<sglTriangleStripSet>();
    strip->setVertices(
        sglMake<sglDeleteableDataPtr<sglVec3f>>(new sglVec3f[3]{{0, 0, 0}, {1, 0, 0}, {0, 2, 0}}));
    strip->setStripLengths(sglMake<sglDeleteableDataPtr<std::uint32_t>>(new std::uint32_t[1]{3}));
    strip->setNumPrimitives(1);
    geode->addGeometry(strip.get());
    GenerateTextureCoordinates(group.get(), {CLitFrame(), LIT_PROJECTION_PLANAR});
    // Fetches the coordinates afresh, since they have been generated again since the reference
    // above was taken.
    const auto getTexCoord = [](sglGeoSet& set, std::uint32_t vertex) {
        return set.getStateSet(0)->getTexCoords()[0].getTexCoord(vertex).x;
    };
    // The common box now runs from 0 to 4 along X. The square's edge at x = 2 therefore drops from
    // 1 to 0.5 and agrees with its neighbour's there, while the strip's vertex at x = 1 gets 0.25.
    EXPECT_EQ(getTexCoord(*square, 2), 0.5f);
    EXPECT_EQ(getTexCoord(*beside, 0), 0.5f);
    EXPECT_EQ(getTexCoord(*beside, 1), 1);
    EXPECT_EQ(getTexCoord(*strip, 1), 0.25f);
}
