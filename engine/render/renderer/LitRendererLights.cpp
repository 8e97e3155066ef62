/*
 * Decides which lights the view has and where in the scene graph they hang. SetLightingMode turns
 * the asked mode, the render mode, the preferences and the scales into one wanted set-up, compares
 * it with the one in place, and only on a difference detaches the old lights and attaches new
 * ones, taken from the document or built from the preset table. The setters for scales and static
 * lighting store their value and run it again. m_lights holds the lights in use and m_lightSetUp
 * what they were made for, so the two must change together.
 */
#include "engine/render/renderer/LitRenderer.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitILight.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"

#include <algorithm>

namespace {

/// Presets, as documents number them; others are LIT_LIGHTS_HEAVY_METAL.
enum LitLights : std::int32_t {
    // Has no rows in the preset table: SetLightingMode looks for the document's lights instead,
    // and takes LIT_LIGHTS_SOFT when it finds none.
    LIT_LIGHTS_OF_DOCUMENT = 0,
    LIT_LIGHTS_SOFT = 1,
    LIT_LIGHTS_MEDIUM = 2,
    LIT_LIGHTS_METAL = 3,
    LIT_LIGHTS_HEAVY_METAL = 4,
    LIT_LIGHTS_HIGH_CONTRAST = 5,
    LIT_LIGHTS_ILLUSTRATION = 6,
    LIT_LIGHTS_SINGLE = 7,
    // Also the upper end of the range that SetLightingMode accepts; a preset numbered above it
    // would be taken for LIT_LIGHTS_HEAVY_METAL.
    LIT_LIGHTS_DEFAULT = 8
};

/// Slightly tinted white, stronger in highlights.
struct Tint {
    sglVec3f m_diffuse;
    sglVec3f m_specular;
};
constexpr Tint NEUTRAL{{1, 1, 1}, {1, 1, 1}};
constexpr Tint WARM{{1, 235 / 255.0f, 235 / 255.0f}, {1, 230 / 255.0f, 230 / 255.0f}};
constexpr Tint COOL{{232 / 255.0f, 248 / 255.0f, 1}, {232 / 255.0f, 248 / 255.0f, 1}};

struct PresetLight {
    LitLights m_preset;
    sglVec3f m_ambient;
    sglVec3f m_diffuse;
    sglVec3f m_specular;
    /// From the scene to the light.
    sglVec3f m_direction;
};

// Strengths multiply the tint channel by channel, while the ambient colour stays untinted. WARM
// with a diffuse strength of 0.65 gives red 0.65 and green and blue 0.65 * 235 / 255, about 0.6.
PresetLight MakeLight(LitLights preset, const sglVec3f& ambient, float diffuse, float specular,
                      const Tint& tint, const sglVec3f& direction) {
    return {preset, ambient, tint.m_diffuse * diffuse, tint.m_specular * specular, direction};
}

// Built on the first call and shared from then on. A preset has as many lights as it has rows, and
// they enter m_lights in row order, which gives GetLightFlags their numbers.
const std::vector<PresetLight>& GetPresetLights() {
    static const std::vector<PresetLight> lights{
        MakeLight(LIT_LIGHTS_SOFT, {}, 1, 0.2f, NEUTRAL, {0, 0, 1}),

        MakeLight(LIT_LIGHTS_MEDIUM, {0.2f, 0.2f, 0.3f}, 0.8f, 0.5f, NEUTRAL, {0.5f, 0.5f, 1}),
        MakeLight(LIT_LIGHTS_MEDIUM, {0.2f, 0.2f, 0.3f}, 0.8f, 0.6f, NEUTRAL, {-0.5f, -0.5f, -1}),

        MakeLight(LIT_LIGHTS_METAL, {0.2f, 0.2f, 0.2f}, 0.65f, 0.9f, NEUTRAL, {0.7f, 0.7f, 1}),
        MakeLight(LIT_LIGHTS_METAL, {}, 0.6f, 0.5f, NEUTRAL, {-0.7f, -0.7f, 1}),
        MakeLight(LIT_LIGHTS_METAL, {}, 0.1f, 0.3f, NEUTRAL, {-1, 1, -0.5f}),

        MakeLight(LIT_LIGHTS_HEAVY_METAL, {0.2f, 0.2f, 0.2f}, 0.65f, 0.7f, WARM, {1.4f, 0.7f, 1}),
        MakeLight(LIT_LIGHTS_HEAVY_METAL, {}, 0.65f, 0.6f, COOL, {-0.7f, -1.4f, 1}),
        MakeLight(LIT_LIGHTS_HEAVY_METAL, {}, 0.3f, 0.5f, NEUTRAL, {-1, 1, -0.5f}),

        MakeLight(LIT_LIGHTS_HIGH_CONTRAST, {0.2f, 0.2f, 0.2f}, 0.65f, 0.7f, WARM,
                  {-1.4f, -0.7f, 1}),
        MakeLight(LIT_LIGHTS_HIGH_CONTRAST, {}, 0.65f, 0.6f, COOL, {0.7f, 1.4f, 1}),
        MakeLight(LIT_LIGHTS_HIGH_CONTRAST, {}, 0.5f, 0.5f, NEUTRAL, {1, -1, -1}),

        {LIT_LIGHTS_ILLUSTRATION, {}, {0.8f, 0.8f, 0}, {}, {0.2f, 0, 1}},
        {LIT_LIGHTS_ILLUSTRATION, {}, {0, 0, 0.8f}, {}, {-0.2f, 0, 1}},

        {LIT_LIGHTS_SINGLE, {}, {1, 1, 1}, {}, {-1, 1, 1}},

        {LIT_LIGHTS_DEFAULT, {}, {1, 1, 1}, {1, 1, 1}, {-0.25f, 0.25f, 0.5f}},
        {LIT_LIGHTS_DEFAULT, {}, {0.25f, 0.25f, 0.5f}, {0.5f, 0.5f, 0.5f}, {0.25f, -0.75f, 0}},
    };
    return lights;
}

sglVec4f Opaque(const sglVec3f& color) { return {color.x, color.y, color.z, 1}; }

// The scales act on diffuse and specular only: a diffuse of 0.65 with a scale of 0.5 becomes
// 0.325, whereas the ambient colour stays as the table has it.
sglRef<sglLight> BuildLight(const PresetLight& preset, float diffuseScale, float specularScale) {
    // These two are what they are.
    const bool fixed =
        preset.m_preset == LIT_LIGHTS_SINGLE || preset.m_preset == LIT_LIGHTS_DEFAULT;
    const auto light = sglMake<sglDirectionalLight>();
    light->ambient = Opaque(preset.m_ambient);
    light->diffuse = Opaque(preset.m_diffuse * (fixed ? 1 : diffuseScale));
    light->specular = Opaque(preset.m_specular * (fixed ? 1 : specularScale));
    // Warm and cool colours reach what faces away too.
    if (preset.m_preset == LIT_LIGHTS_ILLUSTRATION) light->ambient = light->diffuse;
    light->setDirection(preset.m_direction);
    return light;
}

// Each removal shortens the light's list of parents, so taking the first until none is left
// reaches them all. The caller must hold a reference, as the parents' own go away here.
void Detach(sglLight& light) {
    while (light.getNumParents())
        light.getParent(0)->removeChild(&light);
}

} // namespace

