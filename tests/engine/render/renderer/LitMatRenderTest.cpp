/*
 * Checks conversions between scene and window, made with the matrices and viewport that OpenGL
 * holds at the moment of capture.
 */
#include "engine/render/renderer/LitMatRender.h"

#include "tests/support/GlFixture.h"

namespace {

using LitMatRenderTest = GlFixture;

TEST(LitMatRender, ConvertsNothingWithoutACapture) {
    const CLitMatRender none;
    EXPECT_EQ(none.GetProjected({1, 2, 3}, true), sglVec3f());
    EXPECT_EQ(none.GetUnProjected({1, 2, 3}, true), sglVec3f());
}

TEST_F(LitMatRenderTest, ConvertsBetweenSceneAndWindow) {
    glViewport(0, 0, 100, 50);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glFrustum(-2, 2, -1, 1, 1, 100);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glTranslatef(0, 0, -10); // the viewer stands at z = 10
    CLitMatRender render;
    ASSERT_TRUE(render.Capture());
    // Changing the matrix now must not matter, as the captured one is used.
    glLoadIdentity();

    // At the depth of the origin the view is 40 by 20.
    const sglVec3f corner{-20, 10, 0};
    // 40 units fill 100 pixels, so one unit takes 2.5. With true, rows are counted from the top,
    // with false from the bottom.
    EXPECT_TRUE(
        render.GetProjected(corner, true).equals({0, 0, render.GetProjected({}, true).z}, 1e-3));
    EXPECT_NEAR(render.GetProjected(corner, false).y, 50, 1e-3);
    EXPECT_TRUE(
        render.GetUnProjected(render.GetProjected(corner, true), true).equals(corner, 1e-2));
    EXPECT_TRUE(render.GetProjectedFromOrigin({4, 0, 0}, true).equals({10, 0, 0}, 1e-3));
    EXPECT_TRUE(render.UnProjectVector(render.GetProjected({}, true), {10, 5, 99}, true)
                    .equals({4, -2, 0}, 1e-2));
    EXPECT_EQ(render.GetModelViewFrame().GetOrigin(), (sglVec3f{0, 0, 10}));
    // The nearest face, at z = 0, looks largest: 4 * 2.5 = 10 pixels either side of 50, and 2 *
    // 2.5 = 5 either side of 25.
    const CLitBBox seen = render.ProjectBox(CLitBBox({-4, -2, -5}, {4, 2, 0}), true);
    EXPECT_TRUE(seen.IsFlat());
    EXPECT_TRUE(seen.min.equals({40, 20, 0}, 1e-3) && seen.max.equals({60, 30, 0}, 1e-3));

    // Sign and order don't matter here: -10 and 2 give near 2 and far 10.
    render.SetClipRange(-10, 2);
    EXPECT_EQ(render.GetNear(), 2);
    EXPECT_EQ(render.GetFar(), 10);
}

} // namespace
