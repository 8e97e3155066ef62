/*
 * Checks the index that state objects report for the state they hold, and how setters, driver
 * limits and texture units affect it. Equal small indexes stand for equal state, with UniqueIndex
 * for values that no small number covers. The tests build statelets or change them through
 * setters, then compare the index, a value read back or the printed text. Capabilities are
 * variables that outlive a test, so Pretend overwrites them only for a scope and puts them back.
 */
#include "sgl/draw/sglCapabilities.h"
#include "sgl/state/sglAlphaTest.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthRange.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglFog.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglLogicOp.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPolygonOffset.h"
#include "sgl/state/sglPolygonStipple.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTextureMatrix.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

constexpr int unique = sglStatelet::UniqueIndex;

/// Sets a capability of the driver for a test.
template <typename T>
class Pretend {
public:
    // The former value is copied in the initialiser list, before the body overwrites the
    // capability.
    Pretend(T& capability, T value) : m_capability(capability), m_former(capability) {
        capability = value;
    }
    // Runs on each way out of the scope, also when a fatal assertion returns early, so later tests
    // see the real capability.
    ~Pretend() { m_capability = m_former; }

private:
    // A reference to the caller's variable, which must outlive this object.
    T& m_capability;
    const T m_former;
};

TEST(sglStatelet, givesEqualIndexesToEqualStateOnly) {
    // Input that amounts to the default shares its index 0: a depth range of -0.5 to 2 clamps to 0
    // to 1, and a pattern of 0xFFFF leaves no gaps. GL_NEVER ignores the reference value 0.3 and
    // so gets a small index, while GL_GREATER depends on it and is unique.
    const struct {
        const char* what;
        sglRef<sglStatelet> statelet;
        int index;
    } cases[] = {
        {"default depth test", sglMake<sglDepthTest>(), 0},
        {"depth test", sglMake<sglDepthTest>(GL_LEQUAL), 2},
        {"alpha test that lets all through", sglMake<sglAlphaTest>(), 0},
        {"alpha test that lets none through", sglMake<sglAlphaTest>(GL_NEVER, 0.3f), 1},
        {"alpha test", sglMake<sglAlphaTest>(GL_GREATER, 0.3f), unique},
        {"two masked channels", sglMake<sglColorMask>(true, false, true, false), 10},
        {"whole depth range", sglMake<sglDepthRange>(-0.5, 2), 0},
        {"half the depth range", sglMake<sglDepthRange>(0.5, 1), unique},
        {"clockwise", sglMake<sglFrontFace>(GL_CW), 1},
        {"always clockwise", sglMake<sglFrontFaceCW>(), 1},
        {"solid lines", sglMake<sglLineStipple>(0xFFFF, 0), 0},
        {"dashed lines", sglMake<sglLineStipple>(0x00FF, 300), unique},
        {"impossible width", sglMake<sglLineWidth>(-2.f), 0},
        {"wide lines", sglMake<sglLineWidth>(1.5f), unique},
        {"logic operation", sglMake<sglLogicOp>(GL_XOR), 10},
        {"no offset", sglMake<sglPolygonOffset>(0.f, 0.f), 0},
        {"offset", sglMake<sglPolygonOffset>(1.f, 0.f), unique},
        {"lighting", sglMake<sglLighting>(true), 1},
        {"no fog", sglMake<sglFog>(), 0},
        {"fog", sglMake<sglFog>(GL_EXP), unique},
        {"blending", sglMake<sglBlending>(GL_ONE, GL_ONE, true), unique},
        {"material", sglMake<sglMaterial>(), unique},
    };
    // All cases fail on the same line, so the label tells which one it was.
    for (const auto& test : cases)
        EXPECT_EQ(test.index, test.statelet->getIndex()) << test.what;
}

TEST(sglStatelet, keepsItsIndexRightWhenItsValueChanges) {
    sglLineStipple stipple;
    // The factor 300 is cut to 255. The pattern 0x00FF has gaps, so the index must leave 0.
    stipple.setPattern(0x00FF, 300);
    EXPECT_EQ(255, stipple.getFactor());
    EXPECT_EQ(unique, stipple.getIndex());

    sglPolygonStipple holes;
    const sglPolygonStipple::Pattern pattern{1, 2, 3};
    holes.setPattern(&pattern);
    EXPECT_EQ(unique, holes.getIndex());
    // A null pattern takes the stipple away again, and the index has to follow back to 0.
    holes.setPattern(nullptr);
    EXPECT_EQ(0, holes.getIndex());

    sglTextureMatrix matrix;
    const sglMatrixf moved = sglMatrixf::translation({0.5f, 0, 0});
    matrix.setMatrix(&moved);
    EXPECT_EQ(unique, matrix.getIndex());
    // Setting the identity must undo the unique index of the translation, so the index can't be
    // fixed once a matrix has been set.
    matrix.setMatrix(&sglIdentity<float>);
    EXPECT_EQ(0, matrix.getIndex());
}

