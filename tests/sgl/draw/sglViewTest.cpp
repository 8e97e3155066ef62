/*
 * Renders whole scenes through a view and checks the picture, the order in which things are drawn
 * and the OpenGL state left behind. A test hangs rectangles with their state into the scene, calls
 * render() and reads pixels; x and y from -1 to 1 cover the 100 by 100 picture at any depth. Where
 * single steps matter, updateScene(), cull() and draw() are called in that order. Draw hooks and
 * the multisample switch are globals, so the tests that set them put them back.
 */
#include "sgl/draw/sglView.h"

#include <vector>

#include "sgl/draw/sglOcclusionCull.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglFog.h"
#include "sgl/state/sglHighlight.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglTransparency.h"
#include "sgl/texture/sglTexture2D.h"
#include "tests/sgl/SceneFixture.h"

namespace {

class sglViewTest : public SceneFixture {
protected:
    /// The default material in OpenGL's ambient light alone.
    static constexpr GlPixel kUnlit{10, 10, 10};

    // Without an ambient part, what is seen of the material is its diffuse colour times the cosine
    // of the light's angle.
    static sglRef<sglMaterial> makeMaterial(float red, float green, float blue) {
        auto material = sglMake<sglMaterial>();
        material->setAmbient(0, 0, 0, GL_FRONT_AND_BACK);
        material->setDiffuse(red, green, blue, GL_FRONT_AND_BACK);
        return material;
    }
};

// Red and green overlap in the lower left, where red at depth 2 has to win over green at depth 5,
// which is added later. Blue is nearest and comes last, so neither the order of adding nor its
// reverse would give this picture.
TEST_F(sglViewTest, nearerThingsHideFartherOnesWhateverTheirOrder) {
    add(makeRectangle(-1, -1, 0, 1, -2, {1, 0, 0, 1}));
    add(makeRectangle(-1, -1, 1, 0, -5, {0, 1, 0, 1}));
    add(makeRectangle(-0.5f, -0.5f, 0.5f, 0.5f, -1, {0, 0, 1, 1}));
    render();
    EXPECT_EQ(kRed, pixel(10, 10));
    EXPECT_EQ(kGreen, pixel(90, 10));
    EXPECT_EQ(kBlue, pixel(50, 50));
    EXPECT_EQ(kBlack, pixel(90, 90));
}

TEST_F(sglViewTest, litMaterialsFollowTheAngleOfTheLightUnderAnyScale) {
    auto light = sglMake<sglDirectionalLight>();
    light->setDirection({0, 0, 1});
    scene->addChild(light.get());
    const auto on = sglMake<sglLighting>(true);
    const auto part = makeRectangle(-0.2f, -0.2f, 0.2f, 0.2f, 0, {1, 1, 1, 1});

    // Straight on and small; larger; stretched; turned away by 60 degrees.
    const float half = 0.5f, root = std::sqrt(3.f) / 2;
    // Elements 12 to 14 hold the position, so x = -0.5 lands on pixel 25 and 0.5 on pixel 75. The
    // last matrix turns about the y axis with the cosine 0.5 and the sine 0.87.
    const sglMatrixf places[] = {
        {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -0.5f, -0.5f, -3, 1}},
        {{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0.5f, -0.5f, -3, 1}},
        {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 3, 0, -0.5f, 0.5f, -3, 1}},
        {{half, 0, -root, 0, 0, 1, 0, 0, root, 0, half, 0, 0.5f, 0.5f, -3, 1}},
    };
    const auto material = makeMaterial(1, 0.5f, 0);
    for (const sglMatrixf& place : places) {
        auto transform = sglMake<sglTransform<float>>();
        transform->setMatrix(place);
        scene->addChild(transform.get());
        add(part, {on, material}, transform.get());
    }
    render();
    // The scaled parts must be as bright as the first one, which needs normals brought back to
    // length 1. At 60 degrees the cosine halves the colour, from 255 and 128 to 128 and 64.
    const GlPixel full{255, 128, 0}, slanted{128, 64, 0};
    EXPECT_TRUE(pixel(25, 25).near(full)) << pixel(25, 25);
    EXPECT_TRUE(pixel(75, 25).near(full)) << pixel(75, 25);
    EXPECT_TRUE(pixel(25, 75).near(full)) << pixel(25, 75);
    EXPECT_TRUE(pixel(75, 75).near(slanted)) << pixel(75, 75);
}

