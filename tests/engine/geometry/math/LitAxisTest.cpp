/*
 * Checks the arithmetic of lines in space: closest points of two lines, the foot of a point, the
 * axis of a location, the meeting with coordinate planes and angles about a reference direction.
 * Degenerate input, such as a null direction or a line parallel to the plane, has a fixed result
 * that is tested too.
 */
#include "engine/geometry/math/LitAxis.h"

#include <numbers>

#include <gtest/gtest.h>

#include "engine/geometry/math/LitLocation.h"

TEST(LitAxis, DistanceOfLinesWithTheirClosestPoints) {
    struct Case {
        const char* name;
        CLitAxis other;
        double distance;
        sglVec3f onThis, onOther;
    };
    // The length of 5 would show in the distances if the direction weren't normalized.
    const CLitAxis x({0, 0, 0}, {5, 0, 0});
    const Case cases[] = {
        {"crossing above", {{3, 7, 5}, {0, 1, 0}}, 5, {3, 0, 0}, {3, 0, 5}},
        {"parallel", {{4, 2, 0}, {-1, 0, 0}}, 2, {4, 0, 0}, {4, 2, 0}},
        {"meeting", {{1, 1, 0}, {1, 1, 0}}, 0, {0, 0, 0}, {0, 0, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        sglVec3f onThis, onOther;
        EXPECT_NEAR(x.Distance(c.other, &onThis, &onOther), c.distance, 1e-6);
        EXPECT_TRUE(onThis.equals(c.onThis, 1e-5)) << onThis;
        EXPECT_TRUE(onOther.equals(c.onOther, 1e-5)) << onOther;
    }

    // A null direction gives -1 and must leave the output as it was; the sevens would reveal a
    // write.
    sglVec3f untouched{7, 7, 7};
    EXPECT_EQ(x.Distance(CLitAxis({1, 1, 1}, {0, 0, 0}), &untouched), -1);
    EXPECT_EQ(untouched, (sglVec3f{7, 7, 7}));
}

TEST(LitAxis, ProjectsPoints) {
    const CLitAxis axis({0, 0, 1}, {0, 3, 0});
    sglVec3f foot;
    // The foot is 3 and 4 away along x and z, so 25 is the squared distance.
    EXPECT_NEAR(axis.ProjectPoint({3, 8, 5}, foot), 25, 1e-9);
    EXPECT_EQ(foot, (sglVec3f{0, 8, 1}));
}

TEST(LitAxis, AxisOfALocationIsItsZ) {
    CLitLocation location;
    location.SetFrame(CLitFrame({1, 2, 3}, {0, 1, 0}, {0, 0, 1}), false);
    // The frame gets x and y only; its z is their cross product, (1, 0, 0).
    const CLitAxis axis(location);
    EXPECT_EQ(axis.GetOrigin(), (sglVec3f{1, 2, 3}));
    EXPECT_TRUE(axis.GetDirection().equals({1, 0, 0}, 1e-6));
}

TEST(LitAxis, MeetsCoordinatePlanes) {
    const CLitAxis axis({1, 2, 3}, {0, 0, 1});
    EXPECT_EQ(IntersectAxisWithCoordinatePlane(axis, 2), (sglVec3f{1, 2, 0}));
    // This axis runs parallel to the plane x = 0, which gives the zero point.
    EXPECT_EQ(IntersectAxisWithCoordinatePlane(axis, 0), (sglVec3f{0, 0, 0}));
}

TEST(LitAxis, OrientedAnglesGoAllTheWayRound) {
    constexpr double pi = std::numbers::pi;
    EXPECT_NEAR(OrientedAngle({1, 0, 0}, {0, 3, 0}, {0, 0, 1}), pi / 2, 1e-6);
    // Turning the reference direction round measures the same turn the other way: 2 pi - pi / 2.
    EXPECT_NEAR(OrientedAngle({1, 0, 0}, {0, 3, 0}, {0, 0, -1}), 3 * pi / 2, 1e-6);
    EXPECT_NEAR(OrientedAngle({1, 0, 0}, {-1, 0, 0}, {0, 0, 1}), pi, 1e-6);
    EXPECT_EQ(OrientedAngle({1, 0, 0}, {0, 0, 0}, {0, 0, 1}), 0);
}
