/*
 * Captures the viewport as images larger or smaller than the window and compares them with
 * enlarged frames, with the window or with single pixels whose place follows from the scene. A
 * test builds its scene with the fixture's AddBox and AddMesh, brings it up with Redraw and calls
 * Capture, which hands the shared m_settings, a bit depth and a region to the viewport. What a
 * test sets in m_settings also holds for its later captures. Grab without a redraw shows whether a
 * capture has disturbed the window. Preferences outlive a test, so whoever changes one sets it
 * again.
 */
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/images/LitImageSize.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitImage.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Input.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglLineStipple.h"
#include "tests/engine/passes/PassesFixture.h"
#include "tests/engine/scene/SlowMesh.h"
#include "tests/engine/viewport/EnlargedFrame.h"
#include "tests/support/ScriptedPrompts.h"

#include <QImageReader>
#include <QProcess>
#include <QTemporaryDir>

namespace {

// The rectangle is in window pixels, whatever the viewport, and may reach beyond the window on any
// side.
struct FixedRegion : LitIImageRegion {
    explicit FixedRegion(const QRectF& rect) : m_rect(rect) {}
    QRectF GetImageRect(const CLitViewport&) const override { return m_rect; }
    QRectF m_rect;
};

class LitViewportImagesTest : public PassesFixture {
protected:
    // The request only points to the region, a local that has to live until CaptureImage returns.
    // The width counts pixels of the image, and its height follows from the region: 100 by 100
    // window pixels at width 400 give 400 by 400. A capture without a result becomes a null
    // QImage, so tests can check for it with isNull.
    QImage Capture(int width, int bits = 24, const QRectF& rect = {0, 0, WIDTH, HEIGHT}) {
        m_settings->SetHiResolutionSizeX(width);
        const FixedRegion region(rect);
        const auto image = m_viewport->CaptureImage(
            {.m_pSettings = &*m_settings, .m_nBitsPerPixel = bits, .m_pRegion = &region});
        return image ? image->ToImage() : QImage();
    }

    /// Short strokes, whose ends lie near the edges of all tiles.
    sglRef<sglLineStripSet> MakeWideZigzag() {
        // The 61 points run from x = -1.5 to 1.5 in steps of 0.05, which is 2.5 window pixels,
        // while y climbs through seven levels from -0.6 to 0.6 and drops back.
        std::vector<sglVec3f> points;
        for (int i = 0; i <= 60; ++i)
            points.push_back({float(i) / 20 - 1.5f, float(i % 7) / 5 - 0.6f, 0.5f});
        const auto line = sglMake<sglLineStripSet>();
        line->setNumPrimitives(1);
        // One strip takes all the points, so its length must agree with the vertex array.
        line->setStripLengths(MakeArray<std::uint32_t>({std::uint32_t(points.size())}));
        line->setVertices(MakeArray(points));
        PaintLines(*line, {255, 0, 0});
        line->setStatelets(0, {LightingStatelet(false), LineWidthStatelet(3)});
        return line;
    }

    LitValue<CLitImageProperties> m_settings;
};

class LitViewportImagesInWindowTest : public LitViewportImagesTest {
    void SetUp() override {
        // The preference has to be off while the base set-up makes the viewport, for the test
        // needs a context without frame buffers. It is on again before the test body runs.
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(false);
        LitViewportImagesTest::SetUp();
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(true);
    }
};

} // namespace

