/*
 * Checks the geometry of elliptical arcs against values worked out by hand: centers found from end
 * points and flags, sectors and bounds, and intersections and tangents. The methods that find a
 * point take a reference in the same argument that receives the answer, so each test sets the
 * point before the call.
 */
#include "engine/vectorize/LitVectoEllipseArc.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// Radii 4 and 2 around (10, 20), the long axis along y.
CLitVectoEllipseArc MakeUprightEllipse() {
    CLitVectoEllipseArc ellipse;
    ellipse.m_center = {10, 20, 0};
    ellipse.m_fRadiusX = 4;
    ellipse.m_fRadiusY = 2;
    ellipse.m_fRotation = std::numbers::pi_v<float> / 2;
    return ellipse;
}

} // namespace

// The start stays at its default, (1, 0). With the end at (0, 1) and radius 1 the center is (0, 0)
// or (1, 1), and the two flags pick the center and the way around. Radius 0.1 can't span the
// distance, so it grows to half of it and the center falls on (0.5, 0.5).
TEST(EllipseArc, FlagsChooseAmongTheFourArcsBetweenTwoPoints) {
    const float diagonal = std::sqrt(0.5f);
    const struct {
        float radius;
        bool large, sweep;
        sglVec3f middle;
    } cases[] = {{1, false, true, {diagonal, diagonal, 0}},
                 {1, true, false, {-diagonal, -diagonal, 0}},
                 {1, false, false, {1 - diagonal, 1 - diagonal, 0}},
                 {1, true, true, {1 + diagonal, 1 + diagonal, 0}},
                 {0.1f, false, true, {1, 1, 0}}}; // too small: a half circle
    for (const auto& each : cases) {
        CLitVectoEllipseArc arc;
        arc.m_bFullEllipse = false;
        arc.m_end = {0, 1, 0};
        arc.m_fRadiusX = arc.m_fRadiusY = each.radius;
        // Turning a circle must change nothing.
        arc.m_fRotation = 0.3f;
        arc.m_bLargeArc = each.large;
        arc.m_bSweep = each.sweep;
        arc.ComputeCenter();
        std::vector<sglVec3f> points;
        arc.Tessellate(points, 3);
        EXPECT_LT(points[0].distance(arc.m_start), 1e-5) << &each - cases;
        EXPECT_LT(points[1].distance(each.middle), 1e-5) << &each - cases;
        EXPECT_LT(points[2].distance(arc.m_end), 1e-5) << &each - cases;
    }
}

TEST(EllipseArc, TheSectorRunsCounterClockwiseFromTheStart) {
    CLitVectoEllipseArc arc;
    arc.m_bFullEllipse = false;
    arc.m_end = {0, 1, 0};
    arc.UpdateLargeArcFlag();
    EXPECT_TRUE(arc.IsInSector({1, 1, 0}));
    // The nearest point of the sector is (1, 0), which is 2 away; the answer is the square of
    // that.
    EXPECT_EQ(arc.DistanceOutsideSector({1, -2, 0}), 4);
    EXPECT_TRUE(arc.IsNearArc({1, -0.3f, 0}));
    EXPECT_FALSE(arc.IsNearArc({1, -0.6f, 0}));
    EXPECT_NEAR(arc.GetBound().min.x, 0, 1e-6);

    // The same ends swapped leave the other three quarters of the circle. The flag depends on the
    // ends, so it is updated after each change.
    std::swap(arc.m_start, arc.m_end);
    arc.UpdateLargeArcFlag();
    EXPECT_TRUE(arc.IsInSector({-1, -1, 0}));
    EXPECT_FALSE(arc.IsInSector({1, 1, 0}));
    EXPECT_NEAR(arc.GetBound().min.x, -1, 0.01);
}

// The ellipse spans x from 8 to 12 and y from 16 to 24. The upright line crosses it at y 16 and
// 24, and the reference at y 30 picks 24. A segment ending at the center reaches only 16. One that
// stops at x 5 hits only when taken as an endless line.
TEST(EllipseArc, SegmentsMeetItNearestToTheReference) {
    const sglVec3f reference{11, 30, 0};
    const struct {
        sglVec3f a, b;
        bool asLine;
        std::optional<sglVec3f> hit;
    } cases[] = {{{10, 0, 0}, {10, 40, 0}, false, {{10, 24, 0}}},
                 {{10, 0, 0}, {10, 20, 0}, false, {{10, 16, 0}}},
                 {{0, 20, 0}, {5, 20, 0}, false, {}},
                 {{0, 20, 0}, {5, 20, 0}, true, {{12, 20, 0}}},
                 {{0, 23.999f, 0}, {20, 23.999f, 0}, false, {}}, // grazes
                 {{3, 3, 0}, {3, 3, 0}, true, {}}};
    for (const auto& each : cases) {
        sglVec3f point = reference;
        EXPECT_EQ(MakeUprightEllipse().IntersectSegment(point, each.a, each.b, each.asLine),
                  each.hit.has_value());
        // On a miss the point must still be the reference.
        EXPECT_LT(point.distance(each.hit.value_or(reference)), 1e-4) << &each - cases;
    }
}

TEST(EllipseArc, CrossingsAndTangentsLieOnTheEllipse) {
    const CLitVectoEllipseArc ellipse = MakeUprightEllipse();
    CLitVectoEllipseArc circle;
    circle.m_center = ellipse.m_center;
    circle.m_fRadiusX = circle.m_fRadiusY = 3;
    sglVec3f point{0, 30, 0};
    ASSERT_TRUE(ellipse.IntersectEllipse(point, circle));
    // Relative to the center, x² + y² = 9 and 4x² + y² = 16 give x² = 7/3 and y² = 20/3. The
    // reference at the upper left selects the signs.
    EXPECT_LT(point.distance({10 - std::sqrt(7 / 3.0f), 20 + std::sqrt(20 / 3.0f), 0}), 0.01);

    point = {30, 0, 0};
    ASSERT_TRUE(ellipse.TangentPointParallelTo(point, {1, 1, 0}));
    // Projecting a point that is already on the ellipse must not move it.
    EXPECT_LT(point.distance(ellipse.ProjectPoint(point)), 1e-4);
    sglVec3f normal;
    ellipse.GetNormal(point, normal);
    EXPECT_LT(normal.distance(sglVec3f{1, -1, 0}.normalized()), 1e-4);
}
