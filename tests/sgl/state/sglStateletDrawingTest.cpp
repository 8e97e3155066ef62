/*
 * Draws rectangles with statelets attached and reads pixels back, to check that state takes effect
 * on the drawables that carry it and not on their neighbours. Often one half of the picture holds
 * the state under test and the other something to compare it with. Tests build drawables with the
 * fixture's helpers, add them with their statelets, call render() and look at pixels; later
 * changes need another render(). Library-wide switches such as sglMaterial::lineColorMode outlive
 * a test, so they are put back by hand.
 */
#include "sgl/nodes/sglLight.h"
#include "sgl/state/sglAlphaTest.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglFog.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLogicOp.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPolygonStipple.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/state/sglTransparency.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTexture2D.h"
#include "sgl/texture/sglTextureMatrix.h"
#include "tests/sgl/SceneFixture.h"

#include <set>
#include <utility>

namespace {

class sglStateletDrawing : public SceneFixture {
protected:
    using Bytes = std::vector<std::uint8_t>;

    static constexpr int kLeft = 25, kRight = 75; // middles of the two halves

    /// A rectangle over the left or the right half.
    static sglRef<sglDrawable> makeHalf(bool right, float z, const sglVec4f& color) {
        return makeRectangle(right ? 0 : -1, -1, right ? 1 : 0, 1, z, color);
    }

    // Pixels are RGB bytes, with no padding between rows. Nearest filtering keeps the colours of
    // the texels unmixed, so that tests can expect them exactly.
    static sglRef<sglTexture2D> makeTexture(int width, int height, const Bytes& pixels) {
        auto texture = sglMake<sglTexture2D>();
        texture->setImage(makeImage(pixels), GL_RGB, GL_UNSIGNED_BYTE, width, height);
        texture->setMagFilter(GL_NEAREST);
        texture->setMinFilter(GL_NEAREST);
        return texture;
    }

    // The copy is handed over to the returned sglFreeableDataPtr; nothing here frees it.
    static sglRef<sglDataPtr> makeImage(const Bytes& pixels) {
        void* const block = std::malloc(pixels.size());
        std::copy(pixels.begin(), pixels.end(), static_cast<std::uint8_t*>(block));
        return sglMake<sglFreeableDataPtr>(block);
    }