TEST(LitImageSize, DerivesWhatTheSettingsLeaveOpen) {
    const struct {
        // With 0 the pixels are worked out: 210 mm at 300 dots per inch are 210 / 25.4 * 300 =
        // 2480. With 2 and no paper it is the millimetres: 1280 / 300 * 25.4 = 108.37. A kept
        // proportion of 2 then halves the width to get the height, as in 2480 by 1240.
        std::uint32_t derived;
        bool keepByHeight, keepByWidth, paper;
        QSize pixels;
        double widthMm;
    } cases[] = {
        {1, true, true, false, {1280, 640}, 210},   {1, false, true, false, {2048, 1024}, 594},
        {0, true, false, false, {2480, 1240}, 210}, {2, false, false, false, {1280, 1024}, 108.37},
        {2, true, false, true, {1280, 640}, 297},   {0, false, false, true, {3508, 2480}, 297},
    };
    for (const auto& each : cases) {
        LitValue<CLitImageProperties> settings;
        settings->SetHiResolutionSlaveParameter(each.derived);
        settings->SetHiResolutionKARY(each.keepByHeight);
        settings->SetHiResolutionKARX(each.keepByWidth);
        settings->SetHiResolutionUseDocPaper(each.paper);
        const LitImageSize size(*settings, 2, {297, 210});
        // The distance from the start of the array is the row number, which tells the failing
        // case.
        EXPECT_EQ(each.pixels, size.m_pixels) << &each - cases;
        EXPECT_NEAR(each.widthMm, size.m_millimeters.width(), 0.01) << &each - cases;

        // Finer, not larger on paper.
        const LitImageSize fine(*settings, 2, {297, 210}, 4);
        // Rounding may come before or after the factor: 210 mm at 1200 dots per inch are 9921
        // pixels, but 4 * 2480 is 9920. Hence the tolerance of 2.
        EXPECT_NEAR(4 * size.m_pixels.width(), fine.m_pixels.width(), 2) << &each - cases;
        EXPECT_EQ(1200, fine.m_resolution.width()) << &each - cases;
        EXPECT_NEAR(each.widthMm, fine.m_millimeters.width(), 0.01) << &each - cases;
    }
}

TEST_F(LitViewportImagesTest, TilesMatchOneLargeFrameAndLeaveTheWindowAsItWas) {
    AddBox({-1, -0.7f, -1}, {0.3f, 0.2f, 0});
    AddMesh(MakeWideZigzag());
    GetRenderer().m_background.m_bGradient = true;
    for (const bool perspective : {false, true}) {
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetPerspectiveMode(perspective);
        camera.SetFieldOfView(0.25, 1, 1, {});
        // The reference is a single frame drawn five times as large. The window is redrawn after
        // it, so that the last comparison is with an ordinary frame.
        const QImage whole = test::DrawEnlarged(*m_viewport, 5);
        const QImage window = Redraw();

        const QImage tiled = Capture(5 * WIDTH);
        ASSERT_EQ(whole.size(), tiled.size());
        // A few pixels at edges may be rounded differently from tile to tile. A shifted tile, or a
        // gradient that starts anew in each, would change far more than 200.
        EXPECT_LT(test::CountDifferentPixels(whole, tiled), 200) << perspective;
        EXPECT_EQ(window, Grab());
    }
}

TEST_F(LitViewportImagesTest, EdgesAreSmoothWithEitherMethodWhateverTheScreenHas) {
    AddMesh(MakeLitTriangle());
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const std::uint32_t samples = preferences.GetHardwareSupportMSAA();
    // Without multisampling the window has hard edges, so any smoothness in an image comes from
    // the capture itself.
    preferences.SetHardwareSupportMSAA(0);
    const QImage window = Redraw();
    // Counts the pixels whose red lies strictly between 20 and 120, neither background nor fully
    // lit surface. Hard edges leave almost none of them, smooth ones a seam along the triangle.
    const auto countMixed = [&](bool smooth, std::uint32_t method) {
        m_settings->SetHiResolutionAA(smooth);
        m_settings->SetHiResolutionAAType(method);
        const QImage image = Capture(2 * WIDTH);
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                count += qRed(image.pixel(x, y)) > 20 && qRed(image.pixel(x, y)) < 120;
        return count;
    };
    EXPECT_LT(countMixed(false, 0), 10);
    for (const std::uint32_t method : {LIT_ANTI_ALIASING_SMOOTH, LIT_ANTI_ALIASING_FRAMES})
        EXPECT_GT(countMixed(true, method), 50) << method;
    // The smoothing must not stay behind in the renderer: the next window frame is as hard as the
    // first.
    EXPECT_EQ(Redraw(), window);
    preferences.SetHardwareSupportMSAA(samples);
}

