/*
 * Decides which effects take part in a pass and connects them to the drawing of the scene graph.
 * Each query combines the viewport's wish, the preferences and the kind of pass through
 * IsEffectActive. StartEffects turns the answers into lighting flags and installs up to two global
 * hooks, through which the drawing code calls back into the screen effects. Because the hooks are
 * global and carry a bare pointer, EndEffects has to run after the pass and before those effects
 * go away.
 */
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "sgl/draw/sglCullDrawablePool.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/state/sglStateCache.h"

#include <algorithm>

namespace {

/// Of the preferences: who decides about an effect.
enum Control : int { CONTROL_VIEWPORT = 0, CONTROL_ON = 1 };
/// When it is drawn.
enum Action : int { ACTION_ALWAYS = 0, ACTION_AT_REST = 1, ACTION_AT_BEST = 2, ACTION_HARD = 3 };

} // namespace

// Control 1 switches the effect on whatever the viewport wants, control 0 leaves it to the
// viewport, and any other value means off. With control 0, wanted true and action 1, the effect
// shows only in an idle or high quality pass. An unknown action also means off.
bool CLitRenderer::IsEffectActive(bool wanted, int control, int action) const {
    if (control != CONTROL_ON && !(control == CONTROL_VIEWPORT && wanted)) return false;
    switch (action) {
    case ACTION_ALWAYS:
    case ACTION_HARD:
        return true;
    case ACTION_AT_REST:
        return m_switches.m_bIdlePass || m_switches.m_bHighQualityPass;
    case ACTION_AT_BEST:
        return m_switches.m_bHighQualityPass;
    default:
        return false;
    }
}

bool CLitRenderer::IsDepthOfFieldActive() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    return IsEffectActive(m_effects.m_bDepthOfField, int(preferences.GetDepthOfFieldControl()),
                          int(preferences.GetDepthOfFieldAction()));
}

bool CLitRenderer::IsAmbientOcclusionActive() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    return m_bLighting && IsEffectActive(m_effects.m_bAmbientOcclusion,
                                         int(preferences.GetAmbientOcclusionControl()),
                                         int(preferences.GetAmbientOcclusionAction()));
}

// A single positional light is enough to ask for this, even if the viewport's own switch is off. A
// null light fails the cast and does not count.
bool CLitRenderer::WantsPerPixelLighting() const {
    const auto isLamp = [](const sglRef<sglLight>& light) {
        return dynamic_cast<const sglPositionalLight*>(light.get());
    };
    return m_effects.m_bPerPixelLighting || std::ranges::any_of(m_lights, isLamp);
}

// Does not look at m_bLighting, unlike occlusion and shadows; StartEffects adds the flag only
// while lighting is on.
bool CLitRenderer::IsPerPixelLightingActive() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    return IsEffectActive(WantsPerPixelLighting(), int(preferences.GetPerPixelLightingControl()),
                          int(preferences.GetPerPixelLightingAction()));
}

bool CLitRenderer::IsShadowMapActive() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    return m_bLighting &&
           IsEffectActive(m_effects.m_bShadowMap, int(preferences.GetShadowMapControl()),
                          int(preferences.GetShadowMapAction()));
}

// Around a pass

