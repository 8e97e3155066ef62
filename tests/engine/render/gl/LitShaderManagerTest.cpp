/*
 * Checks that the shader manager can build its programs with the driver at hand and that its
 * lighting gives the colours of OpenGL's fixed pipeline. The first test requests programs by kind
 * and by combinations of flags, under two depth formats. The second draws three strips side by
 * side into one buffer, one without a program and two with, and compares them. The depth format
 * lives in the shared preferences, so it has to be put back afterwards.
 */
#include "tests/engine/render/RenderContextFixture.h"

#include "engine/render/gl/LitShaderManager.h"
#include "engine/settings/preferences/LitPreferences.h"

namespace {

using LitShaderManagerTest = RenderContextFixture;

TEST_F(LitShaderManagerTest, BuildsEveryProgram) {
    CLitShaderManager& manager = m_rc->GetShaderManager();
    // The same manager is asked again after the format changes, so programs requested under the
    // first setting must not hinder those of the second.
    for (const std::uint32_t depthFormat : {0u, std::uint32_t(GL_RGBA8)}) {
        CLitPreferences::GetInstance().SetHardwareSupportDedicatedDepthBuffer(depthFormat);
        // Valid kinds run from 0 to 16. Both neighbours of that range, -1 and 17, must yield null.
        for (int kind = 0; kind < 17; ++kind)
            EXPECT_TRUE(manager.GetProgram(kind)) << kind;
        const std::uint32_t lit = LIT_LIGHTING_ON, perPixel = lit | LIT_LIGHTING_PER_PIXEL,
                            shaded = perPixel | LIT_LIGHTING_SHADOW,
                            written = LIT_LIGHTING_NORMALS | LIT_LIGHTING_DEPTH_COLOR,
                            colored =
                                LIT_LIGHTING_VERTEX_COLORS | LIT_LIGHTING_AMBIENT_VERTEX_COLORS,
                            textured = LitTextureFlags(0, LitTextureMode::LIT_MODULATE) |
                                       LitTextureFlags(1, LitTextureMode::LIT_DECAL, true);
        // Lights 0 and 2 are set in each combination and light 1 is left out, so the programs must
        // cope with a gap between lights.
        for (const std::uint32_t flags :
             {0u, lit, perPixel, lit | textured, perPixel | textured | colored, written, shaded,
              shaded | LIT_LIGHTING_SMOOTH_SHADOW | written})
            for (const LitLightType type : {LitLightType::LIT_DIRECTIONAL, LitLightType::LIT_SPOT})
                EXPECT_TRUE(manager.GetLightingProgram(flags | LitLightFlags(0, type) |
                                                       LitLightFlags(2, type)))
                    << std::hex << flags;
    }
    CLitPreferences::GetInstance().SetHardwareSupportDedicatedDepthBuffer(0);
    EXPECT_FALSE(manager.GetProgram(17));
    EXPECT_FALSE(manager.GetProgram(-1));
}

TEST_F(LitShaderManagerTest, LightsLikeThePipelineDoes) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    ASSERT_TRUE(scene.Create(60, 40, LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL));
    ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    glViewport(0, 0, 60, 40);
    // The fourth part of the direction is 0, which makes the light directional. Its length is 1,
    // and with the normal (0, 0, 1) the cosine is 0.8.
    const float direction[] = {0, 0.6f, 0.8f, 0}, diffuse[] = {0.9f, 0.6f, 0.3f, 1};
    glLightfv(GL_LIGHT0, GL_POSITION, direction);
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, diffuse);
    glEnable(GL_LIGHTING);
    glEnable(GL_LIGHT0);
    glNormal3f(0, 0, 1);
    // Each strip is 0.6 wide, or 18 of 60 pixels. Starting at -1, -0.3 and 0.4 they cover columns
    // 0 to 17, 21 to 29 and on to 38, and 42 to 59, so the columns 5, 28 and 50 each probe another
    // one.
    const auto draw = [](float left) { glRectf(left, -1, left + 0.6f, 1); };
    draw(-1);
    CLitShaderManager& manager = m_rc->GetShaderManager();
    for (const std::uint32_t flags :
         {LIT_LIGHTING_ON + 0u, LIT_LIGHTING_ON | LIT_LIGHTING_PER_PIXEL}) {
        CLitShaderProgram* const program =
            manager.GetLightingProgram(flags | LitLightFlags(0, LitLightType::LIT_DIRECTIONAL));
        ASSERT_TRUE(program);
        program->Begin();
        draw(flags & LIT_LIGHTING_PER_PIXEL ? 0.4f : -0.3f);
        program->End();
    }
    glDisable(GL_LIGHTING);
    m_rc->PopFrameBuffer();
    const Pixel fixed = GetPixel(scene, 5, 20);
    // Diffuse red gives 0.9 * 0.8 = 0.72, and OpenGL's default ambient light and material add 0.2
    // * 0.2 = 0.04, about 194 of 255 together.
    EXPECT_NEAR(0.72 * 255 + 0.04 * 255, fixed[0], 3);
    for (const int x : {28, 50})
        for (int part = 0; part < 4; ++part)
            EXPECT_NEAR(fixed[std::size_t(part)], GetPixel(scene, x, 20)[std::size_t(part)], 2)
                << x;
}

} // namespace
