/*
 * Each test sets a lighting mode on the viewport's renderer, then reads back its list of lights
 * and the node that the first one hangs from. A light under the camera node turns with the viewer,
 * while one under the scene root stays with the model. The presets are checked by count and by the
 * blue of their last light; then come repeated modes, static lighting and a lamp that belongs to
 * the document.
 */
#include "engine/render/renderer/LitILight.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCamera.h"
#include "sgl/nodes/sglLight.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

/// A light of the document.
struct Lamp : PlainPart, LitILight {
    using PlainPart::PlainPart;
    std::uint32_t GetKinds() const override { return PlainPart::GetKinds() | LIT_KIND_LIGHT; }
    sglLight* GetSceneLight() const override { return m_light.get(); }

    sglRef<sglLight> m_light = sglMake<sglPositionalLight>();
};

class LitRendererLightsTest : public ViewportFixture {
protected:
    CLitRenderer& GetRenderer() { return m_viewport->GetRenderer(); }
    const sglNode* GetParent(std::size_t light = 0) {
        return GetRenderer().GetLights()[light]->getParent(0);
    }
    const sglNode* GetCameraNode() { return &m_viewport->GetCamera()->GetNode(); }
};

TEST_F(LitRendererLightsTest, EachPresetHasItsLights) {
    struct Case {
        std::int32_t mode;
        std::size_t count;
        float blue; // of the last light
    };
    // The scale is set before the mode in each round, so the blues are those for a scale of 0.5.
    for (const Case& c : {Case{1, 1, 0.5f}, Case{2, 2, 0.4f}, Case{3, 3, 0.05f}, Case{4, 3, 0.15f},
                          Case{5, 3, 0.25f}, Case{6, 2, 0.4f}, Case{7, 1, 1}, Case{8, 2, 0.5f},
                          Case{12, 3, 0.15f}}) {
        SCOPED_TRACE(c.mode);
        GetRenderer().SetDiffuseScale(0.5f);
        GetRenderer().SetLightingMode(c.mode);
        const auto& lights = GetRenderer().GetLights();
        ASSERT_EQ(c.count, lights.size());
        EXPECT_NEAR(c.blue, lights.back()->diffuse.z, 1e-6);
        EXPECT_EQ(GetCameraNode(), GetParent());
    }
}

TEST_F(LitRendererLightsTest, StayAsTheyAreFromFrameToFrame) {
    GetRenderer().SetLightingMode(8);
    // A copy, since auto drops the reference; otherwise one list could be compared with itself.
    const auto lights = GetRenderer().GetLights();
    GetRenderer().SetLightingMode(8);
    EXPECT_EQ(lights, GetRenderer().GetLights());
    GetRenderer().SetStaticLighting(true);
    EXPECT_EQ(GetScene().GetSceneRoot(), GetParent());
    GetRenderer().SetLightingMode(1);
    EXPECT_EQ(GetCameraNode(), GetParent()) << "the headlight always turns with the viewer";
}

TEST_F(LitRendererLightsTest, TheDocumentsOwnComeFirst) {
    const LitRef<Lamp> lamp = LitMake<Lamp>(m_core.get());
    lamp->SetGeode(MakeGeode({}).get());
    GetScene().AddActor(lamp.get());
    GetRenderer().SetLightingMode(0);
    ASSERT_EQ(1u, GetRenderer().GetLights().size());
    EXPECT_EQ(lamp->m_light, GetRenderer().GetLights()[0]);
    EXPECT_EQ(GetScene().GetSceneRoot(), GetParent());

    // The mode is set again so that the list follows the switch. With no lamp burning, one light
    // under the camera takes its place, and the lamp must be gone from the scene graph.
    lamp->m_light->setOn(false);
    GetRenderer().SetLightingMode(0);
    ASSERT_EQ(1u, GetRenderer().GetLights().size());
    EXPECT_NE(lamp->m_light, GetRenderer().GetLights()[0]) << "a headlight instead";
    EXPECT_EQ(GetCameraNode(), GetParent());
    EXPECT_EQ(0u, lamp->m_light->getNumParents());
}

} // namespace