TEST_F(sglViewTest, transparentThingsMixBackToFrontOverOpaqueOnes) {
    const auto transparent = sglMake<sglTransparency>(true);
    // Half blue nearest, half green behind it, opaque red last, met in the wrong order.
    add(makeRectangle(-1, -1, 1, 1, -1, {0, 0, 1, 0.5f}), {transparent});
    add(makeRectangle(-1, -1, 1, 1, -2, {0, 1, 0, 0.5f}), {transparent});
    add(makeRectangle(-1, -1, 1, 0, -3, {1, 0, 0, 1}));
    render();
    // Red 1 under half green gives (0.5, 0.5, 0), and half blue over that gives (0.25, 0.25, 0.5),
    // or 64, 64, 128. Mixed the other way round, green would come out stronger than blue. The
    // upper half has no red behind it and starts from black.
    EXPECT_TRUE(pixel(50, 25).near({64, 64, 128})) << pixel(50, 25);
    EXPECT_TRUE(pixel(50, 75).near({0, 64, 128})) << pixel(50, 75);
}

TEST_F(sglViewTest, transparencyCanCoverSamplesInsteadOfBlending) {
    sgl::s_multisample = true;
    add(makeRectangle(-1, -1, 1, 1, -1, {1, 1, 1, 0.5f}), {sglMake<sglTransparency>(true)});
    // Of the 4 samples of a pixel, an alpha of 0.5 covers two. White on two samples and black on
    // the others average to about 128 when the target is read.
    const auto samples = platform::GlTarget::create(kSize, kSize, 4);
    samples->push();
    render();
    const auto found = samples->read()[0];
    samples->pop();
    sgl::s_multisample = false;
    EXPECT_NEAR(128, found[0], 4);
}

TEST_F(sglViewTest, clipPlanesSetBeforeTheDrawCutTheScene) {
    auto transform = sglMake<sglTransform<float>>();
    transform->setMatrix(sglMatrixf::translation({0.5f, 0, 0}));
    scene->addChild(transform.get());
    add(makeRectangle(-1.5f, -1, 0.5f, 1, -1, {1, 0, 0, 1}), {}, transform.get());
    GLdouble rightHalf[] = {1, 0, 0, 0};
    // OpenGL fixes a clip plane with the matrix that is current when it is set. Set before the
    // draw, it cuts at x = 0 of the scene, which is pixel 50. Under the matrix of the rectangle
    // the cut would lie at 0.5. The callback gets a plain pointer, so the array has to last until
    // render() is over.
    view->setPreDrawCallback(
        [](void* plane) {
            glClipPlane(GL_CLIP_PLANE0, static_cast<const GLdouble*>(plane));
            glEnable(GL_CLIP_PLANE0);
        },
        rightHalf);
    render();
    EXPECT_EQ(kBlack, pixel(25, 50));
    EXPECT_EQ(kRed, pixel(75, 50));
}

TEST_F(sglViewTest, fogGrowsWithTheDistance) {
    // Fog grows evenly from 0 to 10. At distance 2 a fifth of the colour is blue, 51 of 255, and
    // at distance 8 it is four fifths, 204. The third rectangle has no fog and must not inherit
    // any from the others.
    const auto fog =
        sglMake<sglFog>(GL_LINEAR, 0.f, 10.f, 1.f, GL_EYE_PLANE_ABSOLUTE_NV, sglVec4f{0, 0, 1, 1});
    add(makeRectangle(-1, -1, 0, 1, -2, {1, 0, 0, 1}), {fog});
    add(makeRectangle(0, -1, 1, 0, -8, {1, 0, 0, 1}), {fog});
    add(makeRectangle(0, 0, 1, 1, -8, {1, 0, 0, 1}));
    render();
    EXPECT_TRUE(pixel(25, 50).near({204, 0, 51})) << pixel(25, 50);
    EXPECT_TRUE(pixel(75, 25).near({51, 0, 204})) << pixel(75, 25);
    EXPECT_EQ(kRed, pixel(75, 75));
}

TEST_F(sglViewTest, overridesHoldWhateverDrawablesAskFor) {
    // The scene has no light, so lighting turns the red into the dark grey of kUnlit. Red can
    // appear only where the override switches lighting off.
    add(makeRectangle(-1, -1, 0, 1, -1, {1, 0, 0, 1}), {sglMake<sglLighting>(true)});
    render();
    EXPECT_TRUE(pixel(25, 50).near(kUnlit)) << pixel(25, 50);

    // The first of a type counts, and the view keeps them.
    view->setOverrideStatelets({sglMake<sglLighting>(false), sglMake<sglLighting>(true)});
    render();
    EXPECT_EQ(kRed, pixel(25, 50));
    view->setOverrideStatelets({});
    render();
    EXPECT_TRUE(pixel(25, 50).near(kUnlit)) << pixel(25, 50);
}