// Keeps the mode as it was asked for, even when something else overrides it below, so that the
// setters can repeat the request once the circumstances have changed.
void CLitRenderer::SetLightingMode(std::int32_t mode) {
    m_nLightingMode = mode;
    const std::int32_t renderMode = GetRenderMode();
    const bool illustrates =
        renderMode >= LIT_RENDER_ILLUSTRATION && renderMode <= LIT_RENDER_PLAIN_ILLUSTRATION;
    // The scales are part of the comparison with m_lightSetUp, so changing one is enough to have
    // the preset lights built anew.
    LightSetUp wanted{mode, false, m_fDiffuseScale, m_fSpecularScale};
    if (CLitPreferences::GetInstance().GetTypeSettings() == 2)
        wanted.m_nPreset = LIT_LIGHTS_SOFT;
    else if (illustrates)
        wanted.m_nPreset = LIT_LIGHTS_ILLUSTRATION;
    else if (mode < LIT_LIGHTS_OF_DOCUMENT || mode > LIT_LIGHTS_DEFAULT)
        wanted.m_nPreset = LIT_LIGHTS_HEAVY_METAL;

    Lights lights;
    if (wanted.m_nPreset == LIT_LIGHTS_OF_DOCUMENT) {
        lights = FindDocumentLights();
        if (lights.empty()) wanted.m_nPreset = LIT_LIGHTS_SOFT;
    }
    // These always turn with the viewer; the document's own never do.
    const bool turns = illustrates || wanted.m_nPreset == LIT_LIGHTS_SOFT;
    // Lights of the document are static whatever the setting says. For presets the setting counts,
    // except for those that turn.
    wanted.m_bStatic = !lights.empty() || (m_bStaticLighting && !turns);

    // Comes before the early return, since another viewport may have left lights in the scene
    // although nothing has changed here.
    RemoveForeignLights();
    sglGroup* const parent = GetLightParent(wanted.m_bStatic);
    // The first light answers for all, as they are attached to the same parent below. A light
    // without a parent, or a missing parent node, counts as not in place.
    const bool inPlace = !m_lights.empty() && m_lights.front()->getNumParents() &&
                         m_lights.front()->getParent(0) == parent;
    // Document lights are compared one by one too: switching one off in the document changes the
    // list but not the set-up.
    if (inPlace && wanted == m_lightSetUp && (lights.empty() || lights == m_lights)) return;

    DetachLights();
    // The lights are gone by now but m_lightSetUp is still the old one. That does no harm to the
    // next call, because an empty m_lights is never in place.
    if (!m_pViewport) return;
    if (lights.empty())
        for (const PresetLight& light : GetPresetLights())
            if (light.m_preset == wanted.m_nPreset)
                lights.push_back(BuildLight(light, m_fDiffuseScale, m_fSpecularScale));
    for (const sglRef<sglLight>& light : lights) {
        if (parent) parent->addChild(light.get());
        m_lights.push_back(light);
    }
    m_lightSetUp = wanted;
}

