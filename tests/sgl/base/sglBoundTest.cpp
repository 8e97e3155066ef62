/*
 * Checks boxes, spheres and frustums against planes and rays with numbers that can be worked out
 * by hand. Tables of cases put the same question to a box and a sphere, placed so that both must
 * give the same answer. Masks and ray lengths are both input and output of these calls, so the
 * tests set them anew before they ask again. Other tests cover how bounds grow, how they are
 * transformed and how they print.
 */
#include "sgl/base/sglFrustum.h"
#include "sgl/base/sglSphereBound.h"

#include <cstdint>
#include <numbers>
#include <sstream>

#include <gtest/gtest.h>

namespace {

/// Keeps x between 0 and 10.
sglPolytope<double> slab() {
    sglPolytope<double> polytope;
    // A point is within a plane (a, b, c, d) where ax + by + cz + d is not negative: x >= 0 for
    // the first, 10 - x >= 0 for the second. Bit 0 of a mask stands for the first plane, bit 1 for
    // the second.
    polytope.count = 2;
    polytope.planes[0] = {1, 0, 0, 0};
    polytope.planes[1] = {-1, 0, 0, 10};
    return polytope;
}

sglBoxBound cube(float from, float to) { return {{from, from, from}, {to, to, to}}; }

} // namespace