TEST(sglStatelet, fallsBackToWhatTheDriverHas) {
    sglTexEnv environment;
    environment.setMode(GL_REPLACE);
    EXPECT_EQ(2, environment.getIndex());
    environment.setLevelOfDetailBias(0.5f);
    EXPECT_EQ(unique, environment.getIndex());
    // Taken back first, because a bias makes the index unique, which would hide the 0 expected
    // below.
    environment.setLevelOfDetailBias(0);
    {
        // Must be in force when setMode is called: GL_COMBINE then turns into GL_MODULATE, whose
        // index is the default 0.
        const Pretend combine(sgl::s_texenv_combine, false);
        environment.setMode(GL_COMBINE);
        EXPECT_EQ(GLenum(GL_MODULATE), environment.getMode());
        EXPECT_EQ(0, environment.getIndex());
    }

    // Holds to the end of the test. A reflection map needs cube maps and leaves the index at 0; a
    // sphere map doesn't need them and is taken.
    const Pretend cubeMap(sgl::s_cube_map, false);
    sglTexGen generation;
    generation.setMode(GL_S, GL_REFLECTION_MAP);
    EXPECT_EQ(0, generation.getIndex());
    generation.setMode(GL_S, GL_SPHERE_MAP);
    EXPECT_EQ(unique, generation.getIndex());
}

TEST(sglStatelet, takesTheTypeOfItsTextureUnit) {
    // Two units are numbers 0 and 1, so unit 3 below gets the type -1, as does a missing statelet.
    const Pretend units(sgl::s_num_texture_units, 2);
    auto environment = sglMake<sglTexEnv>();
    environment->setMode(GL_DECAL);
    const sglMultiTextureStatelet second(environment.get(), 1);
    EXPECT_EQ(42, second.getType());
    EXPECT_EQ(1, second.getIndex());
    EXPECT_EQ(-1, sglMultiTextureStatelet(environment.get(), 3).getType());
    EXPECT_EQ(-1, sglMultiTextureStatelet(nullptr, 1).getType());
}

TEST(sglMaterial, changesOnlyTheFacesThatItIsAskedTo) {
    sglMaterial material;
    // This alpha shows in the diffuse colour of the back; the ambient colour of the back still
    // reads 1 as its last part.
    material.setAlpha(0.5f, GL_BACK);
    // Parts are clamped to 0 to 1: 1.5 reads back as 1 and -0.2 as 0.
    material.setAmbient(1.5f, -0.2f, 0.5f, GL_FRONT);
    EXPECT_EQ((sglVec4f{1, 0, 0.5f, 1}), material.getAmbient());
    EXPECT_EQ((sglVec4f{0.2f, 0.2f, 0.2f, 1}), material.getAmbient(GL_BACK));
    // Sets three parts on both faces but keeps the alpha of each: 1 in front, 0.5 at the back.
    material.setDiffuse(0, 0, 1, GL_FRONT_AND_BACK);
    EXPECT_EQ((sglVec4f{0, 0, 1, 1}), material.getDiffuse());
    EXPECT_EQ((sglVec4f{0, 0, 1, 0.5f}), material.getDiffuse(GL_BACK));
    material.setSpecular(0.3f, 0.3f, 0.3f, GL_FRONT);
    EXPECT_EQ((sglVec4f{1, 1, 1, 1}), material.getSpecular());
    // Shininess is clamped to OpenGL's range of 0 to 128, so 200 becomes 128 and -1 becomes 0.
    material.setShininess(200, GL_FRONT_AND_BACK);
    material.setShininess(-1, GL_BACK);
    EXPECT_EQ(128, material.getShininess());
    EXPECT_EQ(0, material.getShininess(GL_BACK));
}

TEST(sglMaterial, countsItsLeadingTextureLayers) {
    sglMaterial material;
    auto& layers = material.textureLayers;
    // A name alone doesn't make a layer count; the mapping set below is needed too.
    layers[0].name = "wood.jpg";
    EXPECT_EQ(0, material.getTextureCount());
    layers[0].mapping = 4;
    // Layer 3 is filled but layer 2 is not, so counting stops at 2. Filling the gap makes it 4.
    layers[1] = layers[3] = layers[0];
    EXPECT_EQ(2, material.getTextureCount());
    layers[2] = layers[0];
    EXPECT_EQ(4, material.getTextureCount());
    material.resetTextureLayers();
    EXPECT_EQ(0, material.getTextureCount());
}

TEST(sglStatelet, describesItself) {
    std::ostringstream text;
    sglMake<sglDepthTest>(GL_LEQUAL)->print(text, "  ");
    EXPECT_NE(std::string::npos,
              text.str().find("  sglStatelet: getType() = 11\n  sglStatelet: m_index = 2\n"
                              "  depth func: eLEQUAL\n"));
    text.str({});
    sglMake<sglTextureMatrix>()->print(text, "");
    EXPECT_NE(std::string::npos,
              text.str().find("matrix = ((1,0,0,0)(0,1,0,0)(0,0,1,0)(0,0,0,1))"));
}

} // namespace