TEST_F(LitViewportImagesTest, SmoothImagesShowWhatOnlyTheBestPictureHas) {
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetPerspectiveMode(true);
    camera.SetFieldOfView(0.25, 1, 1, {});
    AddBox({-1, -0.7f, -6}, {0.3f, 0.2f, -5});
    m_settings->SetHiResolutionAA(true);
    // The size is set before both captures and only the switch changes between them, so a
    // difference can come from nothing but the depth of field.
    GetRenderer().m_effects.m_fDepthOfFieldSize = 0.1f;
    const QImage sharp = Capture(2 * WIDTH);
    GetRenderer().m_effects.m_bDepthOfField = true;
    EXPECT_GT(test::CountDifferentPixels(sharp, Capture(2 * WIDTH)), 100);
}

TEST_F(LitViewportImagesTest, MotionBlurShowsFramesOfTheWindowAloneAndChangesNoOpacity) {
    const auto solid = AddBox({-1.5f, -0.5f, -1}, {-0.5f, 0.5f, 0});
    const auto clear = AddBox({0.5f, -0.5f, -1}, {1.5f, 0.5f, 0});
    clear->UpdateRenderStates(CLitMaterial(CLitColor(255, 0, 0, 100)));
    const auto elsewhere = AddBox({-0.2f, -0.5f, -1}, {0.2f, 0.5f, 0});
    // At 50 pixels to a unit around (100, 50), these are the middles of the three boxes, whose x
    // centres are -1, 1 and 0. Green tells them from the white background, since both grey and
    // translucent red lower it.
    const QPoint onSolid(50, 50), onClear(150, 50), between(100, 50);
    CLitRenderer::Background& background = GetRenderer().m_background;
    background.m_bGradient = true;
    background.m_color = background.m_footColor = CLitColor(255, 255, 255);
    GetRenderer().SetMotionBlur(true);
    const auto show = [&](const LitRef<CLitActorMesh>& part, bool on) {
        GetManager().SetActorVisibilityMode(part.get(), on ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
    };
    show(elsewhere, false);
    const QColor seenThrough = Redraw().pixelColor(onClear);
    // Several equal frames give the blur a chance to add up. If each were laid over the last, the
    // translucent box would grow denser and its green would fall below the first reading.
    for (int frame = 0; frame < 5; ++frame)
        Redraw();
    show(elsewhere, true);
    // Both the picture read here and the capture below are made while the middle box is shown. If
    // either entered the trail, the box would still darken the window after it is hidden.
    ASSERT_TRUE(m_viewport->ReadPicture());
    EXPECT_LT(Capture(2 * WIDTH).pixelColor(2 * between).green(), 200);
    show(elsewhere, false);
    const QImage still = Redraw();
    EXPECT_NEAR(seenThrough.green(), still.pixelColor(onClear).green(), 3);
    EXPECT_GT(still.pixelColor(between).green(), 250);
    show(solid, false);
    // A single frame without the box must still carry a trace of it. The trail then has to fade by
    // itself, as the test asks for no further frames.
    m_viewport->Draw();
    EXPECT_LT(Grab().pixelColor(onSolid).green(), 200) << "the trail";
    EXPECT_TRUE(waitFor([&] { return Grab().pixelColor(onSolid).green() > 250; })) << "at rest";
}

TEST_F(LitViewportImagesTest, PartsHaveTheirEdgesAlsoRightAfterTheModeIsChosen) {
    for (const std::int32_t mode : {LIT_RENDER_SMOOTH_OUTLINE, LIT_RENDER_CUSTOM}) {
        // The second box begins at 0.2, clear of the first, which ends at -0.2. A new part in each
        // round means that its edges are not there yet when the mode is chosen.
        const float left = mode == LIT_RENDER_CUSTOM ? 0.2f : -1;
        const auto box = AddBox({left, -0.7f, -1}, {left + 0.8f, 0.2f, 0});
        box->ApplyRendering(LIT_RENDERING_SMOOTH_OUTLINE);
        GetScene().UpdateScene();
        const QImage plain = Capture(WIDTH);
        GetRenderer().ApplyRenderMode(mode);
        // Taken at once, while the edges may still be in the making. It has to equal the capture
        // made after the worker has finished, so an image may not go out with edges missing.
        const QImage image = Capture(WIDTH);
        EXPECT_NE(plain, image) << mode;
        EXPECT_TRUE(waitFor([&] { return !GetScene().GetOutlineThread(); }));
        runEvents(1); // The worker hands them over.
        EXPECT_EQ(Capture(WIDTH), image) << mode;
        GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
    }
}

TEST_F(LitViewportImagesTest, AnImageAwaitsAllEdgesUnlessEscapeIsPressed) {
    m_window.requestActivate();
    // The key press below goes to the active window, so the test can't go on before this one is
    // active.
    ASSERT_TRUE(waitFor([this] { return m_window.isActive(); }));
    const auto slow = LitMake<SlowMesh>(m_core.get());
    slow->SetGeode(MakeGeode({MakeTriangle()}).get());
    GetRoot().AddChild(slow.get());
    GetScene().AddActor(slow.get());
    GetManager().AddActorToVisibilitySet(slow.get());
    GetScene().UpdateScene();
    // Holding the gate keeps the worker inside the slow mesh. It has to be taken before the mode
    // is applied, since that starts the worker.
    std::unique_lock gate(SlowMesh::s_gate);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    ASSERT_TRUE(GetScene().GetOutlineThread());
    // The call returns when the key has been sent, so Escape is already waiting when the capture
    // starts. Without it the capture would wait for a worker that can't finish while this thread
    // holds the gate.
    QProcess::execute("xdotool", {"key", "Escape"});
    EXPECT_TRUE(Capture(WIDTH).isNull());
    // A leftover Escape would break off the next capture as well.
    platform::discardWaitingInput();

    // Unknown to the worker that is at work.
    AddBox({-1, -0.7f, -1}, {-0.2f, 0.2f, 0});
    gate.unlock();
    const QImage image = Capture(WIDTH);
    EXPECT_TRUE(waitFor([&] { return !GetScene().GetOutlineThread(); }));
    runEvents(1);
    EXPECT_EQ(Capture(WIDTH), image);
}

TEST_F(LitViewportImagesTest, RegionFillsTheImageWhateverItsSize) {
    AddBox({-1, 0, -1}, {0, 1, 0}); // the upper left quarter of the region
    Redraw();
    for (const int side : {400, 40}) {
        // The region covers window columns 50 to 150 and rows 0 to 100. The box takes columns 50
        // to 100 and rows 0 to 50 of it, so its edges fall on half the side at either size,
        // enlarged four times or shrunk to 0.4.
        const QImage image = Capture(side, 24, {50, 0, 100, 100});
        ASSERT_EQ(QSize(side, side), image.size());
        const int half = side / 2;
        EXPECT_GT(qGray(image.pixel(half - 2, half - 2)), 40);
        EXPECT_EQ(0, qGray(image.pixel(half + 1, half - 2)));
        EXPECT_EQ(0, qGray(image.pixel(half - 2, half + 1)));
    }
}

TEST_F(LitViewportImagesTest, LinesOfASmallImageAreAsWideAcrossAsUpright) {
    const auto cross = sglMake<sglLineStripSet>();
    cross->setNumPrimitives(2);
    cross->setStripLengths(MakeArray<std::uint32_t>({2, 2}));
    cross->setVertices(
        MakeArray<sglVec3f>({{-1.5f, 0, 0}, {1.5f, 0, 0}, {0, -1.5f, 0}, {0, 1.5f, 0}}));
    PaintLines(*cross, {255, 0, 0});
    cross->setStatelets(0, {LightingStatelet(false), LineWidthStatelet(8)});
    AddMesh(cross);
    Redraw();
    // The region is higher than the window.
    const QImage image = Capture(90, 24, {0, -50, 200, 200});
    ASSERT_EQ(QSize(90, 90), image.size());
    int upright = 0, across = 0;
    for (int i = 0; i < 90; ++i) {
        // The scale is 90 / 200 = 0.45, so a line of 8 pixels becomes 3.6 wide. Row 20 lies at 20
        // / 0.45 - 50, about -6, above the window but still on the upright stroke, which reaches
        // up to -25.
        upright += qRed(image.pixel(i, 20)) > 128;
        across += qRed(image.pixel(20, i)) > 128;
    }
    EXPECT_NEAR(4, upright, 1);
    EXPECT_NEAR(4, across, 1);
}

TEST_F(LitViewportImagesTest, DashesAreLongerInALargerImage) {
    const auto line = sglMake<sglLineStripSet>();
    line->setNumPrimitives(1);
    line->setStripLengths(MakeArray<std::uint32_t>({2}));
    line->setVertices(MakeArray<sglVec3f>({{-1.5f, 0, 0}, {1.5f, 0, 0}}));
    PaintLines(*line, {255, 0, 0});
    line->setStatelets(
        0, {LightingStatelet(false), LineWidthStatelet(3), sglMake<sglLineStipple>(0x00FF)});
    AddMesh(line);
    Redraw();
    // Counts where the middle row turns from dark to red, once for each dash. It starts at x = 1
    // because it looks at the pixel to the left.
    const auto countDashes = [&](int scale) {
        const QImage image = Capture(scale * WIDTH);
        int count = 0;
        for (int x = 1; x < image.width(); ++x)
            count += qRed(image.pixel(x, image.height() / 2)) > 128 &&
                     qRed(image.pixel(x - 1, image.height() / 2)) <= 128;
        return count;
    };
    const int count = countDashes(1);
    EXPECT_GT(count, 5);
    // At one pixel to a bit the pattern repeats after 16 pixels, which gives about 9 dashes on 150
    // pixels. Unscaled dashes would number about 37 on the 600 pixels of the larger image.
    EXPECT_NEAR(countDashes(4), count, 4) << "tiles may divide some";
}

TEST_F(LitViewportImagesTest, ThereIsMoreOfTheSceneBeyondTheWindow) {
    // The box lies at window columns -50 to -25. In an image that starts at -WIDTH these are
    // columns 150 to 175, and WIDTH - 40 = 160 is among them.
    AddBox({-3, -0.2f, -1}, {-2.5f, 0.2f, 0});
    GetRenderer().m_background.m_color = CLitColor(0, 0, 200);
    GetRenderer().m_background.m_footColor = CLitColor(0, 0, 100);
    GetRenderer().m_background.m_bGradient = true;
    Redraw();
    // As wide again on both sides.
    const QImage image = Capture(3 * WIDTH, 24, {-WIDTH, 0, 3 * WIDTH, HEIGHT});
    EXPECT_GT(qRed(image.pixel(WIDTH - 40, HEIGHT / 2)), 40);
    // The gradient runs from top to bottom only, so a row has one colour from the far left to the
    // far right, also outside the window.
    for (const int x : {2, 3 * WIDTH - 3})
        EXPECT_EQ(image.pixel(x, 20), image.pixel(3 * WIDTH / 2, 20)) << x;
}

TEST_F(LitViewportImagesTest, TheBackgroundShinesThroughWhatIsFaint) {
    GetRenderer().m_background.m_bGradient = true;
    // Like the ground and its shadow: without depth.
    const auto veil = MakeLitTriangle();
    // The first statelet is borrowed from a triangle with an opacity of 0.2, and the depth mask
    // keeps the veil from writing depth. Coverage therefore can't be told from depth alone.
    veil->setStatelets(0, {MakeTriangle(0, 1, 0.2f)->getStateSet(0)->getStatelets().get().front(),
                           TransparencyStatelet(), sglMake<sglDepthMask>(false)});
    AddMesh(veil);
    AddBox({-1, -0.7f, -1}, {-0.3f, 0.2f, 0});
    Redraw();
    const QImage image = Capture(2 * WIDTH, 32);
    // Halved, the three places are window pixels (10, 10) with nothing on it, (70, 60) on the box
    // and (110, 40) on the veil alone.
    EXPECT_EQ(0, qAlpha(image.pixel(20, 20)));
    EXPECT_EQ(255, qAlpha(image.pixel(140, 120)));
    const QColor faint = image.pixelColor(220, 80);
    EXPECT_NEAR(0.2 * 255, faint.alpha(), 2);
    // Nothing of the background has got into it.
    EXPECT_GT(faint.red(), 200);
    EXPECT_LT(faint.green() + faint.blue(), 20);

    const auto picture = LitMake<CLitImage>();
    const std::uint8_t blue[] = {0, 0, 255, 255};
    picture->CreateFromPixels(1, 1, 32, blue);
    GetRenderer().SetBackgroundImage(picture);
    GetRenderer().m_background.m_nImageFillMode = 1;
    // qRgb has an alpha of 255, so this also demands that a background picture is opaque in a
    // transparent image. The setting below is what leaves it out.
    EXPECT_EQ(qRgb(0, 0, 255), Capture(2 * WIDTH, 32).pixel(20, 20));
    m_settings->SetHiResolutionBG(true);
    EXPECT_EQ(0, qAlpha(Capture(2 * WIDTH, 32).pixel(20, 20)));
}

TEST_F(LitViewportImagesInWindowTest, TilesAreReadFromTheWindowWithoutFrameBuffers) {
    ASSERT_FALSE(m_viewport->GetRenderContext()->UsesFrameBuffers());
    AddBox({-1, 0, -1}, {0, 0.5f, 0});
    const QImage window = Redraw();
    const QImage image = Capture(3 * WIDTH, 32);
    // The box ends at x = 0 and y = 0, window pixel (100, 50), which is (300, 150) in the tripled
    // image. The two places lie closely on either side of its right edge.
    EXPECT_GT(qGray(image.pixel(298, 148)), 40);
    EXPECT_EQ(qRgb(0, 0, 0), image.pixel(301, 148));
    EXPECT_EQ(window, Grab());
}

TEST_F(LitViewportImagesTest, SavedBitmapHasTheProfilesSizeAndFailuresAreTold) {
    const QTemporaryDir folder;
    ScriptedPrompts prompts;
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // The command takes its settings from the current profile of the core, not from m_settings.
    CLitImageProperties& profile = *m_core->GetImageManager()->GetCurrentProfile();
    profile.SetHiResolutionSizeX(300);
    GetRenderer().m_background.m_bGradient = true;
    ASSERT_TRUE(commands.SaveHighResolutionImage(folder.filePath("view.bmp")));
    const QImage saved(folder.filePath("view.bmp"));
    EXPECT_EQ(300, saved.width());
    // 300 dots per inch are 300 / 0.0254 = 11811 dots per metre.
    EXPECT_EQ(11811, saved.dotsPerMeterX());
    EXPECT_FALSE(saved.hasAlphaChannel());
    // Photos have no transparency that could stand for the background.
    const QRgb background = saved.pixel(5, 5);
    ASSERT_NE(qRgb(0, 0, 0), background);
    for (const char* name : {"view.jpg", "view.JPE"}) {
        ASSERT_TRUE(commands.SaveHighResolutionImage(folder.filePath(name)));
        // The format is named so that reading doesn't depend on the ending. The tolerance of 8
        // allows for the loss of JPEG compression.
        QImageReader photo(folder.filePath(name), "jpg");
        EXPECT_NEAR(qGreen(background), qGreen(photo.read().pixel(5, 5)), 8) << name;
    }

    EXPECT_FALSE(commands.SaveHighResolutionImage(folder.filePath("view.unknown")));
    // Zero and negative widths make no image. The last one still fits an int, but a row of it
    // would take 8 billion bytes at four bytes a pixel.
    for (const int width : {0, -5, 900'000, 2'000'000'000}) {
        profile.SetHiResolutionSizeX(width);
        EXPECT_FALSE(commands.SaveHighResolutionImage(folder.filePath("view.png"))) << width;
    }
    // One message for the unknown ending and four for the widths; the three successful saves have
    // told nothing.
    ASSERT_EQ(5, prompts.texts.size());
    EXPECT_EQ("Can't save high resolution image !", prompts.texts.front());
    EXPECT_EQ("Can't create high resolution image !", prompts.texts.back());
    // With a valid width again, the image can be made and the missing folder is what fails.
    profile.SetHiResolutionSizeX(300);
    EXPECT_FALSE(commands.SaveHighResolutionImage(folder.filePath("missing/view.png")));
    EXPECT_TRUE(prompts.texts.back().contains("There is no folder"));
}