TEST_F(sglViewTest, highlightedThingsGetAWhiteBoxInAnyState) {
    add(makeRectangle(-0.5f, -0.5f, 0.5f, 0.5f, -2, {1, 0, 0, 1}),
        {sglMake<sglHighlight>(true), sglMake<sglLighting>(true), sglMake<sglLineWidth>(5.f)});
    // Lies outside the picture, so neither it nor its box may add white pixels.
    add(makeRectangle(2, 2, 3, 3, -2, {1, 0, 0, 1}), {sglMake<sglHighlight>(true)});
    render();
    // Two edges and more of a square of 50 pixels; the drawable itself covers the others.
    int white = 0;
    for (int x = 0; x < kSize; ++x)
        for (int y = 0; y < kSize; ++y)
            white += pixel(x, y) == kWhite;
    // Two edges of 50 pixels give about 100 and four give at most 204. Edges drawn with the line
    // width of 5 from the drawable's state would go beyond that, and lit ones wouldn't be white.
    EXPECT_GE(white, 95);
    EXPECT_LE(white, 204);
    EXPECT_TRUE(pixel(50, 50).near(kUnlit)) << pixel(50, 50);
}

TEST_F(sglViewTest, stateOfOneDrawableDoesNotReachTheNext) {
    // Seen from behind, as lines and over everything; then two ordinary ones.
    auto turned = sglMake<sglTransform<float>>();
    // Half a turn about the y axis, so the viewer sees the back of the rectangle. Its left side
    // appears on the right.
    turned->setMatrix({{-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, -4, 1}});
    scene->addChild(turned.get());
    add(makeRectangle(-1, -1, 1, 1, 0, {0, 0, 1, 1}),
        {sglMake<sglCullMode>(sglCullMode::eOFF), sglMake<sglPolyBackStyle>(sglPolyStyle::eLINE),
         sglMake<sglDepthTest>(GL_ALWAYS), sglMake<sglBlending>(GL_ONE, GL_ONE, true)},
        turned.get());
    add(makeRectangle(-1, -1, 0, 1, -1, {1, 0, 0, 1}));
    auto back = sglMake<sglTransform<float>>();
    back->setMatrix({{-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, -4, 1}});
    scene->addChild(back.get());
    add(makeRectangle(-1, -1, 0, 1, 0, {0, 1, 0, 1}), {}, back.get());
    render();
    // Blending left on would add blue to the red wherever the two meet, and lines left on would
    // keep this pixel from being filled. The green one shows its back on the right half and would
    // appear at (75, 40) if culling were still off. Both pixels lie away from the edges and
    // diagonals of the rectangles.
    EXPECT_EQ(kRed, pixel(25, 40));
    EXPECT_EQ(kBlack, pixel(75, 40)) << "faces turned away are left out";
}

TEST_F(sglViewTest, smoothLinesBlendWithWhatLiesBehindThem) {
    auto line = sglMake<sglLineSet>();
    line->setNumPrimitives(1);
    // The line is sloped so that it covers many pixels only in part.
    line->setVertices(data<sglVec3f>({{-1, -0.9f, -1}, {1, 0.7f, -1}}));
    line->setColors(SGL_OVERALL, data<sglVec4f>({{1, 1, 1, 1}}));
    const sglRef<sglAntiAliasLine> smooth = sglMake<sglAntiAliasLine>(true);
    add(line, {smooth});
    add(makeRectangle(-1, -1, 1, 1, -2, {1, 0, 0, 1}));
    render();
    int mixed = 0;
    for (int x = 0; x < kSize; ++x)
        for (int y = 0; y < kSize; ++y) {
            const GlPixel found = pixel(x, y);
            // Full red with some green is white mixed into the rectangle behind. The line is added
            // first, but if it were also drawn first it would mix with black and its red would
            // fall below 255.
            mixed += found.red == 255 && found.green > 10 && found.green < 245;
        }
    EXPECT_GT(mixed, 50);
}

