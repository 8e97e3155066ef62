/*
 * Checks the renderer's backgrounds, be they plain, gradient, sky or image, and its decorations,
 * by reading back pixels. Tests change the renderer's settings, draw into an off-screen buffer
 * between a push and a pop, and compare single points afterwards, alpha included. The fixture
 * starts every test from the same two colours and keeps the viewport's context current until the
 * test has ended.
 */
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/views/navigation/LitNavigator.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <cmath>

namespace {

/// Draws into a buffer of the viewport's size and looks at the pixels, counted from the top.
class LitRendererBackgroundTest : public ViewportFixture {
protected:
    using Pixel = std::array<int, 4>;

    void SetUp() override {
        ViewportFixture::SetUp();
        // The viewport is shown before its context is asked for, and that context must be current
        // for all drawing and reading that follows.
        Show();
        m_rc = m_viewport->GetRenderContext();
        ASSERT_TRUE(m_rc && m_rc->MakeCurrent());
        GetRenderer().m_background = {.m_color = {200, 220, 240}, .m_footColor = {100, 80, 60}};
    }
    void TearDown() override {
        // Read while the context is still current; it also catches errors left by the calls of the
        // test itself.
        EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
        m_rc->RestoreCurrent();
        ViewportFixture::TearDown();
    }

    CLitRenderer& GetRenderer() { return m_viewport->GetRenderer(); }
    CLitGLFrameBuffer& GetBuffer() { return *m_rc->GetFrameBuffer(LIT_BUFFER_SAVED); }
    // Creates the buffer at the size of the context and without samples, and takes it off again
    // after drawing. A failed assertion ends only this method, so the caller goes on to read
    // pixels.
    template <class Draw>
    void Render(Draw draw) {
        const QSize size = m_rc->GetSize();
        ASSERT_TRUE(GetBuffer().Create(size.width(), size.height(),
                                       LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL));
        ASSERT_TRUE(m_rc->PushFrameBuffer(&GetBuffer(), LIT_ATTACH_COLOR));
        draw();
        m_rc->PopFrameBuffer();
    }
    void RenderBackground() {
        Render([&] { GetRenderer().DrawBackground(false); });
    }
    Pixel GetBufferPixel(int x, int y) {
        std::array<std::uint8_t, 4> pixel{};
        EXPECT_TRUE(GetBuffer().ReadPixelRGBA(x, y, pixel));
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }
    void ExpectNear(const Pixel& expected, int x, int y, int tolerance = 2) {
        const Pixel found = GetBufferPixel(x, y);
        for (std::size_t i = 0; i < 4; ++i)
            EXPECT_NEAR(expected[i], found[i], tolerance)
                << "at " << x << ", " << y << ", channel " << i;
    }