TEST(sglBound, PlanesWhollyPassedLeaveTheMask) {
    struct Case {
        const char* name;
        float center, radius;
        unsigned mask;
        int answer;
        unsigned kept;
    };
    // A bound from -1 to 1 crosses x = 0 but lies wholly within x <= 10, so mask 3 shrinks to 1
    // and children need only the first plane. With mask 2 the first plane is not looked at, so
    // even a bound around -5 counts as inside.
    const Case cases[] = {
        {"between", 5, 1, 3, SGL_INSIDE, 0},
        {"over the first", 0, 1, 3, SGL_STRADDLES, 1},
        {"over both", 5, 9, 3, SGL_STRADDLES, 3},
        {"before", -5, 1, 3, SGL_OUTSIDE, 0},
        {"behind", 15, 1, 3, SGL_OUTSIDE, 0},
        {"before, plane passed", -5, 1, 2, SGL_INSIDE, 0},
        {"nothing to test", -5, 1, 0, SGL_INSIDE, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        unsigned mask = c.mask;
        EXPECT_EQ(sglSphereBound<float>({c.center, 0, 0}, c.radius).testPolytope(slab(), mask),
                  c.answer);
        EXPECT_EQ(mask, c.kept);
        mask = c.mask;
        // The slab limits only x, so a cube reaching as far as the sphere along x must get the
        // sphere's answer.
        EXPECT_EQ(cube(c.center - c.radius, c.center + c.radius).testPolytope(slab(), mask),
                  c.answer);
        EXPECT_EQ(mask, c.kept);
    }
}

TEST(sglBound, EmptyIsOutsideAndInfiniteIsEverywhere) {
    sglRaySegment<float> ray{{-5, 0, 0}, {1, 0, 0}, 100};
    unsigned mask = 1;
    EXPECT_EQ(sglBoxBound().testPolytope(slab(), mask), SGL_OUTSIDE);
    EXPECT_EQ(sglBoxBound().testRay(ray), 0);
    mask = 1;
    EXPECT_EQ(sglSphereBound<float>().testPolytope(slab(), mask), SGL_OUTSIDE);
    EXPECT_EQ(sglSphereBound<float>().testRay(ray), 0);

    // A negative radius means infinite. Such a bound straddles whatever it is asked, and it turns
    // mask 0 into 3, so that all planes are tested again further down. A ray counts as starting
    // inside it and keeps its length.
    const sglSphereBound<float> infinite({0, 0, 0}, -1);
    mask = 0;
    EXPECT_EQ(infinite.testPolytope(slab(), mask), SGL_STRADDLES);
    EXPECT_EQ(mask, 3u);
    EXPECT_EQ(infinite.testRay(ray), 2);
    EXPECT_EQ(ray.length, 100);
}

TEST(sglBound, RaysStopAtTheBound) {
    struct Case {
        const char* name;
        sglVec3d origin, direction;
        double length;
        int answer;
        double hit;
    };
    // The box from -1 to 1 and the sphere of radius 1 answer alike along the axes.
    const Case cases[] = {
        {"hit", {-4, 0, 0}, {1, 0, 0}, 10, 1, 3},
        {"too short", {-4, 0, 0}, {1, 0, 0}, 2, 0, 2},
        {"behind", {4, 0, 0}, {1, 0, 0}, 10, 0, 10},
        {"inside", {0, 0.5, 0}, {1, 0, 0}, 10, 2, 10},
        {"long direction", {-4, 0, 0}, {2, 0, 0}, 10, 1, 1.5},
        {"short direction", {-4, 0, 0}, {0.5, 0, 0}, 10, 1, 6},
        {"beside", {-4, 3, 0}, {1, 0, 0}, 10, 0, 10},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        sglRaySegment<double> ray{c.origin, c.direction, c.length};
        EXPECT_EQ(cube(-1, 1).testRay(ray), c.answer);
        EXPECT_DOUBLE_EQ(ray.length, c.hit);
        // The box may have shortened the ray, and the sphere must start from the full length.
        ray.length = c.length;
        EXPECT_EQ(sglSphereBound<float>({0, 0, 0}, 1).testRay(ray), c.answer);
        EXPECT_DOUBLE_EQ(ray.length, c.hit);
    }
}

TEST(sglBoxBound, GrowsByVerticesOfEveryShape) {
    const std::int16_t flat[] = {3, 4, 5, 6};
    sglBoxBound box;
    // Two vertices of two components each, (3, 4) and (5, 6); the absent z counts as 0.
    EXPECT_TRUE(box.expandByVertices(flat, 2, 2, 4, 2));
    EXPECT_EQ(box.min, (sglVec3f{3, 4, 0}));
    EXPECT_EQ(box.max, (sglVec3f{5, 6, 0}));

    // Four components are divided by the last, so 2, 4, 6, 2 is the point (1, 2, 3). The indices
    // are read two apart, giving 0 and 1: the 99s are skipped, and the vertex of nines, which no
    // index names, must not widen the box.
    const double weighted[] = {2, 4, 6, 2, 0, 0, 0, 1, 9, 9, 9, 1};
    const std::uint32_t indices[] = {0, 99, 1, 99};
    box.setEmpty();
    EXPECT_TRUE(box.expandByVertices(weighted, 7, 4, 32, 2, indices, 2));
    EXPECT_EQ(box.min, (sglVec3f{0, 0, 0}));
    EXPECT_EQ(box.max, (sglVec3f{1, 2, 3}));

    EXPECT_FALSE(box.expandByVertices(flat, 1, 3, 3, 1)) << "no box of bytes";
}

TEST(sglSphereBound, GrowsToHoldBoth) {
    sglSphereBound<float> sphere({0, 0, 0}, 1);
    sphere.expandBySphere({{0.2f, 0, 0}, 0.5f});
    EXPECT_EQ(sphere.radius, 1) << "already inside";
    // Along x the two spheres reach from -1 to 11, hence the centre 5 and the radius 6.
    sphere.expandBySphere({{10, 0, 0}, 1});
    EXPECT_TRUE(sphere.center.equals({5, 0, 0}, 1e-5));
    EXPECT_NEAR(sphere.radius, 6, 1e-5);
    // The new sphere holds the old one, whose far side is about 11.4 from the new centre, so it is
    // taken over unchanged.
    sphere.expandBySphere({{1, 2, 3}, 50});
    EXPECT_EQ(sphere.radius, 50);
    EXPECT_EQ(sphere.center, (sglVec3f{1, 2, 3}));
    sphere.expandBySphere({{0, 0, 0}, -1});
    EXPECT_TRUE(sphere.isInfinite());

    sphere.setFromBox(cube(2, 2));
    EXPECT_FALSE(sphere.isEmpty()) << "a single point is something";
}

TEST(sglSphereBound, TakesTheLargestScale) {
    sglMatrixf matrix = sglMatrixf::translation({1, 0, 0});
    // Only z is stretched, by 3 and mirrored: the radius 2 becomes 6, and the centre's z turns
    // from 1 to -3.
    matrix.setColumn(2, {0, 0, -3});
    sglSphereBound<float> sphere({0, 0, 1}, 2);
    sphere.transform(matrix);
    EXPECT_EQ(sphere.center, (sglVec3f{1, 0, -3}));
    EXPECT_EQ(sphere.radius, 6);
}

TEST(sglSphereBound, HoldsWhatATurnedPartBecomesInAStretchedGroup) {
    sglMatrixf stretched;
    stretched.setColumn(0, {10, 0, 0});
    for (const float angle : {0.0f, 0.3f, std::numbers::pi_v<float> / 4, 1.5f}) {
        // The turn applies first, then the stretch along x. At 45 degrees each of the first two
        // columns is only about 7.1 long, yet the sphere still reaches x = 10, so the longest
        // column would make too small a radius.
        const sglMatrixf matrix = stretched * MatrixFromAxisAngle({0, 0, 1}, angle);
        sglSphereBound<float> sphere({0, 0, 0}, 1);
        sphere.transform(matrix);
        // The point of the unit sphere that the turn brings to (1, 0, 0) and the stretch then to x
        // = 10.
        const sglVec3f tip{std::cos(angle), -std::sin(angle), 0};
        EXPECT_NEAR(TransformVec4(tip, 1.0f, matrix).x, 10, 1e-4);
        EXPECT_GE(sphere.radius, 9.999f) << angle;
        EXPECT_LT(sphere.radius, 15) << angle;
    }
}

TEST(sglFrustum, HoldsWhatTheCameraSeesAlsoInChildCoordinates) {
    sglFrustum<double> frustum;
    ASSERT_TRUE(frustum.buildPerspective(-1, 1, -1, 1, 1, 100));
    // The near plane at distance 1 reaches from -1 to 1, which is 45 degrees to either side. At z
    // = -10 the view therefore reaches to 10: 9 is inside and 11 is not.
    EXPECT_NEAR(frustum.fovy, std::numbers::pi / 2, 1e-12);

    struct Case {
        sglVec3f point;
        int answer;
    };
    const Case cases[] = {{{0, 0, -10}, SGL_INSIDE},   {{9, 9, -10}, SGL_INSIDE},
                          {{11, 0, -10}, SGL_OUTSIDE}, {{0, -11, -10}, SGL_OUTSIDE},
                          {{0, 0, 0}, SGL_OUTSIDE},    {{0, 0, -101}, SGL_OUTSIDE}};
    // The child is twice as large, turned and moved.
    sglMatrixf child = MatrixFromAxisAngle({1, 2, 3}, 1);
    for (int c = 0; c < 3; ++c)
        child.setColumn(c, child.column(c) * 2.0f);
    child.setColumn(3, {4, 5, 6});
    sglMatrixf toChild;
    ASSERT_TRUE(InvertMatrix4x4(toChild, child));
    sglPolytope<double> local;
    // child leads from the child's coordinates to the camera's. The planes are carried the other
    // way, so a point taken through the inverse must get the same answer from them as the original
    // does from the frustum.
    local.transform(frustum, child);

    for (const Case& c : cases) {
        SCOPED_TRACE(::testing::PrintToString(c.point.x) + " " +
                     ::testing::PrintToString(c.point.z));
        sglSphereBound<float> sphere(c.point, 0.01f);
        unsigned mask = frustum.allPlanes();
        EXPECT_EQ(sphere.testPolytope(frustum, mask), c.answer);
        sphere.transform(toChild);
        mask = local.allPlanes();
        EXPECT_EQ(sphere.testPolytope(local, mask), c.answer);
    }

    // A perspective cannot start at distance 0, and this failure keeps the six planes. An
    // orthographic volume without width fails too, but leaves no planes at all.
    EXPECT_FALSE(frustum.buildPerspective(-1, 1, -1, 1, 0, 100));
    EXPECT_EQ(frustum.count, 6) << "the old volume stays";
    EXPECT_FALSE(frustum.buildOrtho(1, 1, -1, 1, 0, 100));
    EXPECT_EQ(frustum.count, 0);
}

TEST(sglBound, PrintsItself) {
    std::ostringstream text;
    text << sglBoxBound() << '\n'
         << cube(1, 2.5f) << '\n'
         << sglSphereBound<float>() << '\n'
         << sglSphereBound<float>({0, 0, 0}, -1) << '\n'
         << sglSphereBound<float>({1, 2, 3}, 0.5f);
    // The radius comes before the centre, and a finite sphere has two spaces after the colon where
    // the other two have one.
    EXPECT_EQ(text.str(), "bbox (empty)\n"
                          "bbox ((1, 1, 1))->((2.5, 2.5, 2.5))\n"
                          "bsphere: [empty]\n"
                          "bsphere: [infinite]\n"
                          "bsphere:  [0.5, (1, 2, 3)]");
}
