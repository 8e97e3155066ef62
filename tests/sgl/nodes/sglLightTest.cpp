/*
 * Checks the bounds lights report, the values their setters turn down, and the light they cast.
 * The first tests use bare light nodes; the scene tests hang a light under a transform before a
 * wall of small squares, render, and compare pixels at known places.
 */
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglLighting.h"

#include "tests/sgl/SceneFixture.h"

TEST(sglLight, ReachesAsFarAsItsAttenuationLetsItBeSeen) {
    struct Case {
        const char* name;
        sglVec3f attenuation;
        float falloff;
        float radius;
    };
    // Strength at distance r is 1 / (c + l*r + q*r*r), and the radius is where it falls to the
    // falloff: {1, 0, 1} gives 1 / (1 + 4) = 0.2 at 2, and {0, 3, 1} gives 1 / (6 + 4) = 0.1 at 2.
    const Case cases[] = {
        {"never weaker", {1, 0, 0}, 0.2f, -1},
        {"linear alone", {1, 1, 0}, 0.2f, -1},
        {"quadratic", {1, 0, 1}, 0.2f, 2},
        {"both", {0, 3, 1}, 0.1f, 2},
        {"weaker from the start", {9, 0, 1}, 0.2f, -1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        auto light = sglMake<sglPositionalLight>();
        // A bound computed here must not survive the setters that follow.
        light->getBound();
        light->setPosition({7, 8, 9});
        light->setAttenuation(c.attenuation.x, c.attenuation.y, c.attenuation.z);
        light->setFalloff(c.falloff);
        EXPECT_NEAR(c.radius, light->getBound().radius, 1e-4);
        EXPECT_EQ((sglVec3f{7, 8, 9}), light->getBound().center);
        EXPECT_NEAR(c.radius, sglClone(*light, 0)->getBound().radius, 1e-4);
    }
    EXPECT_GT(0, sglMake<sglDirectionalLight>()->getBound().radius);
}

TEST(sglLight, IgnoresWhatNoLightCanHave) {
    auto spot = sglMake<sglSpotLight>();
    spot->setAttenuation(-1, 2, 3);
    // Only the negative factor is turned down; the other two are taken.
    EXPECT_EQ((sglVec3f{1, 2, 3}), spot->getAttenuation());
    spot->setFalloff(0);
    EXPECT_FLOAT_EQ(0.2f, spot->getFalloff());
    spot->setDirection({0, 0, 0});
    EXPECT_EQ((sglVec3f{0, 0, -1}), spot->getDirection());
    spot->setExponent(-1);
    EXPECT_EQ(0, spot->getExponent());
    spot->setCutoff(1);
    // Just above pi/2, about 1.571, so the former cutoff of 1 stays.
    spot->setCutoff(1.6f);
    EXPECT_EQ(1, spot->getCutoff());
}

// OpenGL lights vertices, so the wall is cut into 10 by 10 squares: a cone of 0.1 has a radius of
// only 0.2 at the wall and needs vertices inside it, here those at x = 0.4 and 0.6.
class sglLightInScene : public SceneFixture {
protected:
    void SetUp() override {
        SceneFixture::SetUp();
        for (int x = -5; x < 5; ++x)
            for (int y = -5; y < 5; ++y)
                add(makeRectangle(x * .2f, y * .2f, x * .2f + .2f, y * .2f + .2f, -5, {1, 1, 1, 1}),
                    {sglMake<sglLighting>(true)});
    }

    /// Hangs the light half a unit to the right, two in front of the wall.
    void hang(sglLight& light) {
        auto transform = sglMake<sglTransform<float>>();
        transform->setMatrix(sglMatrixf::translation({0.5f, 0, -3}));
        transform->addChild(&light);
        scene->addChild(transform.get());
        render();
    }
};

TEST_F(sglLightInScene, ASpotLightsWhatItsConeMeets) {
    auto spot = sglMake<sglSpotLight>();
    spot->setCutoff(0.1f);
    hang(*spot);
    const GlPixel lit = pixel(75, 50), unlit = pixel(25, 50);
    EXPECT_LT(unlit.red + 100, lit.red);
    EXPECT_EQ(unlit, pixel(50, 50)) << "beside the cone";

    spot->setOn(false);
    render();
    EXPECT_EQ(unlit, pixel(75, 50));
}

TEST_F(sglLightInScene, ALightFadesWithTheDistance) {
    auto lamp = sglMake<sglPositionalLight>();
    // Strength is 1 / (0.5*r*r): 0.5 straight ahead at distance 2, about 0.47 in the middle of the
    // picture and 0.34 near its left edge.
    lamp->setAttenuation(0, 0, 0.5f);
    hang(*lamp);
    EXPECT_LT(pixel(5, 50).red, pixel(50, 50).red);
    EXPECT_LT(pixel(50, 50).red, pixel(75, 50).red);
}