    CLitRC* m_rc = nullptr;
};

TEST_F(LitRendererBackgroundTest, IsOneColorOrAGradient) {
    // Both would limit a clear, the scissor to one pixel and the mask to colour. The full colour
    // at distant points and a depth of 1 show that the renderer lifts them itself.
    glScissor(0, 0, 1, 1);
    glEnable(GL_SCISSOR_TEST); // what a frame leaves behind
    glDepthMask(GL_FALSE);
    RenderBackground();
    ExpectNear({200, 220, 240, 0}, 10, 1, 0);
    ExpectNear({200, 220, 240, 0}, 190, 98, 0);
    EXPECT_EQ(1, GetBuffer().ReadDepthAt(50, 50));

    GetRenderer().m_background.m_bGradient = true;
    RenderBackground();
    ExpectNear({200, 220, 240, 0}, 10, 0);
    // Halfway down, (200 + 100) / 2, (220 + 80) / 2 and (240 + 60) / 2 are all 150.
    ExpectNear({150, 150, 150, 0}, 100, 50);
    ExpectNear({100, 80, 60, 0}, 190, 99);
}

TEST_F(LitRendererBackgroundTest, TheSkyFollowsTheCamera) {
    GetRenderer().m_background.m_bGradient = true;
    GetRenderer().m_background.m_bDynamicGradient = true;
    const sglVec3f up = m_viewport->GetNavigator()->GetVerticalAxisVector();
    const sglVec3f front = m_viewport->GetNavigator()->GetFrontAxis();
    const auto look = [&](const sglVec3f& direction, const sglVec3f& side) {
        CLitFrame frame;
        // The camera looks along its negative z axis.
        frame.SetFromXAndZAxes({}, side, direction * -1.0f);
        m_viewport->GetCamera()->SetFrame(frame);
        RenderBackground();
    };
    const auto expectSky = [&](double share, int y) {
        ExpectNear({int(100 + 100 * share), int(80 + 140 * share), int(60 + 180 * share), 0}, 100,
                   y, 3);
    };
    // The shares are (1 - sin 45°) / 2 = 0.146 and (1 + sin 45°) / 2 = 0.854, as for edges 45
    // degrees below and above the horizon, in two directions at right angles. Looking straight up,
    // both edges are 45 degrees from the zenith and get the same colour.
    for (const sglVec3f& level : {front, front.cross(up)}) {
        look(level, level.cross(up));
        expectSky(0.146, 99);
        expectSky(0.854, 0);
    }
    look(up, front);
    expectSky(0.854, 99);
    expectSky(0.854, 0);
}

TEST_F(LitRendererBackgroundTest, ShowsAnImageAsItFits) {
    // The first row is the lower one: red and green below, blue and yellow above.
    const std::uint8_t pixels[] = {255, 0, 0,   255, 0,   255, 0, 255,
                                   0,   0, 255, 255, 255, 255, 0, 255};
    const LitRef<CLitImage> image = LitMake<CLitImage>();
    image->CreateFromPixels(2, 2, 32, pixels);
    GetRenderer().SetBackgroundImage(image);
    ASSERT_EQ(image, GetRenderer().GetBackgroundImage());
    const Pixel red{255, 0, 0, 255}, yellow{255, 255, 0, 255}, plain{200, 220, 240, 255};

    // Before a mode is set the picture stays square and leaves the sides free; mode 1 stretches it
    // over the whole window. The wide tolerance allows for blending between its four pixels.
    RenderBackground();
    ExpectNear(plain, 20, 90); // beside the square
    ExpectNear(red, 51, 98, 20);
    ExpectNear(yellow, 148, 1, 20);
    GetRenderer().m_background.m_nImageFillMode = 1;
    RenderBackground();
    ExpectNear(red, 1, 98, 20);
    ExpectNear(yellow, 198, 1, 20);
    GetRenderer().m_background.m_nImageFillMode = 2;
    RenderBackground();
    EXPECT_NE(plain, GetBufferPixel(100, 50)) << "all around";
    EXPECT_NE(plain, GetBufferPixel(1, 1));
    for (const int mode : {0, 1, 2}) {
        GetRenderer().m_background.m_nImageFillMode = mode;
        GetRenderer().m_background.m_nAlpha = 0;
        RenderBackground();
        ExpectNear({200, 220, 240, 0}, 100, 10);
    }
    GetRenderer().m_background.m_nImageFillMode = 1;
    GetRenderer().m_background.m_nAlpha = 128;
    for (const bool blurs : {true, false}) {
        GetRenderer().SetMotionBlur(blurs);
        RenderBackground();
        // Half of red over the plain colour: 200 + 55 / 2 is about 228, 220 / 2 is 110 and 240 / 2
        // is 120.
        ExpectNear({228, 110, 120, 128}, 1, 98, 20);
    }
    GetRenderer().SetBackgroundImage(nullptr);
    RenderBackground();
    ExpectNear({200, 220, 240, 0}, 100, 50);
}

TEST_F(LitRendererBackgroundTest, APictureAllAroundIsReadFromLeftToRight) {
    const std::uint8_t pixels[] = {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 0, 0, 0, 255};
    const auto image = LitMake<CLitImage>();
    image->CreateFromPixels(4, 1, 32, pixels);
    GetRenderer().SetBackgroundImage(image);
    GetRenderer().m_background.m_nImageFillMode = 2;
    const sglVec3f up = m_viewport->GetNavigator()->GetVerticalAxisVector();
    // Looking this way puts the seam between the second and third pixel, green and blue, in the
    // middle; a mirrored picture would swap the two sides.
    const sglVec3f middle = up.cross(m_viewport->GetNavigator()->GetUpAxis()) * -1.0f;
    CLitFrame frame;
    frame.SetFromXAndZAxes({}, middle.cross(up), middle * -1.0f);
    m_viewport->GetCamera()->SetFrame(frame);
    RenderBackground();
    const Pixel left = GetBufferPixel(20, 50), right = GetBufferPixel(180, 50);
    EXPECT_GT(left[1], left[2] + 30);
    EXPECT_GT(right[2], right[1] + 30);
}

TEST_F(LitRendererBackgroundTest, MotionBlurStartsWithAWholeBackground) {
    GetRenderer().m_background.m_bGradient = true;
    GetRenderer().SetMotionBlur(true);
    const QSize size = m_rc->GetSize();
    // Drafts have no samples.
    for (const int samples : {8, 0, 8}) {
        SCOPED_TRACE(samples);
        ASSERT_TRUE(GetBuffer().Create(size.width(), size.height(),
                                       LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL, samples));
        for (int frame = 0; frame < 2; ++frame) {
            ASSERT_TRUE(m_rc->PushFrameBuffer(&GetBuffer(), LIT_ATTACH_COLOR));
            GetRenderer().DrawBackground(false);
            m_rc->PopFrameBuffer();
            ExpectNear({150, 150, 150, 0}, 100, 50);
        }
    }
}

TEST_F(LitRendererBackgroundTest, DecorationsKeepToTheirPlaces) {
    const auto drawOnBlack = [&](auto draw) {
        Render([&] {
            // A scissor left on would confine the clear to its rectangle.
            glDisable(GL_SCISSOR_TEST);
            glClearColor(0, 0, 0, 1);
            glClear(GL_COLOR_BUFFER_BIT);
            draw();
        });
    };
    drawOnBlack([&] { GetRenderer().DrawFrameShade(); });
    ExpectNear({235, 233, 237, 255}, 0, 50, 40);
    ExpectNear({0, 0, 0, 255}, 10, 50);
    ExpectNear({0, 0, 0, 255}, 100, 50);

    drawOnBlack([&] { GetRenderer().DrawViewportEdges(); });
    // Edges are expected on the left and at the bottom; the points at the right and top stay
    // black.
    ExpectNear({56, 68, 100, 255}, 1, 50);
    ExpectNear({56, 68, 100, 255}, 50, 98);
    ExpectNear({0, 0, 0, 255}, 198, 50);
    ExpectNear({0, 0, 0, 255}, 50, 1);

    drawOnBlack([&] { GetRenderer().DrawCaption(QStringLiteral("Main Viewport")); });
    ExpectNear({71, 87, 128, 255}, 1, 95, 4);
    ExpectNear({0, 0, 0, 255}, 199, 95, 4);
    ExpectNear({0, 0, 0, 255}, 10, 70);
    int white = 0;
    // The bar has a red of about 71 at its left end and is black at its right, so values above 200
    // are taken for letters.
    for (int x = 5; x < 110; ++x)
        for (int y = 80; y < 100; ++y)
            white += GetBufferPixel(x, y)[0] > 200;
    EXPECT_GT(white, 100) << "the text";
}

} // namespace
