/*
 * Draws the showcase in a real player window and compares pictures of it by counting pixels or
 * bytes that differ. SetUp builds the document, shows the window and waits for the first painting
 * before it zooms. Look reads the scene's frame buffer after a full redraw, while Render makes an
 * image apart from the window. The tests change the document, the renderer or the preferences
 * between two pictures, and allow a small count of differences instead of demanding equal images.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/passes/images/LitRendererHighResolution.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/DocumentState.h"
#include "tests/support/RealInput.h"

#include <QPainter>

#include <algorithm>

// How the showcase looks where only a document with every kind of object shows a difference: its
// annotations in each render mode, its sections in the ground's mirror.

namespace {

/// The showcase in a window of the player.
class ShowcasePicturesTest : public testing::Test {
protected:
    using Pixels = std::vector<std::uint8_t>;

    // The order matters: the window gets its document before Create, and ZoomAll waits until the
    // viewport has painted once. A failed ASSERT in here makes the test framework skip the body of
    // the test.
    void SetUp() override {
        MakeShowcase(*m_core, m_folder.path());
        m_core->GetSceneManager()->UpdateScene();
        m_window.SetVornic(m_core.get());
        ASSERT_TRUE(m_window.Create());
        m_window.resize(800, 600);
        m_window.show();
        m_window.ShowDocument();
        ASSERT_TRUE(waitFor([&] { return m_window.GetViewport()->WasPainted(); }));
        CLitViewport& viewport = *m_window.GetViewport();
        viewport.GetNavigator()->ZoomAll(*viewport.GetCamera());
    }

    // Returns the first group with this display name, or nullptr when there is none, which callers
    // have to check.
    CLitActor* Find(QStringView name) const {
        for (CLitAssyNode* const node : same::ListNodes(*m_core))
            if (CLitKAssyGroup* const group = node->AsKGroup();
                group && group->GetDisplayName() == name)
                return group->AsActor();
        return nullptr;
    }
    // Redraws at once, then reads four bytes for each pixel. The context has to be current for the
    // reading, and it is held so by the local object until the return.
    Pixels Look() {
        CLitViewport& viewport = *m_window.GetViewport();
        viewport.RedrawNow(LIT_REDRAW_FULL);
        const LitCurrentRC current(viewport.GetRenderContext());
        return viewport.GetRenderContext()
            ->GetFrameBuffer(LIT_BUFFER_SCENE)
            ->ReadPixels(LIT_ATTACH_COLOR, 4);
    }
    /// An image on white, or with 32 bits a pixel on nothing.
    QImage Render(int bitsPerPixel) {
        // The image has the size of the viewport. When the renderer returns none, the result is a
        // null QImage.
        CLitViewport& viewport = *m_window.GetViewport();
        LitValue<CLitImageProperties> settings;
        settings->SetHiResolutionBG(true);
        const QSize size = viewport.GetSize();
        const auto image = CLitRendererHighResolution(viewport, QRectF({}, size))
                               .Render(size, *settings, bitsPerPixel);
        return image ? image->ToImage() : QImage();
    }

    const QTemporaryDir m_folder;
    const LitRef<CLitVornic> m_core = MakeDocument();
    // Declared last and so destroyed first, before the document whose plain pointer it was given.
    CLitOGLWnd m_window;
};

} // namespace

TEST_F(ShowcasePicturesTest, annotations_and_wires_have_their_colours_in_every_mode) {
    CLitViewportManager& manager = *m_core->GetViewportManager();
    // From afar, labels cover most of the rest.
    for (CLitActor* const actor : m_core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (dynamic_cast<CLitText*>(actor)) manager.SetActorVisibilityMode(actor, LIT_MODE_HIDDEN);
    // Both are red.
    for (const QStringView name : {u"Arrow 1", u"Coil"}) {
        CLitActor* const actor = Find(name);
        ASSERT_TRUE(actor);
        // Both pictures of a pass are made in the same mode, and the actor is shown again at the
        // end, so the next mode starts from the same scene.
        for (std::int32_t mode = LIT_RENDER_SMOOTH; mode <= LIT_RENDER_CUSTOM; ++mode) {
            // Only the corners of its faces are drawn.
            if (mode == LIT_RENDER_POINTS) continue;
            m_window.GetViewport()->GetRenderer().ApplyRenderMode(mode);
            const Pixels with = Look();
            manager.SetActorVisibilityMode(actor, LIT_MODE_HIDDEN);
            const Pixels without = Look();
            manager.SetActorVisibilityMode(actor, LIT_MODE_SHOWN);
            ASSERT_EQ(with.size(), without.size());
            int colored = 0;
            // Counts pixels that are clearly red with the actor and not without it. Red 200 and
            // blue 40 with it, red 120 and blue 110 without it, count: 200 is above 100, and 120
            // is below 140. A pixel that was red before does not count.
            for (std::size_t i = 0; i < with.size(); i += 4)
                colored += with[i] > with[i + 2] + 60 && without[i] < without[i + 2] + 30;
            // Arrows and wires are thin, so four such pixels are enough.
            EXPECT_GT(colored, 3) << name.toString().toStdString() << ", " << mode;
        }
    }
}

TEST_F(ShowcasePicturesTest, the_mirror_shows_the_same_at_any_size) {
    test::AddPlane(*m_core, {0, 5, 20}, {0, 1, 0});
    m_core->GetSceneManager()->GetEnvironment()->SetGroundReflect(true);
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const std::uint32_t usual = preferences.GetHardwareSupportMirrorBufferSize();
    std::vector<Pixels> pictures;
    for (const std::uint32_t size : {0u, 4u}) {
        preferences.SetHardwareSupportMirrorBufferSize(size);
        pictures.push_back(Look());
    }
    // Put back before the ASSERT, which would leave the function and keep the changed size for
    // later tests.
    preferences.SetHardwareSupportMirrorBufferSize(usual);
    ASSERT_EQ(pictures[0].size(), pictures[1].size());
    int different = 0;
    // Works on single bytes, so one pixel can count up to four times. The bytes become int before
    // the subtraction: 10 and 60 give 50, which counts, while a difference of exactly 40 does not.
    for (std::size_t i = 0; i < pictures[0].size(); ++i)
        different += std::abs(pictures[0][i] - pictures[1][i]) > 40;
    EXPECT_LT(different, 300);
}

TEST_F(ShowcasePicturesTest, transparent_images_look_on_white_like_those_made_on_white) {
    CLitSceneManager& scene = *m_core->GetSceneManager();
    CLitRenderer& renderer = m_window.GetViewport()->GetRenderer();
    // Renders the scene on white, then lays the transparent image over a white one of the same
    // size. A pixel differs when its worst channel is off by more than 3, and fewer than ten may
    // do so.
    const auto expectSame = [&](const std::string& what) {
        const QImage white = Render(24);
        QImage laid(white.size(), QImage::Format_RGB32);
        laid.fill(Qt::white);
        // The painter is a temporary that ends with this statement, so it has let go of the image
        // before the pixels are read.
        QPainter(&laid).drawImage(0, 0, Render(32));
        int different = 0;
        for (int y = 0; y < white.height(); ++y)
            for (int x = 0; x < white.width(); ++x) {
                const QRgb a = white.pixel(x, y), b = laid.pixel(x, y);
                different += std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)),
                                       std::abs(qBlue(a) - qBlue(b))}) > 3;
            }
        EXPECT_LT(different, 10) << what;
    };
    scene.SetGroundGrid(true);
    scene.SetGroundShadows(true);
    // Smooth comes last because that mode stays on for the checks below. Those add up: the section
    // is still there with the effects, and both are there with the mirror.
    for (const std::int32_t mode : {LIT_RENDER_SILHOUETTE, LIT_RENDER_CUSTOM, LIT_RENDER_SMOOTH}) {
        renderer.ApplyRenderMode(mode);
        expectSame("mode " + std::to_string(mode));
    }
    test::AddPlane(*m_core, {0, 5, 20}, {0, 1, 0});
    expectSame("section");
    renderer.m_effects.m_bPerPixelLighting = renderer.m_effects.m_bAmbientOcclusion = true;
    expectSame("effects");
    scene.SetGroundReflect(true);
    expectSame("mirror");
}
