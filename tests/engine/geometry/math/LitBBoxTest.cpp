/*
 * Checks boxes as plain numbers first and then as drawn pixels. The numeric tests cover the two
 * special states, empty and flat, along with overlap, lines and transforms. The drawing tests
 * count the pixels of each mode against those of the outline, and so tolerate small differences in
 * how lines are rasterized.
 */
#include "engine/geometry/math/LitBBox.h"

#include <numbers>

#include <gtest/gtest.h>

#include "tests/support/GlFixture.h"

namespace {

CLitBBox cube(float from, float to, bool flat = false) {
    return {{from, from, from}, {to, to, to}, flat};
}

} // namespace

TEST(LitBBox, EmptyBoxHasNoSizeAndHoldsNothing) {
    CLitBBox box;
    EXPECT_EQ(box.GetDiagonal(), 0);
    EXPECT_EQ(box.GetMaxSize(), 0);
    EXPECT_EQ(box.GetCenter(), sglVec3f{});
    EXPECT_FALSE(box.Contains({0, 0, 0}));
    // Growing, scaling and moving must not turn the limits of an empty box into numbers that pass
    // for a real one.
    box.Inflate(1);
    box.ScaleAboutCenter(2);
    box.Transform(sglMatrixf::translation({1, 1, 1}));
    EXPECT_TRUE(box.isEmpty());
    EXPECT_FALSE(box.Intersects(cube(0, 1), 1e30));
}

TEST(LitBBox, FlatBoxStaysInItsPlane) {
    CLitBBox box = cube(-1, 5);
    box.SetFlat(true);
    EXPECT_EQ(box.GetSize(), (sglVec3f{6, 6, 0}));
    // The x of 10 widens the box while the z of 7 is dropped. The merge then lowers the minimum to
    // -3 but leaves the maximum at 10 and 5.
    box.ExtendBy({10, 0, 7});
    box.Merge(cube(-3, 3));
    EXPECT_EQ(box.min, (sglVec3f{-3, -3, 0}));
    EXPECT_EQ(box.max, (sglVec3f{10, 5, 0}));
    // Height doesn't count for a flat box.
    EXPECT_TRUE(box.Contains({0, 0, 99}));

    CLitBBox empty(true);
    empty.Merge(cube(0, 1));
    EXPECT_FALSE(empty.IsFlat()) << "an empty box becomes a copy";
}

TEST(LitBBox, IntersectsWithinTheMargin) {
    struct Case {
        const char* name;
        CLitBBox other;
        double margin;
        bool expected;
    };
    // Both lie over the unit cube with a gap of 4 in z. The first has height and is missed; the
    // second has none, so that its z isn't held against it.
    const CLitBBox above({0, 0, 5}, {1, 1, 6});
    const CLitBBox plate({0, 0, 5}, {1, 1, 5});
    // The gaps of the first three are 0.4, 0.6 and 0.4, on either side of the margin of 0.5.
    const Case cases[] = {{"near", cube(1.4f, 2), 0.5, true},
                          {"far", cube(1.6f, 2), 0.5, false},
                          {"before", cube(-2, -0.4f), 0.5, true},
                          {"above", above, 0, false},
                          {"no height", plate, 0, true}};
    for (const Case& c : cases)
        EXPECT_EQ(cube(0, 1).Intersects(c.other, c.margin), c.expected) << c.name;
    EXPECT_TRUE(cube(0, 1).IntersectsFlat(above));

    CLitBBox box = cube(0, 4);
    box.IntersectWith(cube(3, 9));
    EXPECT_TRUE(box.min.equals({3, 3, 3}, 1e-6));
    EXPECT_TRUE(box.max.equals({4, 4, 4}, 1e-6));
    // An empty box leaves the other as it is, whereas a box that lies apart makes it empty.
    box.IntersectWith(CLitBBox());
    EXPECT_FALSE(box.isEmpty());
    box.IntersectWith(cube(8, 9));
    EXPECT_TRUE(box.isEmpty());
}

TEST(LitBBox, LinesMeetFromEveryDirection) {
    struct Case {
        sglVec3f point, direction;
        bool expected;
    };
    // Lines run both ways from their point: the one from x = -5 points away from the cube and
    // still meets it. The last has no direction and misses, although its point is inside.
    const Case cases[] = {
        {{0.5f, 0.5f, 100}, {0, 0, 1}, true}, {{0.5f, 1.5f, 100}, {0, 0, 1}, false},
        {{0.5f, 50, 0.5f}, {0, -1, 0}, true}, {{0.5f, 50, 2}, {0, -1, 0}, false},
        {{0.5f, -1, -1}, {0, 1, 1}, true},    {{0.5f, -1, 1.5f}, {0, 1, 1}, false},
        {{-1, -1, -1}, {1, 1, 1}, true},      {{-1, -1, 1.5f}, {1, 1, 1}, false},
        {{-5, 0.5f, 0.5f}, {-1, 0, 0}, true}, {{0.5f, 0.5f, 0.5f}, {0, 0, 0}, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(cube(0, 1).IntersectsLine(c.point, c.direction), c.expected)
            << c.point << c.direction;
}

TEST(LitBBox, TransformBoxesTheCorners) {
    const sglMatrixf turn = MatrixFromAxisAngle({0, 0, 1}, std::numbers::pi / 4);
    CLitBBox box = cube(-1, 1);
    box.Transform(turn);
    const float root = std::numbers::sqrt2_v<float>;
    // An eighth of a turn takes the corner (1, 1) to (0, root 2), so x and y reach root 2 while z
    // stays at 1.
    EXPECT_TRUE(box.max.equals({root, root, 1}, 1e-5));
    EXPECT_TRUE(box.min.equals({-root, -root, -1}, 1e-5));
    // Half the diagonal of the new box: the root of 2 + 2 + 1.
    EXPECT_NEAR(box.GetSphereBound().radius, std::sqrt(5), 1e-5);
}

class LitBBoxDrawing : public GlFixture {};

TEST_F(LitBBoxDrawing, ModesShowEdgesFacesOrCorners) {
    const CLitBBox box({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
    const GlPixel white{255, 255, 255};
    glColor3f(1, 1, 1);
    // Switched on beforehand so that the check at the end shows whether drawing restores it.
    glEnable(GL_LIGHTING);

    box.Draw(LIT_BBOX_OUTLINE);
    const int outline = drawnPixels();
    EXPECT_EQ(pixel(50, 50), GlPixel{});
    EXPECT_GE(outline, 190);
    clear();
    box.Draw(LIT_BBOX_FACES);
    EXPECT_EQ(pixel(50, 50), white);
    clear();
    box.Draw(LIT_BBOX_DASHED);
    // Dashes leave out about half of the outline's pixels.
    EXPECT_NEAR(drawnPixels(), outline / 2, 20);
    clear();
    box.Draw(LIT_BBOX_CORNERS);
    EXPECT_GT(drawnPixels(), 8);
    EXPECT_LT(drawnPixels(), outline / 4);
    clear();
    box.Draw(LIT_BBOX_NOTHING);
    EXPECT_EQ(drawnPixels(), 0);
    EXPECT_TRUE(glIsEnabled(GL_LIGHTING));
    EXPECT_FALSE(glIsEnabled(GL_LINE_STIPPLE));
}
