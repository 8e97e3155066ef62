/*
 * Photographs small scenes with occlusion, glow, shadow maps, per-pixel lighting and silhouettes,
 * and checks the brightness at points given in scene coordinates. A test adds blocks and lights,
 * switches an effect in the renderer and calls Photograph; ColorAt and LightAt then read at a
 * scene point. Expected values come mostly from a second photograph without the effect, or from a
 * lit point beside the shaded one, so few absolute colours are needed. AddLight keeps the newest
 * light in m_light and hides the one before, and later calls rely on that.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "tests/engine/actors/StageFixture.h"
#include "tests/engine/viewport/EnlargedFrame.h"

namespace {

class ScreenEffectsTest : public StageFixture {
protected:
    static inline const CLitColor GREY{200, 200, 200};

    /// In the document's lighting, which it alone then makes.
    void AddLight(LitLightKind type, const sglVec3f& source) {
        // The anchors are placed first, because UpdateFromAnchors takes the light's position from
        // them. The highlight is switched off, so that brightness depends on the direction and
        // distance of the light and not on the viewer.
        const auto light = AddActor<CLitLight, CLitDrawLight>();
        light->FindAnchor(CLitLight::SOURCE)->SetOrigin(source);
        light->FindAnchor(CLitLight::TARGET)->SetOrigin({});
        light->GetDrawLight()->m_eType = type;
        light->GetDrawLight()->m_specular = {0, 0, 0};
        light->UpdateFromAnchors();
        // The former light is hidden, not removed. A test that wants two lights at once has to
        // empty m_light in between.
        if (m_light) GetManager().SetActorVisibilityMode(m_light.get(), LIT_MODE_HIDDEN);
        m_light = light;
        GetRenderer().SetLightingMode(0);
    }
    // One channel is enough for grey parts, where all three are alike.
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
        // Returns the brightness of the floor 0.03 before the wall, where occlusion must show, and
        // of the wall one unit up, where it must not.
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
        // This mode draws the parts in several passes. Occlusion laid on in each of them would
        // make the corner darker than in the smooth mode.
        EXPECT_NEAR(photograph(true).first, corner, 8) << perspective;
        GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
        m_viewport->GetCamera()->SetPerspectiveMode(false);
    }
}

/// Small squares that face the viewer, each dressed in another way.
class SurfacesUnderEffectsTest : public ScreenEffectsTest {
protected:
    sglDrawable& AddSquare(bool fromBehind = false, bool painted = true) {
        test::Corners corners{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0},
                              {-1, -1, 0}, {1, 1, 0},  {-1, 1, 0}};
        // The reversed order turns the back of the square to the viewer. It is visible only as
        // long as back faces are not culled.
        if (fromBehind) std::ranges::reverse(corners);
        // Squares are 0.3 wide and stand 0.4 apart, so a gap of 0.1 parts them. The first is at
        // -1.8, and nine of them reach to 1.4.
        const sglVec3f place{-1.8f + 0.4f * float(m_places.size()), 0, 0};
        m_places.push_back(place);
        const auto square =
            test::AddSolid(*m_core, corners, test::MakeScaled({0.15f, 0.15f, 1}, place));
        auto& set = dynamic_cast<sglGeoSet&>(*square->GetDrawables().front());
        const std::vector<sglVec4f> colors(6, {0.2f, 0.7f, 0.4f, 1});
        if (!painted) set.setColors(SGL_PER_VERTEX, MakeArray(colors));
        // Both texture units get the same coordinate at all corners, so a picture gives the square
        // a single colour, from about column 12 of 64, where red is 3 * 12 + 40 = 76. A reading
        // then doesn't depend on the exact pixel.
        set.setTexCoords(sglTexCoordList(
            2, sglTexCoordPtr(MakeArray(std::vector<sglVec2f>(6, {0.2f, 0.5f})), SGL_FLOAT, 2)));
        CLitMaterial look(GREY);
        look.SetOneColor(painted);
        square->UpdateRenderStates(look);
        return set;
    }
    /// Darker on the left than on the right, and translucent.
    void LayPicture(sglDrawable& square, int unit, GLenum mode, bool mirrors) {
        QImage picture(64, 64, QImage::Format_ARGB32);
        for (int x = 0; x < 64; ++x)
            for (int y = 0; y < 64; ++y)
                picture.setPixelColor(x, y, QColor(3 * x + 40, 3 * x + 20, 90, 150));
        CLitTextureManager& textures = *m_core->GetTextureManager();
        const auto texture =
            textures.CreateTexture(textures.GetBitmapImage(picture, "gradient", false));
        texture->SetUnit(unit);
        const auto environment = sglMake<sglTexEnv>();
        environment->setMode(mode);
        texture->SetTexEnv(environment);
        // With sphere mapping the coordinates come from the normal and the view instead of the
        // array, as in a reflection.
        if (mirrors) {
            const auto generation = sglMake<sglTexGen>();
            generation->setMode(GL_S, GL_SPHERE_MAP);
            generation->setMode(GL_T, GL_SPHERE_MAP);
            texture->SetTexGen(generation);
        }
        texture->ApplyTo(&square);
    }

    std::vector<sglVec3f> m_places;
};

TEST_F(SurfacesUnderEffectsTest, KeepTheirColoursInAnyLight) {
    AddSquare();
    AddSquare(true);
    AddSquare(false, false);
    // The modes are for units 0 and 1, and 0 means no picture on that unit. The last row leaves
    // the first unit empty and uses only the second.
    struct {
        GLenum first, second;
        bool mirrors;
    } const pictures[] = {{GL_DECAL, GL_MODULATE, false},
                          {GL_BLEND, 0, false},
                          {GL_REPLACE, GL_ADD, false},
                          {GL_MODULATE, 0, true},
                          {0, GL_DECAL, true}};
    for (const auto& [first, second, mirrors] : pictures) {
        sglDrawable& square = AddSquare();
        if (first) LayPicture(square, 0, first, mirrors);
        if (second) LayPicture(square, 1, second, mirrors);
    }
    AddSquare(); // drawn after pictures, without one
    GetRenderer().SetBackCulling(false);
    GetRenderer().m_switches.m_bIdlePass = true;
    constexpr int ILLUSTRATION = 6, METAL = 3, SPOT = 0;
    for (const int lights : {ILLUSTRATION, METAL, SPOT}) {
        if (lights == SPOT)
            AddLight(LIT_LIGHT_SPOT, {0, 0, 4});
        else
            GetRenderer().SetLightingMode(lights);
        // Both effects are off here. The second round below ends with occlusion off, and per-pixel
        // lighting is reset after it, so the next light gets a plain reference as well.
        Photograph();
        std::vector<QColor> plain;
        for (const sglVec3f& place : m_places)
            plain.push_back(ColorAt(place));
        for (const bool perPixel : {false, true}) {
            // One effect at a time: occlusion alone in the first round, per-pixel lighting alone
            // in the second. Flat squares with nothing before them give occlusion no cause to
            // darken them.
            GetRenderer().m_effects.m_bAmbientOcclusion = !perPixel;
            GetRenderer().m_effects.m_bPerPixelLighting = perPixel;
            Photograph();
            for (std::size_t i = 0; i < m_places.size(); ++i) {
                const QColor color = ColorAt(m_places[i]);
                // The channel that differs most decides, so a shift of hue at equal brightness is
                // found too.
                const int difference = std::max({std::abs(color.red() - plain[i].red()),
                                                 std::abs(color.green() - plain[i].green()),
                                                 std::abs(color.blue() - plain[i].blue())});
                EXPECT_LE(difference, 6)
                    << "square " << i << " in light " << lights
                    << (perPixel ? " per pixel: " : ": ") << color.name().toStdString()
                    << " instead of " << plain[i].name().toStdString();
            }
        }
        GetRenderer().m_effects.m_bPerPixelLighting = false;
    }
}

TEST_F(ScreenEffectsTest, LargeImagesShowTheEffectsOfTheWindowWithoutSeams) {
    const CLitColor dark(80, 80, 80);
    AddBlock({-3, -3, -0.1f}, {3, 0, 0}, dark);
    AddBlock({-3, 0, 0}, {3, 0.1f, 3}, dark);
    // Nine white cubes stand at -1.6 to 1.6. The bound of 1.7 leaves room for the rounding of the
    // repeated sum, while the next step would be 2.0.
    for (float x = -1.6f; x < 1.7f; x += 0.4f)
        AddBlock({x, -0.6f, 0}, {x + 0.1f, -0.5f, 0.1f}, {255, 255, 255});
    LookFrom({0, -6, 6}, 2);
    GetRenderer().m_switches.m_bIdlePass = true;
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(4 * WIDTH);
    // Smoothing is off, since the enlarged frame used for comparison is drawn without the settings
    // of the image.
    settings->SetHiResolutionAA(false);
    settings->SetHiResolutionBG(false);
    for (const bool glow : {false, true}) {
        GetRenderer().m_effects.m_bAmbientOcclusion = !glow;
        GetRenderer().m_effects.m_bGlow = glow;
        const QImage window = Photograph();
        // The same scene as one frame four times as large shows where tiles would leave seams: an
        // effect that gathers its surroundings lacks them at the edge of a tile.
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
        // Shrunk to the window's size, the image must look like the window. A glow or shade that
        // kept its width in pixels would be four times too narrow here.
        const QImage small =
            tiled.scaled(window.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        EXPECT_LT(test::CountDifferentPixels(window, small), 400) << glow;
    }
}

TEST_F(ScreenEffectsTest, SavedImagesGlowWhereNoPartIsAndWithoutColoursOfTheirOwn) {
    AddBlock({-1.9f, -0.4f, -1}, {-1.1f, 0.4f, 0}, {255, 255, 255});
    GetRenderer().m_background.m_color = CLitColor(200, 200, 200);
    GetRenderer().m_effects.m_bGlow = true;
    Photograph();
    const int window = m_picture.pixelColor(WIDTH - 10, 10).green();
    // The place is far from the block, so the gain over the background's 200 is the glow of the
    // bright background itself.
    EXPECT_GT(window, 205);
    struct : LitIImageRegion {
        QRectF GetImageRect(const CLitViewport&) const override { return {0, 0, WIDTH, HEIGHT}; }
    } region;
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(4 * WIDTH);
    settings->SetHiResolutionBG(false);
    const auto capture = [&](int bits) {
        return m_viewport
            ->CaptureImage(
                {.m_pSettings = &*settings, .m_nBitsPerPixel = bits, .m_pRegion = &region})
            ->ToImage();
    };
    const QImage opaque = capture(24);
    // Two corners and a place near the right edge, all without a part. A glow that took the
    // outside of the image for black would be weaker there.
    for (const QPoint& place :
         {QPoint(1, 1), QPoint(4 * WIDTH - 2, 1), QPoint(4 * WIDTH - 40, 200)})
        EXPECT_NEAR(window, opaque.pixelColor(place).green(), 3) << place.x();
    const QImage transparent = capture(32);
    int colored = 0;
    for (int y = 0; y < transparent.height(); ++y)
        for (int x = 0; x < transparent.width(); ++x) {
            const QColor color = transparent.pixelColor(x, y);
            // Block and background have no colour, so any strong saturation is an error of the
            // conversion. Very faint pixels are left out, because dividing by a small alpha turns
            // rounding into colour.
            colored += color.alpha() > 20 && color.hsvSaturation() > 60;
        }
    EXPECT_LT(colored, 50);
    // Without a background there is nothing here to glow, so the pixel stays fully transparent,
    // unlike the same place in the opaque image.
    EXPECT_EQ(0, transparent.pixelColor(4 * WIDTH - 40, 200).alpha());
}

/// Depths for the effects are kept in the four bytes of a colour.
class EncodedDepthTest : public ScreenEffectsTest {
    void SetUp() override {
        // Set before the base set-up, so that the viewport starts with this format, and reset only
        // after it has been torn down.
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
        // The second point is 0.03 to the right of the wall, halfway up, where only the background
        // is seen. Depth that is decoded wrongly at the edge would darken it, and it is compared
        // exactly.
        return std::pair(LightAt({0, -0.03f, 0}), ColorAt({0.53f, 0, 0.25f}));
    };
    const auto [plainCorner, plainSky] = photograph(false);
    const auto [corner, sky] = photograph(true);
    EXPECT_LT(corner, plainCorner - 15);
    EXPECT_EQ(sky, plainSky);
}

TEST_F(EncodedDepthTest, OcclusionStaysWhenThePreferenceChanges) {
    AddBlock({-3, -3, -0.1f}, {3, 0, 0}, GREY);
    AddBlock({-3, 0, 0}, {3, 0.1f, 3}, GREY);
    GetRenderer().m_switches.m_bIdlePass = GetRenderer().m_effects.m_bAmbientOcclusion = true;
    LookFrom({0, -6, 6}, 2);
    // The format changes under a living viewport: the set-up has chosen GL_RGBA8, the first
    // photograph uses 0 and the second GL_RGBA8 again. The depths have to be kept in the new way
    // without a visible change.
    const auto photograph = [&](std::uint32_t format) {
        CLitPreferences::GetInstance().SetHardwareSupportDedicatedDepthBuffer(format);
        Photograph();
        return std::pair(LightAt({0, -0.03f, 0}), LightAt({0, 0, 1}));
    };
    const auto [corner, wall] = photograph(0);
    const auto [otherCorner, otherWall] = photograph(GL_RGBA8);
    EXPECT_NEAR(otherCorner, corner, 6);
    EXPECT_NEAR(otherWall, wall, 6);
}

TEST_F(ScreenEffectsTest, ShadowsLieWhereTheGeometrySaysAndFollowTheParts) {
    AddBlock({-2, -1, -0.1f}, {2, 1, 0}, GREY);
    const auto roof = AddBlock({-1.2f, -0.2f, 0.98f}, {-0.8f, 0.2f, 1}, GREY);
    GetRenderer().m_effects.m_bPerPixelLighting = GetRenderer().m_effects.m_bShadowMap = true;
    // Makes one photograph and writes a '#' for a place in shadow and a '.' for a lit one. The
    // measure is the point at the same x but y = 0.8, which the roof's shadow doesn't reach, so
    // the light's fading with distance along x cancels out.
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
    // Parallel rays go one unit to the right for each unit down, so the shadow keeps the roof's
    // width: from -0.2 to 0.2.
    EXPECT_EQ("..#..", shadeAlong({-0.55f, -0.3f, 0, 0.3f, 0.55f}));
    CLitLocation moved = roof->GetLocalLocation();
    moved.Translate({0.5f, 0, 0});
    test::ChangeValue<CLitPropLocation>(*roof, u"Actor.Location", moved);
    // Half a unit to the right, the shadow reaches from 0.3 to 0.7. It must leave its old place
    // too, so a map can't be kept when a part moves.
    EXPECT_EQ(".#", shadeAlong({0, 0.5f}));
    AddLight(LIT_LIGHT_POSITIONAL, {-2, 0, 2});
    // Lights of this kind throw no shadows, even with the shadow map switched on.
    EXPECT_EQ("...", shadeAlong({0, 0.5f, 1}));
}

TEST_F(ScreenEffectsTest, ShadowsStayFineWhileAFadedOutPartWaitsFarAway) {
    AddBlock({-2, -1, -0.1f}, {2, 1, 0}, GREY);
    AddBlock({-1.2f, -0.2f, 0.98f}, {-0.8f, 0.2f, 1}, GREY);
    // If this invisible block counted, the shadow map would have to span 3000 units and the small
    // roof would get hardly any of it.
    const auto waiting = AddBlock({3000, 0, 0}, {3001, 1, 1}, GREY);
    test::ChangeValue<CLitPropUChar>(*waiting, u"Actor.Alpha", std::uint8_t(0));
    GetRenderer().m_effects.m_bPerPixelLighting = GetRenderer().m_effects.m_bShadowMap = true;
    AddLight(LIT_LIGHT_DIRECTIONAL, {-2, 0, 2});
    Photograph();
    EXPECT_LT(LightAt({}), 0.6 * LightAt({0, 0.8f, 0}));
    // The shadow ends at 0.2, so full light at 0.3 proves a sharp edge.
    EXPECT_GT(LightAt({0.3f, 0, 0}), 0.9 * LightAt({0, 0.8f, 0}));
}

TEST_F(ScreenEffectsTest, WhatCanBeSeenThroughThrowsNoSolidShadow) {
    AddBlock({-2, -1, -0.1f}, {2, 1, 0}, GREY);
    const auto roof = AddBlock({-1.2f, -0.2f, 0.98f}, {-0.8f, 0.2f, 1}, GREY);
    GetRenderer().m_effects.m_bPerPixelLighting = GetRenderer().m_effects.m_bShadowMap = true;
    AddLight(LIT_LIGHT_SPOT, {-2, 0, 2});
    // The origin is in the middle of the roof's shadow, and the point beside it at y = 0.8 is
    // outside.
    const auto isShaded = [&] {
        Photograph();
        return LightAt({}) < 0.6 * LightAt({0, 0.8f, 0});
    };
    EXPECT_TRUE(isShaded());
    roof->UpdateRenderStates(CLitMaterial({200, 200, 200, 100}));
    EXPECT_FALSE(isShaded());
    // Making the roof opaque again must bring the shadow back, so the change is followed in both
    // directions.
    roof->UpdateRenderStates(CLitMaterial(GREY));
    EXPECT_TRUE(isShaded());
    const auto plane = test::AddPlane(*m_core, {0, 0, 0.5f}, {0, 0, -1});
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", std::uint8_t(50));
    EXPECT_FALSE(isShaded()) << "cut away, but faintly shown";
}

TEST_F(ScreenEffectsTest, ASpotThrowsNoShadowsBehindIt) {
    AddBlock({-2, -1, -0.1f}, {2, 1, 0}, GREY);
    // Seen from the spot, the block is about 0.55 ahead and 0.4 up. Mirrored through the spot,
    // that line meets the floor at -0.55 * 0.5 / 0.4 = -0.69, and the whole block would cover
    // about -0.86 to -0.56. A projection that doesn't tell front from back puts a shadow there.
    AddBlock({0.5f, -0.2f, 0.85f}, {0.6f, 0.2f, 0.95f}, GREY);
    AddLight(LIT_LIGHT_SPOT, {0, 0, 0.5f});
    m_light->FindAnchor(CLitLight::TARGET)->SetOrigin({1, 0, 0.5f});
    m_light->SetCutOff(1.2f);
    // Taking the spot out of m_light keeps the next AddLight from hiding it, so both lights shine
    // together.
    const LitRef<CLitLight> spot = std::exchange(m_light, nullptr);
    // This light comes straight from above and brightens the floor behind the spot, where a false
    // shadow would otherwise not be noticed.
    AddLight(LIT_LIGHT_DIRECTIONAL, {0, 0, 4});
    GetRenderer().m_effects.m_bShadowMap = true;
    Photograph();
    for (const float x : {-0.6f, -0.7f, -0.8f})
        EXPECT_NEAR(LightAt({x, 0, 0}), LightAt({x, 0.8f, 0}), 5) << x;
}

TEST_F(ScreenEffectsTest, ASpotShowsInsideOfOneFaceAndLeavesCapsAlone) {
    AddBlock({-2, -1, -1}, {2, 1, 0}, GREY);
    for (const LitLightKind type : {LIT_LIGHT_POSITIONAL, LIT_LIGHT_SPOT}) {
        // The light is close above the middle of a large face. Its corners are all far away, so
        // colours computed only there and blended between them would show no bright centre.
        AddLight(type, {0, 0, 0.5f});
        Photograph();
        EXPECT_GT(LightAt({}), LightAt({1, 0, 0}) + 80) << type;
    }

    test::AddPlane(*m_core, {0, 0, -0.5f}, {0, 0, -1});
    const QImage perPixel = Photograph();
    constexpr int OFF = 2;
    CLitPreferences::GetInstance().SetPerPixelLightingControl(OFF);
    const QRect cap(20, 20, 160, 60);
    // The rectangle lies well inside the cut surface. It must be equal with per-pixel lighting on
    // and off, so the lighting leaves the cap as it is.
    EXPECT_EQ(Photograph().copy(cap), perPixel.copy(cap));
    CLitPreferences::GetInstance().SetPerPixelLightingControl(0);
    // Blue above red shows that the cap is in view here, for the block itself is grey.
    EXPECT_GT(ColorAt({0.3f, 0.1f, 0}).blue(), ColorAt({0.3f, 0.1f, 0}).red());
}

TEST_F(ScreenEffectsTest, BrightPartsGlowAndTranslucentOnesAreStillDrawnAfterwards) {
    AddBlock({-1.5f, -0.5f, -1}, {-0.5f, 0.5f, 0}, {255, 255, 255});
    AddBlock({0.5f, -0.5f, -1}, {1.5f, 0.5f, 0}, {255, 0, 0, 128});
    Photograph();
    const QColor translucent = ColorAt({1, 0, 0});
    // The point is 0.03 to the right of the white block and black without glow, so any light found
    // there later has spread from the block.
    EXPECT_EQ(0, LightAt({-0.47f, 0, 0}));
    GetRenderer().m_effects.m_bGlow = true;
    Photograph();
    EXPECT_GT(LightAt({-0.47f, 0, 0}), 15);
    // The glow is made from what is drawn before the translucent block. That block has to come out
    // exactly as before, neither missing nor brightened.
    EXPECT_EQ(translucent, ColorAt({1, 0, 0}));
}

TEST_F(ScreenEffectsTest, TheSilhouetteProgramOutlinesStepsInDepth) {
    AddBlock({-0.5f, -0.5f, -1}, {0.5f, 0.5f, 0});
    CLitPreferences::GetInstance().SetHardwareSupportSilhouetteShader(true);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SILHOUETTE);
    // A lens may cut away what is near.
    constexpr GLenum LENS_PLANE = GL_CLIP_PLANE4;
    const double farther[] = {0, 0, -1, -1};
    // The plain GL calls that follow need the viewport's context to be current.
    const LitCurrentRC current(m_viewport->GetRenderContext());
    // The plane keeps only what has z of -1 or less in the coordinates current at this call.
    // Colours and outlines must not change when it is enabled, so the outline pass may not be cut
    // by it.
    glClipPlane(LENS_PLANE, farther);
    for (const bool cut : {false, true}) {
        if (cut) glEnable(LENS_PLANE);
        Photograph();
        EXPECT_EQ(QColor(0, 0, 160), ColorAt({})) << cut;
        EXPECT_EQ(QColor(Qt::black), ColorAt({0.51f, 0, 0})) << cut;
    }
    // Left enabled, the plane would also cut the frames that are measured next.
    glDisable(LENS_PLANE);
    const auto measureOutlines = [](const QImage& picture) {
        int width = 0;
        for (int x = 0; x < picture.width(); ++x)
            width += picture.pixelColor(x, picture.height() / 2) == Qt::black;
        return width;
    };
    const int width = measureOutlines(Photograph());
    // The outline's width belongs to the picture, not to the pixel: at four times the size it
    // takes four times as many black pixels in the middle row.
    EXPECT_NEAR(measureOutlines(test::DrawEnlarged(*m_viewport, 4)), 4 * width, 2);
    CLitPreferences::GetInstance().SetHardwareSupportSilhouetteShader(false);
}

} // namespace