TEST_F(sglViewTest, boxesThatNobodySeesAreNotDrawn) {
    const auto tested = sglMake<sglOcclusionCull>(true);
    std::vector<void*> drawn;
    int hidden = 0, shown = 1, front = 2;
    // The addresses of the three numbers serve as names for the drawables; their values aren't
    // read. The front covers everything up to y = 0.6, so the first box is hidden completely and
    // the second still shows above that.
    add(makeRectangle(-0.5f, -0.5f, 0.5f, 0.5f, -5, {0, 1, 0, 1}), {tested})->setOwner(&hidden);
    add(makeRectangle(-0.5f, 0.5f, 0.5f, 1, -5, {0, 1, 0, 1}), {tested})->setOwner(&shown);
    add(makeRectangle(-1, -1, 1, 0.6f, -1, {1, 0, 0, 1}), {tested})->setOwner(&front);
    sgl::s_post_draw_hook = [](void* list, void* owner) {
        static_cast<std::vector<void*>*>(list)->push_back(owner);
    };
    sgl::s_post_draw_hook_data = &drawn;
    render();
    // The list is a local variable, so the hook must not outlive this function.
    sgl::s_post_draw_hook = nullptr;
    // The front is added last but has to be drawn first, since the others can be tested only
    // against what is already in the depth buffer.
    EXPECT_EQ((std::vector<void*>{&front, &shown}), drawn);
    EXPECT_EQ(kGreen, pixel(50, 90));
    sglFrameStats stats;
    view->getCull().getPool().accumulateStatistics(stats);
    EXPECT_EQ(1, stats.occludedSets);
}

TEST_F(sglViewTest, anEmptyPassLeavesOpenGLAsItWas) {
    add(makeRectangle(5, 5, 6, 6, -1, {1, 0, 0, 1}));
    // State that differs from OpenGL's defaults, set before a pass whose one rectangle lies
    // outside the picture. Any setup or cleanup done for nothing would show in these values.
    glEnable(GL_LIGHT3);
    glDisable(GL_DEPTH_TEST);
    glColor3f(0.25f, 0.5f, 0.75f);
    render();
    EXPECT_TRUE(glIsEnabled(GL_LIGHT3));
    EXPECT_FALSE(glIsEnabled(GL_DEPTH_TEST));
    GLfloat color[4];
    glGetFloatv(GL_CURRENT_COLOR, color);
    EXPECT_EQ(0.75f, color[2]);
    EXPECT_EQ(0, drawnPixels());
}

TEST_F(sglViewTest, countsFramesAndReportsPendingErrors) {
    EXPECT_EQ(0, scene->getFrame().frameNumber);
    render();
    render();
    EXPECT_EQ(2, scene->getFrame().frameNumber);

    // GL_TRUE is no capability, so this raises GL_INVALID_ENUM, which is 0x500. Two draws follow
    // but one line is expected, because reading an error clears it.
    glEnable(GL_TRUE);
    testing::internal::CaptureStderr();
    view->draw();
    view->draw();
    EXPECT_EQ("glGetError() = 0x500\n", testing::internal::GetCapturedStderr());

    // Without a view platform, render() must not advance the frame count.
    view->setViewPlatform(nullptr);
    render();
    EXPECT_EQ(2, scene->getFrame().frameNumber);
}

TEST_F(sglViewTest, leavesNothingInOpenGLWhenSceneAndContextAreGone) {
    // Counts display lists, textures and buffers together, as seen from the context that is
    // current at the call.
    const auto countNames = [] {
        const auto isBuffer =
            reinterpret_cast<GLboolean (*)(GLuint)>(platform::glFunction("glIsBuffer"));
        int count = 0;
        for (GLuint name = 1; name < 5000; ++name)
            count += (glIsList(name) != 0) + (glIsTexture(name) != 0) + (isBuffer(name) != 0);
        return count;
    };
    scene->nextFrame();
    const int before = countNames();
    {
        // The guard is declared after the context and therefore goes first, so the context is no
        // longer current through it when it is destroyed. The texture goes before both.
        const auto other = platform::GlContext::offscreen();
        const platform::GlCurrent current(other.get());
        const auto texture = sglMake<sglTexture2D>();
        // 16 pixels of 4 bytes each fill the 4 by 4 image in RGBA.
        ASSERT_TRUE(texture->setImage(sglMake<sglFreeableDataPtr>(std::calloc(16, 4)), GL_RGBA,
                                      GL_UNSIGNED_BYTE, 4, 4));
        for (int i = 0; i < 20; ++i)
            add(makeRectangle(-1, -1, 1, 1, -1, {1, 0, 0, 1}), {texture});
        view->updateScene();
        view->cull();
        view->draw();
        EXPECT_GT(countNames(), before);
        // Takes the drawables out while the second context is still current. What they had there
        // must not remain after the render() below, which runs in the fixture's context on an
        // empty scene.
        while (scene->getNumChildren())
            scene->removeChildAt(0);
    }
    render();
    EXPECT_EQ(before, countNames());
}

TEST_F(sglViewTest, showsTheFrameRate) {
    // Nothing is added to the scene, so any pixel drawn comes from the overlay.
    view->setFrameRateOverlay(true);
    render();
    EXPECT_GT(drawnPixels(), 50);
}

} // namespace