    /// Once over the corners of a rectangle, for each texture unit.
    static void setTexCoords(sglDrawable& rectangle, int units = 1) {
        // Six corners for two triangles; the units all get the same array.
        const auto corners = data<sglVec2f>({{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}});
        rectangle.setTexCoords(sglTexCoordList(units, sglTexCoordPtr(corners, 6, 2)));
    }
};

TEST_F(sglStateletDrawing, ChangesOnlyTheDrawableThatHasIt) {
    sglPolygonStipple::Pattern everyOtherRow{};
    // A row of the pattern is 32 bits, or four bytes, so i / 4 is the row: even rows are left out,
    // odd ones drawn.
    for (std::size_t i = 0; i < everyOtherRow.size(); ++i)
        everyOtherRow[i] = i / 4 % 2 ? 0xFF : 0;
    auto stipple = sglMake<sglPolygonStipple>();
    stipple->setPattern(&everyOtherRow);

    // The changed rectangle is red with alpha 0.5. So it fails an alpha test above 0.6, blends
    // over black to 128, inverts to cyan, and vanishes when red is masked. Fog that ends at 5
    // covers it entirely at that distance.
    const struct {
        const char* what;
        sglStateletList::Statelets statelets;
        GlPixel expected; // in the middle of the left half
        int share;        // of its pixels that are drawn, in percent
    } cases[] = {
        {"nothing", {}, {255, 0, 0}, 100},
        {"alpha test", {sglMake<sglAlphaTest>(GL_GREATER, 0.6f)}, kBlack, 0},
        {"colour mask", {sglMake<sglColorMask>(false, true, true, true)}, kBlack, 0},
        {"cull mode", {sglMake<sglCullMode>(sglCullMode::eFRONT)}, kBlack, 0},
        {"front face", {sglMake<sglFrontFaceCW>()}, kBlack, 0},
        {"depth test", {sglMake<sglDepthTest>(GL_NEVER)}, kBlack, 0},
        {"lines", {sglMake<sglPolyFrontStyle>(sglPolyStyle::eLINE)}, kBlack, 8},
        {"logic operation", {sglMake<sglLogicOp>(GL_COPY_INVERTED)}, {0, 255, 255}, 100},
        {"stipple", {stipple}, kBlack, 50},
        {"blending", {sglMake<sglBlending>(GL_SRC_ALPHA, GL_ONE, true)}, {128, 0, 0}, 100},
        {"transparency", {sglMake<sglTransparency>(true)}, {128, 0, 0}, 100},
        {"fog",
         {sglMake<sglFog>(GL_LINEAR, 0, 5, 1, GL_EYE_PLANE_ABSOLUTE_NV, sglVec4f{0, 0, 1, 1})},
         kBlue,
         100},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        sglGeode* const changed = add(makeHalf(false, -5, {1, 0, 0, 0.5f}), test.statelets);
        sglGeode* const plain = add(makeHalf(true, -5, {0, 1, 0, 0.5f}));
        // The second frame shows whether state left over from the first one was put back.
        for (int frame = 0; frame < 2; ++frame) {
            render();
            EXPECT_TRUE(pixel(kRight, 52).near(kGreen)) << pixel(kRight, 52);
            // Row 52 is even, so the stipple leaves it out, and it is clear of the diagonal
            // between the two triangles, which crosses this column near row 50.
            EXPECT_TRUE(pixel(kLeft, 52).near(test.expected)) << pixel(kLeft, 52);
            // A half has 50 * 100 = 5000 pixels, so one percent is 50, and the plain half is
            // subtracted. Lines cover the four sides and the diagonal, about 2 * 100 + 2 * 50 +
            // 100 = 400 pixels, or 8 percent.
            EXPECT_NEAR(test.share * 50, drawnPixels() - 50 * 100, 250);
        }
        scene->removeChild(changed);
        scene->removeChild(plain);
    }
}

TEST_F(sglStateletDrawing, FadesWithTheDistanceInFog) {
    const sglRef<sglStatelet> fog =
        sglMake<sglFog>(GL_LINEAR, 1, 9, 1, GL_EYE_PLANE_ABSOLUTE_NV, sglVec4f{0, 0, 1, 1});
    // Linear fog leaves (9 - distance) / (9 - 1) of the colour: all of it at distance 1, half at
    // 5, hence {128, 0, 128}.
    add(makeHalf(false, -1, {1, 0, 0, 1}), {fog});
    add(makeHalf(true, -5, {1, 0, 0, 1}), {fog});
    render();
    EXPECT_TRUE(pixel(kLeft, 50).near(kRed)) << pixel(kLeft, 50);
    EXPECT_TRUE(pixel(kRight, 50).near({128, 0, 128})) << pixel(kRight, 50);
}

TEST_F(sglStateletDrawing, LightsEveryDrawableByItsMaterial) {
    auto light = sglMake<sglDirectionalLight>();
    scene->addChild(light.get());
    const sglRef<sglStatelet> lighting = sglMake<sglLighting>(true);
    auto blue = sglMake<sglMaterial>();
    blue->setDiffuse(0, 0, 1, GL_FRONT_AND_BACK);
    blue->setAmbient(0, 0, 0, GL_FRONT_AND_BACK);
    // Black diffuse and ambient colours leave only the emission to be seen.
    auto glowing = sglMake<sglMaterial>();
    glowing->setDiffuse(0, 0, 0, GL_FRONT_AND_BACK);
    glowing->setAmbient(0, 0, 0, GL_FRONT_AND_BACK);
    glowing->setEmission(1, 0, 0, GL_FRONT_AND_BACK);
    // Its own colour counts only where the material says so.
    const auto left = makeHalf(false, -5, {0, 1, 0, 1});
    add(left, {lighting, blue});
    add(makeHalf(true, -5, {0, 1, 0, 1}), {lighting, glowing});
    render();
    EXPECT_TRUE(pixel(kLeft, 50).near(kBlue)) << pixel(kLeft, 50);
    EXPECT_TRUE(pixel(kRight, 50).near(kRed)) << pixel(kRight, 50);

    // From here on the vertex colour stands in for the diffuse one.
    blue->setColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    render();
    EXPECT_TRUE(pixel(kLeft, 50).near(kGreen)) << pixel(kLeft, 50);

    // The pass that draws lines takes their colour instead, and tells nobody.
    std::set<const sglMaterial*> applied;
    sgl::s_surface_hook_data = &applied;
    // A lambda without captures converts to a plain function pointer, so the set has to travel
    // through the data pointer.
    sgl::s_surface_hook = [](void* data, const sglStateCache& state) {
        static_cast<std::set<const sglMaterial*>*>(data)->insert(
            &state.getApplied<sglMaterial>(sglStateletType::Material));
    };
    render();
    EXPECT_EQ(applied, (std::set<const sglMaterial*>{blue.get(), glowing.get()}));
    applied.clear();
    sglMaterial::lineColorMode = 1;
    render();
    sglMaterial::lineColorMode = 0;
    // applied ends with this test, so the hook must be gone before then.
    sgl::s_surface_hook = nullptr;
    EXPECT_TRUE(applied.empty());
}

TEST_F(sglStateletDrawing, UnlitSurfacesShowTheColourOfTheirMaterialBesideLitOnes) {
    scene->addChild(sglMake<sglDirectionalLight>().get());
    // Bands are 0.4 high, or 20 pixels, and go from bottom to top. Without vertex colours an unlit
    // band shows the diffuse red alone, such as 0.2 * 255 = 51; the lit one adds the blue
    // emission. In the fourth band the vertex colour wins over the material.
    const auto addBand = [&](float bottom, bool isLit, float red, bool hasColor) {
        const auto material = sglMake<sglMaterial>();
        material->setDiffuse(red, 0, 0, GL_FRONT_AND_BACK);
        material->setAmbient(0, 0, 0, GL_FRONT_AND_BACK);
        material->setEmission(0, 0, 1, GL_FRONT_AND_BACK);
        const auto band = makeRectangle(-1, bottom, 1, bottom + 0.4f, -5, {0, 1, 0, 1});
        if (!hasColor) static_cast<sglGeoSet&>(*band).setColors(SGL_OFF, nullptr);
        add(band, {sglMake<sglLighting>(isLit), material});
    };
    addBand(-1, false, 0.2f, false);
    addBand(-0.6f, true, 1, false);
    addBand(-0.2f, false, 0.6f, false);
    addBand(0.2f, false, 1, true);
    addBand(0.6f, false, 0.8f, false);
    render();
    const GlPixel expected[] = {{51, 0, 0}, {255, 0, 255}, {153, 0, 0}, kGreen, {204, 0, 0}};
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(pixel(50, 10 + 20 * i).near(expected[i])) << i << pixel(50, 10 + 20 * i);
}

TEST_F(sglStateletDrawing, LinesOfSurfacesDontShowTheColoursOfVertices) {
    const auto material = sglMake<sglMaterial>();
    material->lineColor = {0, 0, 1, 1};
    const auto left = makeHalf(false, -5, {0, 1, 0, 1}), right = makeHalf(true, -5, {0, 1, 0, 1});
    const sglVec4f green{0, 1, 0, 1};
    // Colours given per vertex arrive during the drawing itself, so they could overrule a line
    // colour set once beforehand.
    dynamic_cast<sglGeoSet&>(*right).setColors(
        SGL_PER_VERTEX, data<sglVec4f>({green, green, green, green, green, green}));
    add(left, {material});
    add(right, {material});
    sglMaterial::lineColorMode = 1;
    render();
    sglMaterial::lineColorMode = 0;
    EXPECT_TRUE(pixel(kLeft, 50).near(kBlue)) << pixel(kLeft, 50);
    EXPECT_TRUE(pixel(kRight, 50).near(kBlue)) << pixel(kRight, 50);
}

TEST_F(sglStateletDrawing, KeepsMaterialsRightBesideLines) {
    auto light = sglMake<sglDirectionalLight>();
    light->setDirection({0, 0, -1}); // from behind: only the ambient light shows
    light->ambient = {1, 1, 1, 1};
    scene->addChild(light.get());
    const sglRef<sglStatelet> lighting = sglMake<sglLighting>(true);
    auto material = sglMake<sglMaterial>();
    material->setDiffuse(1, 0, 0, GL_FRONT_AND_BACK);
    material->setAmbient(0, 1, 0, GL_FRONT_AND_BACK);
    auto other = sglMake<sglMaterial>();
    other->setDiffuse(0, 0, 1, GL_FRONT_AND_BACK);
    other->setAmbient(0, 1, 0, GL_FRONT_AND_BACK);

    // Lines, filled, lines of another material: each of them in its order.
    const sglRef<sglStatelet> lines = sglMake<sglPolyFrontStyle>(sglPolyStyle::eLINE);
    const sglVec4f blue{0, 0, 1, 1};
    add(makeRectangle(-1, -0.5f, -0.5f, 0.5f, -5, blue), {lighting, material, lines});
    add(makeRectangle(0, -1, 1, 1, -5, blue), {lighting, material});
    add(makeRectangle(-0.45f, -0.5f, 0, 0.5f, -5, blue), {lighting, other, lines});
    render();
    // The filled rectangle shows its ambient green, so neither the line style nor the line colour
    // has stuck to it.
    EXPECT_TRUE(pixel(kRight, 50).near(kGreen)) << pixel(kRight, 50);
    int blues = 0;
    int greens = 0;
    // Row 40 crosses upright sides and diagonals of both outlines. The loop stops before column
    // 50, where the filled green rectangle begins, so a green pixel here would be a line coloured
    // by its material.
    for (int x = 0; x < 49; ++x) {
        blues += pixel(x, 40).near(kBlue);
        greens += pixel(x, 40).near(kGreen);
    }
    EXPECT_GE(blues, 4) << "sides of both rectangles";
    EXPECT_EQ(0, greens);
}

TEST_F(sglStateletDrawing, CoversSurfacesWithTextures) {
    auto texture = makeTexture(2, 1, {255, 0, 0, 0, 0, 255});
    const auto left = makeHalf(false, -5, {1, 1, 1, 1});
    setTexCoords(*left);
    add(left, {texture});
    add(makeHalf(true, -5, {1, 1, 1, 1}));
    render();
    // The two texels cover 25 columns each; 12 and 37 lie in their middles.
    EXPECT_TRUE(pixel(12, 50).near(kRed)) << pixel(12, 50);
    EXPECT_TRUE(pixel(37, 50).near(kBlue)) << pixel(37, 50);
    EXPECT_TRUE(pixel(kRight, 50).near(kWhite)) << "textured like the left one";

    // Changes show with the next picture.
    texture->setImage(makeImage({0, 255, 0}), GL_RGB, GL_UNSIGNED_BYTE, 1, 1);
    render();
    EXPECT_TRUE(pixel(12, 50).near(kGreen)) << pixel(12, 50);
    // A null image is refused, but the former one goes as well: the surface is back to its own
    // white.
    EXPECT_FALSE(texture->setImage(nullptr, GL_RGB, GL_UNSIGNED_BYTE, 1, 1));
    render();
    EXPECT_TRUE(pixel(12, 50).near(kWhite)) << pixel(12, 50);
}

TEST_F(sglStateletDrawing, CombinesTheTexturesOfSeveralUnits) {
    if (sgl::s_num_texture_units < 2) GTEST_SKIP() << "the driver has one texture unit";
    const auto first = makeTexture(2, 1, {255, 0, 0, 0, 0, 255});
    const auto second = makeTexture(1, 2, {255, 255, 255, 0, 255, 0});
    auto adding = sglMake<sglTexEnv>();
    adding->setMode(GL_ADD);
    const auto left = makeHalf(false, -5, {1, 1, 1, 1});
    setTexCoords(*left, 2);
    add(left, {first, sglMake<sglMultiTextureStatelet>(second.get(), 1),
               sglMake<sglMultiTextureStatelet>(adding.get(), 1)});
    const auto right = makeHalf(true, -5, {1, 1, 1, 1});
    setTexCoords(*right, 2);
    add(right, {first, sglMake<sglMultiTextureStatelet>(second.get(), 1)});
    render();
    // The first texture is red at this column; the second is white in the lower half and green in
    // the upper. Adding them gives white and yellow.
    EXPECT_TRUE(pixel(12, 25).near(kWhite)) << pixel(12, 25);
    EXPECT_TRUE(pixel(12, 75).near({255, 255, 0})) << pixel(12, 75);
    // Here the units multiply: red by white stays red, red by green is black. The GL_ADD of the
    // left half must not carry over.
    EXPECT_TRUE(pixel(62, 25).near(kRed)) << pixel(62, 25);
    EXPECT_TRUE(pixel(62, 75).near(kBlack)) << pixel(62, 75);
}

TEST_F(sglStateletDrawing, MakesAndMovesTextureCoordinates) {
    const auto texture = makeTexture(2, 1, {255, 0, 0, 0, 0, 255});
    auto generation = sglMake<sglTexGen>();
    // No coordinates are set, so s comes from x. Column 12 is about x = -0.75, which repeats as
    // 0.25, the red texel; column 37 gives 0.75, the blue one.
    generation->setMode(GL_S, GL_OBJECT_LINEAR); // from -1 to 0 in the left half
    add(makeHalf(false, -5, {1, 1, 1, 1}), {texture, generation});
    auto matrix = sglMake<sglTextureMatrix>();
    const sglMatrixf moved = sglMatrixf::translation({0.5f, 0, 0});
    matrix->setMatrix(&moved);
    add(makeHalf(true, -5, {1, 1, 1, 1}), {texture, generation, matrix});
    render();
    EXPECT_TRUE(pixel(12, 50).near(kRed)) << pixel(12, 50);
    EXPECT_TRUE(pixel(37, 50).near(kBlue)) << pixel(37, 50);
    // The matrix adds 0.5 to the generated s: column 62 goes from 0.25 to 0.75, and column 87 from
    // 0.75 to 1.25, which repeats as 0.25.
    EXPECT_TRUE(pixel(62, 50).near(kBlue)) << pixel(62, 50);
    EXPECT_TRUE(pixel(87, 50).near(kRed)) << pixel(87, 50);
}

TEST_F(sglStateletDrawing, ShrinksTexturesWhetherOrNotTheDriverDoes) {
    // Stripes as wide as a texel, so small that only their average can be seen.
    Bytes stripes;
    // Three bytes make a texel, so i / 3 % 2 alternates white and black ones. With 512 of them
    // over 50 columns, about ten fall on a pixel and average to 127.
    for (int i = 0; i < 512 * 3; ++i)
        stripes.push_back(i / 3 % 2 ? 0 : 255);
    const bool formerly = sgl::s_generate_mipmap;
    const bool software = std::exchange(sgl::s_software_driver, false);
    for (const bool byDriver : {true, false}) {
        // Generation is not switched on for a driver that came without it; both passes then run
        // with it off.
        sgl::s_generate_mipmap = byDriver && formerly;
        auto texture = makeTexture(512, 1, stripes);
        texture->setAutoMipmap(true);
        texture->setMinFilter(GL_LINEAR_MIPMAP_LINEAR);
        const auto left = makeHalf(false, -5, {1, 1, 1, 1});
        setTexCoords(*left);
        sglGeode* const geode = add(left, {texture});
        render();
        EXPECT_TRUE(pixel(20, 50).near({127, 127, 127}, 4)) << pixel(20, 50) << byDriver;
        EXPECT_GT(texture->getInternalSize(), 512u);
        scene->removeChild(geode);
    }
    sgl::s_generate_mipmap = formerly;
    sgl::s_software_driver = software;
}

TEST_F(sglStateletDrawing, SharesTexturesWithEveryContextAndLeavesNone) {
    GLuint probe = 0;
    // Marks where to look for new texture names at the end, and stays allocated so that its own
    // name isn't handed out again.
    glGenTextures(1, &probe);
    auto texture = makeTexture(1, 1, {255, 0, 0});
    const auto left = makeHalf(false, -5, {1, 1, 1, 1});
    setTexCoords(*left);
    sglGeode* const geode = add(left, {texture});
    render();

    // One that shares nothing gets the image too, and takes its copy along when it goes.
    for (int i = 0; i < 2; ++i) {
        const auto other =
            i == 0 ? platform::GlContext::offscreen() : platform::GlContext::isolated();
        // Locals end in reverse order, so target and current are gone before the context they
        // need.
        const platform::GlCurrent current(other.get());
        const auto target = platform::GlTarget::create(kSize, kSize);
        target->push();
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        view->updateScene();
        view->cull();
        view->draw();
        // Pixels are stored row by row, kSize to a row.
        const auto found = target->read()[std::size_t(50) * kSize + kLeft];
        EXPECT_EQ(255, found[0]) << i;
        EXPECT_EQ(0, found[1]) << i;
        target->pop();
    }
    render();
    EXPECT_TRUE(pixel(kLeft, 50).near(kRed)) << pixel(kLeft, 50);

    // The scene, the statelets of the drawable that left still holds, and the local reference must
    // all let go before the texture can be deleted.
    scene->removeChild(geode);
    left->setStatelets(0, {});
    texture = nullptr;
    // Released textures wait to be deleted, so another frame is drawn before looking for them.
    render();
    for (GLuint name = probe + 1; name < probe + 20; ++name)
        EXPECT_FALSE(glIsTexture(name)) << name;
    glDeleteTextures(1, &probe);
}

} // namespace