// Other viewports leave theirs in the scene.
void CLitRenderer::RemoveForeignLights() {
    sglGroup* const root = GetLightParent(true);
    // Backwards, because a removal moves the later children down by one and a forward loop would
    // skip the next.
    for (std::size_t i = root ? root->getNumChildren() : 0; i-- > 0;) {
        auto* const light = dynamic_cast<sglLight*>(root->getChild(i));
        if (light && std::find(m_lights.begin(), m_lights.end(), light) == m_lights.end())
            root->removeChild(light);
    }
}

CLitRenderer::Lights CLitRenderer::FindDocumentLights() const {
    Lights lights;
    const CLitSceneManager* const scene = GetSceneManager();
    if (!scene) return lights;
    for (const CLitActor* const actor : scene->GetLights()) {
        const auto* const source = dynamic_cast<const LitILight*>(actor);
        sglLight* const light = source ? source->GetSceneLight() : nullptr;
        // A light that is switched off or whose actor isn't plainly shown is left out; if that
        // leaves none, SetLightingMode falls back to the soft preset.
        if (light && light->isOn() && actor->GetVisibilityMode() == LIT_MODE_SHOWN)
            lights.emplace_back(light);
    }
    return lights;
}

sglGroup* CLitRenderer::GetLightParent(bool isStatic) const {
    // Below the camera's node lights move with the viewer, below the scene's root they stay with
    // the parts. Null when there is no camera or no scene.
    if (!isStatic) {
        CLitCamera* const camera = GetCamera();
        return camera ? &camera->GetNode() : nullptr;
    }
    CLitSceneManager* const scene = GetSceneManager();
    return scene ? scene->GetSceneRoot() : nullptr;
}

void CLitRenderer::SetStaticLighting(bool on) {
    m_bStaticLighting = on;
    SetLightingMode(m_nLightingMode);
}

void CLitRenderer::SetDiffuseScale(float scale) {
    m_fDiffuseScale = scale;
    SetLightingMode(m_nLightingMode);
}

void CLitRenderer::SetSpecularScale(float scale) {
    m_fSpecularScale = scale;
    SetLightingMode(m_nLightingMode);
}

void CLitRenderer::AddLight(sglLight* light) {
    if (!m_pViewport || !light) return;
    // Without a parent node the light is still recorded. Being in m_lights keeps it from
    // RemoveForeignLights, but the next rebuild detaches it with the rest.
    if (sglGroup* const parent = GetLightParent(m_bStaticLighting)) parent->addChild(light);
    m_lights.emplace_back(light);
}

void CLitRenderer::RemoveLight(sglLight* light) {
    const auto found = std::find(m_lights.begin(), m_lights.end(), light);
    if (found == m_lights.end()) return;
    // Detached before it is erased, while m_lights still holds its reference.
    Detach(*light);
    m_lights.erase(found);
}

void CLitRenderer::DetachLights() {
    for (const sglRef<sglLight>& light : m_lights)
        Detach(*light);
    m_lights.clear();
}

std::uint32_t CLitRenderer::GetLightFlags() const {
    std::uint32_t flags = 0;
    // Only the first eight lights get flags; with ten in m_lights, numbers 8 and 9 are left out.
    for (std::size_t i = 0; i < std::min<std::size_t>(m_lights.size(), 8); ++i) {
        LitLightType type = LitLightType::LIT_DIRECTIONAL;
        if (dynamic_cast<const sglSpotLight*>(m_lights[i].get()))
            type = LitLightType::LIT_SPOT;
        else if (dynamic_cast<const sglPositionalLight*>(m_lights[i].get()))
            type = LitLightType::LIT_POSITIONAL;
        flags |= LitLightFlags(int(i), type);
    }
    return flags;
}
