/*
 * Checks vertex welding, crease normals, the snapping of strip sets and the weld grid on small
 * meshes whose results can be worked out by hand. Hinge gives two triangles at a known angle, and
 * Triangle wraps three points as a strip set that a geode can hold. The crease test sends one
 * hinge through the indexed, the plain and both strip functions and expects them to agree. Further
 * tests crowd very many points or triangles into one place, where comparing all pairs would take
 * far too long.
 */
#include "engine/geometry/mesh/LitCreaseNormals.h"
#include "engine/geometry/mesh/LitVertexWeldGrid.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

namespace {

using Points = std::vector<sglVec3f>;
using Indices = std::vector<std::uint32_t>;

/// Two triangles that share the edge from 0 to 1, bent by the angle.
Points Hinge(double degrees) {
    // The first triangle, 0 1 2, has the normal z. The second, 0 3 1, has (sin, 0, cos) of the
    // angle, so the angle between the two normals is exactly the one asked for, and at 0 degrees
    // both lie in one plane.
    const float angle = float(degrees * std::numbers::pi / 180);
    return {{0, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {std::cos(angle), 0, -std::sin(angle)}};
}

template <class T>
sglRef<sglDataPtr> Holder(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

/// A strip of one triangle.
sglRef<sglMonoIndexedTriangleStripSet> Triangle(const Points& points) {
    auto set = sglMake<sglMonoIndexedTriangleStripSet>();
    set->setNumPrimitives(1);
    set->setVertices(Holder(points));
    set->setIndices(Holder(Indices{0, 1, 2}));
    set->setStripLengths(Holder(Indices{3}));
    return set;
}

} // namespace

TEST(LitWeldVerticesTest, joins_what_is_alike) {
    // Points 0 and 1 are 0.0009 apart, just within the tolerance of 0.001. The last one isn't a
    // number and so equals nothing, not even itself; it has to keep its own index, 4.
    const Points points{{0, 0, 0}, {0.0009f, 0, 0}, {1, 0, 0}, {1, 0, 0}, {NAN, 0, 0}};
    std::vector<std::int32_t> result(points.size());
    WeldVertices(points.data(), points.size(), result.data(), 0.001);
    EXPECT_EQ(result[0], result[1]);
    EXPECT_EQ(result[2], result[3]);
    EXPECT_NE(result[0], result[2]);
    EXPECT_EQ(result[4], 4);

    WeldVertices(points.data(), points.size(), result.data(), 0);
    EXPECT_NE(result[0], result[1]);
    EXPECT_EQ(result[2], result[3]);

    // Points 2 and 3 share a place but have the normals x and y, so they must now stay apart.
    const Points normals{{1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 0, 0}};
    WeldVertices(points.data(), points.size(), result.data(), 0.001, {.normals = normals.data()});
    EXPECT_EQ(result[0], result[1]);
    EXPECT_NE(result[2], result[3]);
}

// A million points in one place, or on a fine grid, mustn't be compared each with each.
TEST(LitWeldVerticesTest, takes_any_crowd) {
    Points points(1'000'000);
    std::vector<std::int32_t> result(points.size());
    WeldVertices(points.data(), points.size(), result.data(), 0.001);
    EXPECT_EQ(std::count(result.begin(), result.end(), result[0]), 1'000'000);

    // With default-made normals point 7 is expected to keep its own index, though all the others
    // lie in the same place.
    const Points normals(points.size());
    WeldVertices(points.data(), points.size(), result.data(), 0.001, {.normals = normals.data()});
    EXPECT_EQ(result[7], 7);

    // Neighbours are 0.01 apart, ten times the tolerance, so nothing may be joined. Point 12345,
    // for example, lies at (0.45, 0.23, 0.01).
    for (int i = 0; i < 1'000'000; ++i)
        points[i] = sglVec3f{float(i % 100), float(i / 100 % 100), float(i / 10000)} * 0.01f;
    WeldVertices(points.data(), points.size(), result.data(), 0.001);
    for (int i = 0; i < 1'000'000; i += 1000)
        EXPECT_EQ(result[i], i);
}

TEST(LitCreaseNormalsTest, smooths_below_37_degrees) {
    for (const double angle : {30.0, 40.0}) {
        const Points points = Hinge(angle);
        const Indices indices{0, 1, 2, 0, 3, 1};
        Points normals(6);
        CreaseNormalsIndexedTriangles(points.data(), indices.data(), 2, normals.data());
        // Corners 0 and 3 are both point 0, once in each triangle, so their normals agree only if
        // the edge was smoothed.
        const bool isSmooth = normals[0].equals(normals[3], 1e-5);
        EXPECT_EQ(isSmooth, angle < 37);
        EXPECT_NEAR(normals[2].z, 1, 1e-5) << "the free corner keeps the face's normal";

        // The same as triangles of their own, whose shared corners lie a little apart.
        Points corners;
        for (const std::uint32_t i : indices)
            corners.push_back(points[i]);
        // Moves the shared corner by half a thousandth, so it has to be matched by nearness. That
        // tilts the second face a little, hence the looser comparison below.
        corners[3].x += 0.0005f;
        Points separate(6);
        CreaseNormalsTriangles(corners.data(), 6, separate.data());
        EXPECT_EQ(separate[0].normalized().equals(separate[3].normalized(), 1e-3), isSmooth);

        // And as a strip, 2 0 1 3.
        const Indices strip{2, 0, 1, 3}, lengths{4};
        Points mono(4), each(4);
        // This one writes a normal for each vertex, the next one for each place in the strip.
        // Point 0 is therefore mono[0] but each[1].
        CreaseNormalsMonoIndexedStrips(points.data(), lengths.data(), strip.data(), 1, 4,
                                       mono.data());
        CreaseNormalsIndexedStrips(points.data(), lengths.data(), strip.data(), 1, 4, each.data());
        EXPECT_NEAR(mono[2].z, 1, 1e-5);
        EXPECT_NEAR(mono[3].z, std::cos(angle * std::numbers::pi / 180), 1e-5);
        EXPECT_NEAR(each[1].z, mono[0].z, 1e-5);
        // A smoothed normal at 30 degrees lies halfway, at 15: x is 0.26 and z 0.97. At 40 degrees
        // the vertex has the normal of one face, whose z is either 1 or 0.77, and both fail the
        // range.
        EXPECT_EQ(std::fabs(mono[0].x) > 0.1f && mono[0].z > 0.9f && mono[0].z < 0.999f, isSmooth);
    }
}

TEST(LitCreaseNormalsTest, leads_strips_over_empty_triangles) {
    const Points points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    // The triangles are 0 0 1, 0 1 2, 1 2 3 and 2 3 3, of which the first and last are empty.
    // Place 0 belongs to the first alone and is to get the x axis; place 5 belongs to the last
    // alone and is to get the normal of the surface before it, whatever its sign.
    const Indices indices{0, 0, 1, 2, 3, 3}, lengths{6};
    Points normals(6);
    CreaseNormalsIndexedStrips(points.data(), lengths.data(), indices.data(), 1, 6, normals.data());
    EXPECT_EQ(normals[0], (sglVec3f{1, 0, 0}));
    EXPECT_NEAR(std::fabs(normals[5].z), 1, 1e-5);
}

TEST(LitCreaseNormalsTest, a_triangle_without_area_darkens_no_neighbour) {
    // Points 1, 2 and 3 lie on one line, so the second triangle has no area. Points 1 and 2 belong
    // to both triangles and must keep the exact normal of the first.
    const Points points{{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    const Indices strip{0, 1, 2, 3}, lengths{4};
    Points mono(4), each(4);
    CreaseNormalsMonoIndexedStrips(points.data(), lengths.data(), strip.data(), 1, 4, mono.data());
    CreaseNormalsIndexedStrips(points.data(), lengths.data(), strip.data(), 1, 4, each.data());
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(mono[i], (sglVec3f{0, 0, 1})) << i;
        EXPECT_EQ(each[i], (sglVec3f{0, 0, 1})) << i;
    }
}

// All triangles of a damaged file may meet in one vertex.
TEST(LitCreaseNormalsTest, takes_any_crowd) {
    const Points points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    Indices indices;
    for (int i = 0; i < 50'000; ++i)
        indices.insert(indices.end(), {0, 1, 2});
    Points normals(indices.size());
    CreaseNormalsIndexedTriangles(points.data(), indices.data(), 50'000, normals.data());
    EXPECT_NEAR(normals[17].z, 1, 1e-5);
}

TEST(LitCreaseNormalsTest, snaps_the_cracks_between_sets) {
    // Of these percentages 10 alone is to be accepted. The sets are 0.01 apart, between x = 1 and
    // x = 1.01, and with the others that gap has to stay.
    for (const double percentage : {0.0, -1.0, 10.5, 10.0}) {
        auto geode = sglMake<sglGeode>();
        const auto left = Triangle({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
        const auto right = Triangle({{1.01f, 0, 0}, {2, 0, 0}, {1.01f, 1, 0}});
        geode->addGeometry(left.get());
        geode->addGeometry(right.get());
        SnapStripSetVertices(geode.get(), percentage);
        const bool isSnapped =
            left->getVertices().getPoint<float>(1) == right->getVertices().getPoint<float>(0);
        EXPECT_EQ(isSnapped, percentage == 10.0) << percentage;
    }
    SnapStripSetVertices(nullptr, 1);
}

TEST(LitVertexWeldGridTest, joins_neighbours) {
    CLitVertexWeldGrid grid;
    const sglVec3f inside{12.345f, -6.789f, 3.21f};
    EXPECT_EQ(grid.SnapPoint(inside), inside) << "without a grid";

    // The cell size is judged against the box, so the box comes first: cells of 1e-5 would need 20
    // million lines along its 200 units.
    grid.SetBox({{-100, -100, -100}, {100, 100, 100}});
    EXPECT_FALSE(grid.SetCellSize(0));
    EXPECT_FALSE(grid.SetCellSize(-1));
    EXPECT_FALSE(grid.SetCellSize(1e-5f)) << "too many lines";
    ASSERT_TRUE(grid.SetCellSize(0.5f));
    EXPECT_TRUE(grid.SetCellSize(0.5f));

    const sglVec3f outside{101, 0, 0};
    EXPECT_EQ(grid.SnapPoint(outside), outside);

    // Of neighbours that are 40 times closer than a cell, few lie on two sides of a line.
    int joined = 0, moved = 0;
    for (int i = 0; i < 1000; ++i) {
        const sglVec3f point{i * 0.17f - 85, i * 0.11f - 50, 60 - i * 0.13f};
        const sglVec3f snapped = grid.SnapPoint(point);
        joined += snapped.equals(grid.SnapPoint(point + sglVec3f{0.007f, 0.007f, 0.007f}), 1e-4);
        moved += snapped != point;
        EXPECT_LT(snapped.distance(point), 0.5 * 0.9 * std::sqrt(3.0));
    }
    // The two points of a pair differ by 0.007 on each axis. With lines about 0.5 apart, that
    // parts some 1.4 percent of the pairs on each axis, or about 4 percent on three.
    EXPECT_GT(joined, 900);
    EXPECT_EQ(moved, 1000);
}
