/*
 * Checks lines and arcs that are placed by a frame: when an arc counts as full, what their bounds
 * are, which point of a circle a ray finds, and what gets drawn. The drawing tests count pixels,
 * since an arc's sweep and a line's dashes show in how many are set.
 */
#include "engine/geometry/math/LitCurve.h"

#include <gtest/gtest.h>

#include "engine/geometry/math/LitAxis.h"
#include "Fennix/object/LitRef.h"
#include "tests/support/GlFixture.h"

namespace {

constexpr double kHalfTurn = std::numbers::pi;

} // namespace

TEST(LitCurve, OnlyTheFullAngleMakesAnArcFull) {
    CLitArc arc;
    EXPECT_TRUE(arc.IsFull());
    // The result tells whether the angle makes a full turn, within a tolerance that 1e-12 passes.
    EXPECT_FALSE(arc.SetAngle(kHalfTurn));
    EXPECT_TRUE(arc.IsFull()) << "a smaller angle leaves the circle";
    EXPECT_TRUE(arc.SetAngle(2 * kHalfTurn - 1e-12));
}

TEST(LitCurve, BoundsFollowTheFrame) {
    const auto line = LitMake<CLitLine>();
    line->SetLength(2);
    line->GetFrame().SetFromOriginAndXAxis({0, 0, 0}, {0, 1, 0});
    const CLitBBox box = line->GetBound();
    // The line follows its frame's x axis, here the global y, from 0 to 2. The expected box is
    // padded by 0.01 except at its far end.
    EXPECT_TRUE(box.min.equals({-0.01f, -0.01f, -0.01f}, 1e-5));
    EXPECT_TRUE(box.max.equals({0.01f, 2, 0.01f}, 1e-5));

    CLitArc arc;
    arc.SetRadius(3);
    EXPECT_TRUE(arc.GetBound().min.equals({-3, -3, 0}, 1e-5));
    EXPECT_EQ(LitClone(arc)->GetRadius(), 3);
}

TEST(LitCurve, OfACircleThatIsSeenFromItsSideTheForemostPointIsNearest) {
    CLitArc arc;
    arc.SetRadius(4);
    for (int i = -40; i <= 40; ++i) {
        // Sides go from -3.6 to 3.6, within the radius of 4, so each ray passes over both the
        // front and the back of the circle. Both are almost equally close to the ray, and rounding
        // must not pick the back.
        const float side = float(i) / 11;
        const CLitAxis ray({side, -50, 1e-4f * float(i % 7)}, {0, 1, 0});
        EXPECT_LT(arc.FindNearestPoint(ray).y, 0) << side;
    }
}

class LitCurveDrawing : public GlFixture {};

TEST_F(LitCurveDrawing, ArcSweepsItsAngleOrAll) {
    CLitArc arc;
    arc.SetRadius(0.8);
    arc.SetAngle(kHalfTurn);
    glColor3f(1, 1, 1);
    arc.Render(false);
    const int half = drawnPixels();
    clear();
    arc.Render(true);
    EXPECT_NEAR(drawnPixels(), 2 * half, 6);
}

TEST_F(LitCurveDrawing, HiddenPartOfALineIsDashed) {
    CLitLine line;
    line.SetLength(1.8);
    // The small y puts the line inside a pixel row instead of on the edge between two.
    line.GetFrame().SetOrigin({-0.9f, 0.01f, 0});
    glEnable(GL_DEPTH_TEST);
    glColor3f(0, 0, 1);
    glRectf(0, -1, 1, 1);
    // In front of the line's right half.
    glTranslatef(0, 0, 0.5f);
    glColor3f(1, 1, 1);
    line.Render(false);

    int visible = 0, hidden = 0;
    for (int x = 5; x < 50; ++x) {
        visible += pixel(x, 50) == GlPixel{255, 255, 255};
        hidden += pixel(x + 45, 50) == GlPixel{255, 255, 255};
    }
    // Each half is sampled over 45 columns. The hidden one must be neither missing nor solid.
    EXPECT_GE(visible, 44);
    EXPECT_GT(hidden, 10);
    EXPECT_LT(hidden, 35);
}
