#include "engine/actors/lights/LitLight.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "tests/engine/actors/StageFixture.h"
#include "tests/engine/viewport/EnlargedFrame.h"

namespace {

class ScreenEffectsTest : public StageFixture {
protected:
    static inline const CLitColor GREY{200, 200, 200};

    /// In the document's lighting, which it alone then makes.
    void AddLight(LitLightKind type, const sglVec3f& source) {
        const auto light = AddActor<CLitLight, CLitDrawLight>();
        light->FindAnchor(CLitLight::SOURCE)->SetOrigin(source);
        light->FindAnchor(CLitLight::TARGET)->SetOrigin({});
        light->GetDrawLight()->m_eType = type;
        light->GetDrawLight()->m_specular = {0, 0, 0};
        light->UpdateFromAnchors();
        if (m_light) GetManager().SetActorVisibilityMode(m_light.get(), LIT_MODE_HIDDEN);
        m_light = light;
        GetRenderer().SetLightingMode(0);
    }
    int LightAt(const sglVec3f& point) { return ColorAt(point).green(); }

    LitRef<CLitLight> m_light;
};

TEST_F(ScreenEffectsTest, OcclusionDarkensAnInnerCornerAndNoFlatWall) {
    AddBlock({-3, -3, -0.1f}, {3, 0, 0}, GREY);
    AddBlock({-3, 0, 0}, {3, 0.1f, 3}, GREY);
    GetRenderer().m_switches.m_bIdlePass = true;
    for (const bool perspective : {false, true}) {
        LookFrom({0, -6, 6}, 2);
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        const auto photograph = [&](bool occlusion) {
            GetRenderer().m_effects.m_bAmbientOcclusion = occlusion;
            Photograph();
            return std::pair(LightAt({0, -0.03f, 0}), LightAt({0, 0, 1}));
        };
        const auto [plainCorner, plainWall] = photograph(false);
        const auto [corner, wall] = photograph(true);
        EXPECT_LT(corner, plainCorner - 15) << perspective;
        EXPECT_NEAR(wall, plainWall, 8) << perspective;
        // Not once for each pass that makes the lines.
        GetRenderer().ApplyRenderMode(LIT_RENDER_TECHNICAL);
        EXPECT_NEAR(photograph(true).first, corner, 8) << perspective;
        GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
        m_viewport->GetCamera()->SetPerspectiveMode(false);
    }
}

TEST_F(ScreenEffectsTest, LargeImagesShowTheEffectsOfTheWindowWithoutSeams) {
    const CLitColor dark(80, 80, 80);
    AddBlock({-3, -3, -0.1f}, {3, 0, 0}, dark);
    AddBlock({-3, 0, 0}, {3, 0.1f, 3}, dark);
    for (float x = -1.6f; x < 1.7f; x += 0.4f)
        AddBlock({x, -0.6f, 0}, {x + 0.1f, -0.5f, 0.1f}, {255, 255, 255});
    LookFrom({0, -6, 6}, 2);
    GetRenderer().m_switches.m_bIdlePass = true;
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(4 * WIDTH);
    settings->SetHiResolutionAA(false);
    settings->SetHiResolutionBG(false);
    for (const bool glow : {false, true}) {
        GetRenderer().m_effects.m_bAmbientOcclusion = !glow;
        GetRenderer().m_effects.m_bGlow = glow;
        const QImage window = Photograph();
        const QImage whole = test::DrawEnlarged(*m_viewport, 4);
        struct : LitIImageRegion {
            QRectF GetImageRect(const CLitViewport&) const override {
                return {0, 0, WIDTH, HEIGHT};
            }
        } region;
        const LitImageRequest request{
            .m_pSettings = &*settings, .m_nBitsPerPixel = 24, .m_pRegion = &region};
        const QImage tiled = m_viewport->CaptureImage(request)->ToImage();
        ASSERT_EQ(whole.size(), tiled.size());
        EXPECT_LT(test::CountDifferentPixels(whole, tiled), 200) << glow;
        const QImage small =
            tiled.scaled(window.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        EXPECT_LT(test::CountDifferentPixels(window, small), 400) << glow;
    }
}

/// Depths for the effects are kept in the four bytes of a colour.
class EncodedDepthTest : public ScreenEffectsTest {
    void SetUp() override {
        CLitPreferences::GetInstance().SetHardwareSupportDedicatedDepthBuffer(GL_RGBA8);
        ScreenEffectsTest::SetUp();
    }
    void TearDown() override {
        ScreenEffectsTest::TearDown();
        CLitPreferences::GetInstance().SetHardwareSupportDedicatedDepthBuffer(0);
    }
};

TEST_F(EncodedDepthTest, OcclusionDarkensAnInnerCornerAndNotTheSkyBesideIt) {
    AddBlock({-0.5f, -0.5f, -0.1f}, {0.5f, 0, 0}, GREY);
    AddBlock({-0.5f, 0, 0}, {0.5f, 0.1f, 0.5f}, GREY);
    GetRenderer().m_switches.m_bIdlePass = true;
    LookFrom({0, -6, 6}, 2);
    const auto photograph = [&](bool occlusion) {
        GetRenderer().m_effects.m_bAmbientOcclusion = occlusion;
        Photograph();
        return std::pair(LightAt({0, -0.03f, 0}), ColorAt({0.53f, 0, 0.25f}));
    };
    const auto [plainCorner, plainSky] = photograph(false);
    const auto [corner, sky] = photograph(true);
    EXPECT_LT(corner, plainCorner - 15);
    EXPECT_EQ(sky, plainSky);
}

TEST_F(ScreenEffectsTest, ShadowsLieWhereTheGeometrySaysAndFollowTheParts) {
    AddBlock({-2, -1, -0.1f}, {2, 1, 0}, GREY);
    const auto roof = AddBlock({-1.2f, -0.2f, 0.98f}, {-0.8f, 0.2f, 1}, GREY);
    GetRenderer().m_effects.m_bPerPixelLighting = GetRenderer().m_effects.m_bShadowMap = true;
    const auto shadeAlong = [&](std::initializer_list<float> places) {
        Photograph();
        std::string shades;
        for (const float x : places)
            shades += LightAt({x, 0, 0}) < 0.6 * LightAt({x, 0.8f, 0}) ? '#' : '.';
        return shades;
    };
    // From twice the roof's height its shadow is twice as wide: from -0.4 to 0.4.
    AddLight(LIT_LIGHT_SPOT, {-2, 0, 2});
    EXPECT_EQ(".###.", shadeAlong({-0.55f, -0.3f, 0, 0.3f, 0.55f}));
    AddLight(LIT_LIGHT_DIRECTIONAL, {-2, 0, 2});
    EXPECT_EQ("..#..", shadeAlong({-0.55f, -0.3f, 0, 0.3f, 0.55f}));
    CLitLocation moved = roof->GetLocalLocation();
    moved.Translate({0.5f, 0, 0});
    test::ChangeValue<CLitPropLocation>(*roof, u"Actor.Location", moved);
    EXPECT_EQ(".#", shadeAlong({0, 0.5f}));
    AddLight(LIT_LIGHT_POSITIONAL, {-2, 0, 2});
    EXPECT_EQ("...", shadeAlong({0, 0.5f, 1}));
}

TEST_F(ScreenEffectsTest, PerPixelLightShowsASpotInsideOfOneFaceAndLeavesCapsAlone) {
    AddBlock({-2, -1, -1}, {2, 1, 0}, GREY);
    AddLight(LIT_LIGHT_SPOT, {0, 0, 0.5f});
    Photograph();
    EXPECT_NEAR(LightAt({}), LightAt({1, 0, 0}), 5);
    GetRenderer().m_effects.m_bPerPixelLighting = true;
    Photograph();
    EXPECT_GT(LightAt({}), LightAt({1, 0, 0}) + 100);

    test::AddPlane(*m_core, {0, 0, -0.5f}, {0, 0, -1});
    const QImage perPixel = Photograph();
    GetRenderer().m_effects.m_bPerPixelLighting = false;
    const QRect cap(20, 20, 160, 60);
    EXPECT_EQ(Photograph().copy(cap), perPixel.copy(cap));
    EXPECT_GT(ColorAt({0.3f, 0.1f, 0}).blue(), ColorAt({0.3f, 0.1f, 0}).red());
}

TEST_F(ScreenEffectsTest, BrightPartsGlowAndTranslucentOnesAreStillDrawnAfterwards) {
    AddBlock({-1.5f, -0.5f, -1}, {-0.5f, 0.5f, 0}, {255, 255, 255});
    AddBlock({0.5f, -0.5f, -1}, {1.5f, 0.5f, 0}, {255, 0, 0, 128});
    Photograph();
    const QColor translucent = ColorAt({1, 0, 0});
    EXPECT_EQ(0, LightAt({-0.47f, 0, 0}));
    GetRenderer().m_effects.m_bGlow = true;
    Photograph();
    EXPECT_GT(LightAt({-0.47f, 0, 0}), 15);
    EXPECT_EQ(translucent, ColorAt({1, 0, 0}));
}

TEST_F(ScreenEffectsTest, TheSilhouetteProgramOutlinesStepsInDepth) {
    AddBlock({-0.5f, -0.5f, -1}, {0.5f, 0.5f, 0});
    CLitPreferences::GetInstance().SetHardwareSupportSilhouetteShader(true);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SILHOUETTE);
    Photograph();
    CLitPreferences::GetInstance().SetHardwareSupportSilhouetteShader(false);
    EXPECT_EQ(QColor(0, 0, 160), ColorAt({}));
    EXPECT_EQ(QColor(Qt::black), ColorAt({0.51f, 0, 0}));
}

} // namespace