bool CLitRenderer::StartEffects(CLitRC& rc) {
    // Returns false if no hook was installed. After true, either the closing hook alone is set,
    // for silhouettes, or the surface hook as well.
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    CLitGLFrameBuffer* const target = rc.GetTopFrameBuffer();
    const bool fast = IsFrameInterrupted() && preferences.GetCameraFpsMin() > 0;
    if (fast || !target || !m_screenEffects) return false;
    // Occlusion, per pixel light, shadows and glow need the scene buffer as target; silhouettes do
    // not ask for it.
    const bool allowed = target == rc.GetFrameBuffer(LIT_BUFFER_SCENE);
    const bool perPixel = allowed && IsPerPixelLightingActive();
    const bool occlusion = allowed && IsAmbientOcclusionActive();
    const bool shadows = allowed && IsShadowMapActive();
    // Comes before the hooks are set below, so the update does not run with them.
    if (shadows) m_screenEffects->UpdateShadowMap();

    const bool byProgram = perPixel || occlusion || shadows || (allowed && IsGlowActive()) ||
                           GetDrawnMode() == LIT_RENDER_SILHOUETTE;
    if (!byProgram && !IsSilhouetteMode()) return false;
    // A lambda without captures converts to a plain function pointer, so the object has to travel
    // separately as the hook's data.
    sgl::s_after_unsorted_hook = [](void* effects) {
        static_cast<LitIScreenEffects*>(effects)->ApplyScreenSpaceEffects();
    };
    sgl::s_after_unsorted_hook_data = m_screenEffects.get();
    if (!byProgram) return true;

    std::uint32_t flags = 0;
    if (occlusion) {
        flags |= LIT_LIGHTING_NORMALS;
        if (preferences.GetHardwareSupportDedicatedDepthBuffer()) flags |= LIT_LIGHTING_DEPTH_COLOR;
    }
    if (m_bLighting) {
        flags |= LIT_LIGHTING_ON | GetLightFlags();
        if (perPixel) flags |= LIT_LIGHTING_PER_PIXEL;
        // Soft shadows wait until the picture is at rest, if the preferences say so.
        const bool hard = !m_switches.m_bIdlePass && !m_switches.m_bHighQualityPass &&
                          preferences.GetShadowMapAction() != ACTION_ALWAYS;
        // Shadows enter the flags only together with per pixel light. With ACTION_HARD, a pass in
        // motion gets the plain shadow flag, and an idle pass gets the smooth one in addition.
        if (perPixel && shadows)
            flags |= LIT_LIGHTING_SHADOW | (hard ? 0u : LIT_LIGHTING_SMOOTH_SHADOW);
    }
    rc.GetShaderManager().SetExtraLightingFlags(flags);

    // Clears one attachment alone by making it the target for a moment. If it cannot be pushed,
    // nothing is cleared and nothing may be popped.
    const auto clear = [&](LitAttachment attachment, float red, float green, float blue,
                           float alpha) {
        if (!rc.PushFrameBuffer(target, attachment)) return;
        glClearColor(red, green, blue, alpha);
        glClear(GL_COLOR_BUFFER_BIT);
        rc.PopFrameBuffer();
    };
    // A normal that faces the viewer; the farthest depth.
    if (flags & LIT_LIGHTING_NORMALS) clear(LIT_ATTACH_NORMALS, 0.5f, 0.5f, 1, 0);
    if (flags & LIT_LIGHTING_DEPTH_COLOR) clear(LIT_ATTACH_DEPTH_COLOR, 1, 1, 1, 1);
    sgl::s_surface_hook = [](void* effects, const sglStateCache& state) {
        static_cast<LitIScreenEffects*>(effects)->ApplySurfaceProgram(state);
    };
    sgl::s_surface_hook_data = m_screenEffects.get();
    return true;
}

void CLitRenderer::EndEffects(CLitRC& rc) {
    sgl::s_after_unsorted_hook = nullptr;
    sgl::s_after_unsorted_hook_data = nullptr;
    // The surface hook doubles as the mark that StartEffects went the whole way. If only the
    // closing hook was set, there is no program or deferred target to release.
    if (!sgl::s_surface_hook) return;
    sgl::s_surface_hook = nullptr;
    sgl::s_surface_hook_data = nullptr;
    CLitShaderProgram::UseNone();
    if (CLitGLFrameBuffer* const target = rc.GetFrameBuffer(LIT_BUFFER_SCENE))
        target->DetachDeferredTargets();
    // The shadow map may be missing or may not have been bound in this pass, so both are tested
    // before unbinding.
    CLitGLFrameBuffer* const shadows = rc.GetFrameBuffer(LIT_BUFFER_SHADOW_MAP);
    if (shadows && shadows->IsTextureBound(LIT_ATTACH_DEPTH))
        shadows->UnbindTexture(LIT_ATTACH_DEPTH);
}
