/*
 * Runs shader programs over surfaces while they are drawn, and then over the picture.
 * ApplySurfaceProgram picks a lighting program for the applied state and decides whether normals
 * are written too; ApplyScreenSpaceEffects later reads the depth and normals that this has left.
 * Each of its passes reads through an EffectInput, fills another image with FillWithProgram and
 * blends that over the picture. Occlusion and silhouettes share one image buffer, so each has to
 * be blended before the next begins.
 */
#include "engine/passes/effects/LitScreenEffects.h"

#include "engine/passes/effects/LitPlainGLState.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglDepthSplit.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexEnv.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

namespace {

// The assignment is what matters: it registers the maker during static initialization, and the
// bool just gives it a place at namespace scope.
[[maybe_unused]] const bool s_bScreenEffectsPlugged =
    (LitIScreenEffects::s_pMake = [](CLitRenderer& renderer) -> std::unique_ptr<LitIScreenEffects> {
        return std::make_unique<LitScreenEffects>(renderer);
    });

/// Of the viewport's size, and free while the scene is drawn.
constexpr LitFrameBufferSlot EFFECT_IMAGE_BUFFER = LIT_BUFFER_CAPPING;
// The values are used in arithmetic: BlurArea adds twice the kind to the number of the first
// program.
enum EffectBlur : int { EFFECT_BLUR_5 = 0, EFFECT_BLUR_9 = 1, EFFECT_BLUR_CUSTOM = 2 };

/// An attachment that programs read on a texture unit while it lives.
class EffectInput {
public:
    EffectInput(CLitGLFrameBuffer& buffer, LitAttachment attachment, int unit)
        : m_buffer(buffer), m_attachment(attachment) {
        buffer.BindTexture(attachment, unit);
        // Whichever unit the binding has selected, later texture calls find unit 0 active.
        sgl::glActiveTexture(GL_TEXTURE0);
    }
    ~EffectInput() {
        m_buffer.UnbindTexture(m_attachment);
        sgl::glActiveTexture(GL_TEXTURE0);
    }
    // A copy would unbind the texture a second time, perhaps while the first object still needs
    // it.
    EffectInput(const EffectInput&) = delete;
    EffectInput& operator=(const EffectInput&) = delete;

private:
    CLitGLFrameBuffer& m_buffer;
    const LitAttachment m_attachment;
};

LitAttachment GetDepthInput(const CLitGLFrameBuffer& buffer) {
    return buffer.GetAttachments() & LIT_ATTACH_DEPTH_STENCIL ? LIT_ATTACH_DEPTH_STENCIL
                                                              : LIT_ATTACH_DEPTH;
}

/// Over the whole viewport, with identity matrices.
void DrawEffectQuad(const CLitGLFrameBuffer& source) { source.DrawQuad(-1, 1, 2, -2); }

/// Over the target, whose alpha stays.
void BlendEffectImage(CLitGLFrameBuffer& image, bool premultiplied = false) {
    // This group holds the colour mask, the blend switch and the blend function, which is
    // everything changed below.
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    glEnable(GL_BLEND);
    // Without this, the function set by LitPlainGLState applies, which multiplies the image by its
    // own alpha. An image that already contains its alpha would be darkened twice by that.
    if (premultiplied) glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    image.DrawTexture(-1, 1, 2, -2);
    glPopAttrib();
}

// Modes without a case of their own, among them OpenGL's initial GL_MODULATE, count as modulation.
LitTextureMode GetTextureMode(const sglTexEnv& environment) {
    switch (environment.getMode()) {
    case GL_DECAL:
        return LitTextureMode::LIT_DECAL;
    case GL_REPLACE:
        return LitTextureMode::LIT_REPLACE;
    case GL_BLEND:
        return LitTextureMode::LIT_BLEND;
    case GL_ADD:
        return LitTextureMode::LIT_ADD;
    default:
        return LitTextureMode::LIT_MODULATE;
    }
}

/// What a lighting program has to know of the state to give the same colours as OpenGL without one.
std::uint32_t GetSurfaceFlags(const sglStateCache& state) {
    using namespace sglStateletType;
    std::uint32_t flags = 0;
    const GLenum colored = state.getApplied<sglMaterial>(Material).getColorMaterialMode();
    if (colored == GL_DIFFUSE || colored == GL_AMBIENT_AND_DIFFUSE)
        flags |= LIT_LIGHTING_VERTEX_COLORS;
    if (colored == GL_AMBIENT_AND_DIFFUSE) flags |= LIT_LIGHTING_AMBIENT_VERTEX_COLORS;
    // The program gets two samplers, sTexture0 and sTexture1, so textures on further units are
    // left out.
    const unsigned units = std::min(sgl::s_num_texture_units, 2);
    for (unsigned unit = 0; unit < units; ++unit) {
        // Index 0 is that of the statelets that do nothing.
        if (!state.getApplied<sglTexturingStatelet>(Texture, unit).getIndex()) continue;
        flags |= LitTextureFlags(unit, GetTextureMode(state.getApplied<sglTexEnv>(TexEnv, unit)),
                                 state.getApplied<sglTexturingStatelet>(TexGen, unit).getIndex());
    }
    return flags;
}

} // namespace

// When another buffer than the scene's is on top, the result is null: lighting programs, occlusion
// and glow then drop out. Silhouettes do not ask for this target and can still be drawn.
CLitGLFrameBuffer* LitScreenEffects::GetEffectTarget() const {
    const CLitRC* const rc = m_renderer.GetRC();
    CLitGLFrameBuffer* const target = rc ? rc->GetTopFrameBuffer() : nullptr;
    return target && target == rc->GetFrameBuffer(LIT_BUFFER_SCENE) ? target : nullptr;
}

bool LitScreenEffects::FindsSilhouettes() const {
    return m_renderer.IsSilhouetteMode() &&
           CLitPreferences::GetInstance().GetHardwareSupportSilhouetteShader();
}

// Lighting

void LitScreenEffects::UpdateShadowMap() {
    // Only light that is computed for each pixel looks into the map.
    if (m_renderer.IsPerPixelLightingActive()) m_shadowMap.Update();
}

// Leaves a lighting program in use, or none, for the surfaces drawn next, and the normals attached
// to the scene's buffer or not. Each call settles both anew, so nothing carries over from the
// surface before.
void LitScreenEffects::ApplySurfaceProgram(const sglStateCache& state) {
    constexpr int SHADOW_UNIT = 2;
    CLitGLFrameBuffer* const scene = GetEffectTarget();
    const auto& material = state.getApplied<sglMaterial>(sglStateletType::Material);
    const bool ofPart = material.litByProgram, opaque = material.getAlpha() == 1;
    const bool depthOnly = m_renderer.GetDrawnMode() == LIT_RENDER_SILHOUETTE;
    if (depthOnly && FindsSilhouettes()) {
        // Opaque parts then leave just their depth, in which the silhouettes are found. The mask
        // is set in either case, because the surface before may have needed the opposite.
        const GLboolean colored = !ofPart || !opaque;
        glColorMask(colored, colored, colored, colored);
    }
    CLitShaderManager& shaders = m_renderer.GetRC()->GetShaderManager();
    const std::uint32_t wanted = shaders.GetExtraLightingFlags();
    CLitShaderProgram* const program =
        scene && ofPart && !depthOnly && (wanted & (LIT_LIGHTING_NORMALS | LIT_LIGHTING_PER_PIXEL))
            ? shaders.GetLightingProgram(GetSurfaceFlags(state))
            : nullptr;
    // Translucent surfaces write no normals: they neither get nor give occlusion.
    if (program && opaque && (wanted & LIT_LIGHTING_NORMALS))
        scene->AttachDeferredTargets();
    else if (scene)
        scene->DetachDeferredTargets();
    // Fixed lighting has to draw this surface; the program of the one before would otherwise stay
    // in use.
    if (!program) return CLitShaderProgram::UseNone();

    program->Begin();
    program->SetUniform("sTexture0", 0);
    program->SetUniform("sTexture1", 1);
    program->SetUniform("sNearest", sglDepthSplit::getUnit());
    // The scene is not null from here on, since a program is chosen only together with it.
    const bool splits = sglDepthSplit::isActive();
    program->SetUniform("toNearest", splits ? 1.0f / float(scene->GetWidth()) : 0,
                        splits ? 1.0f / float(scene->GetHeight()) : 0, -sglDepthSplit::TOLERANCE);
    // A program built without shadows lacks this uniform, and then needs no map. It stays in use
    // all the same.
    if (!program->HasUniform("sShadow1")) return;
    program->SetUniform("sShadow1", SHADOW_UNIT);
    m_shadowMap.Bind(SHADOW_UNIT);
}

// Passes over the picture

void LitScreenEffects::ApplyScreenSpaceEffects() {
    CLitRC* const rc = m_renderer.GetRC();
    CLitGLFrameBuffer* const target = rc ? rc->GetTopFrameBuffer() : nullptr;
    CLitGLFrameBuffer* const image = rc ? rc->GetFrameBuffer(EFFECT_IMAGE_BUFFER) : nullptr;
    // If both were the same buffer, a pass would read the image that it is drawing into.
    if (!target || !image || target == image || !m_renderer.GetCamera()) return;
    // Done before deciding on effects: the last surface may have left its program in use and its
    // normals attached, even if no pass follows.
    CLitShaderProgram::UseNone();
    target->DetachDeferredTargets();
    const bool allowed = GetEffectTarget();
    const bool occlusion = allowed && m_renderer.IsAmbientOcclusionActive() &&
                           m_renderer.GetDrawnMode() != LIT_RENDER_SILHOUETTE;
    const bool glow = allowed && m_renderer.IsGlowActive();
    if (!occlusion && !glow && !FindsSilhouettes()) return;

    // The view is in the middle of drawing, and goes on in the state that it has left.
    const LitPlainGLState state(target->GetWidth(), target->GetHeight());
    // The order shows in the picture: the glow is taken from colours that occlusion has already
    // darkened, and the silhouettes come last, so that they neither glow nor are darkened.
    if (occlusion) ApplyAmbientOcclusion(*target, *image);
    if (glow) ApplyGlow(*target);
    if (FindsSilhouettes()) ApplySilhouette(*target, *image);
}

// The caller has the program in use and its inputs bound. If the buffer cannot be pushed, nothing
// is drawn.
void LitScreenEffects::FillWithProgram(CLitGLFrameBuffer& buffer, LitAttachment attachment,
                                       const CLitGLFrameBuffer& source) const {
    if (!m_renderer.GetRC()->PushFrameBuffer(&buffer, attachment)) return;
    // The buffer may be of another size than the target, as the small one of the glow is; the
    // target's viewport has to return for the blending.
    glPushAttrib(GL_VIEWPORT_BIT);
    glViewport(0, 0, buffer.GetWidth(), buffer.GetHeight());
    // Where the program writes nothing, zero colour and alpha remain, which change nothing when
    // blended. The clear colour is not in the saved group; it comes back when LitPlainGLState
    // ends.
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    DrawEffectQuad(source);
    glPopAttrib();
    m_renderer.GetRC()->PopFrameBuffer();
}

void LitScreenEffects::ApplyAmbientOcclusion(CLitGLFrameBuffer& scene, CLitGLFrameBuffer& image) {
    CLitShaderProgram* const program = m_renderer.GetProgram(LIT_PROGRAM_SSAO);
    if (!program) return;
    constexpr int DEPTH_UNIT = 1, NORMALS_UNIT = 2;
    const bool dedicated = CLitPreferences::GetInstance().GetHardwareSupportDedicatedDepthBuffer();
    const CLitCamera& camera = *m_renderer.GetCamera();
    const auto range = float(camera.GetFar() - camera.GetNear());
    // The program expects a perspective. Depth without one is linear, as from far away; the
    // radius, which the program shrinks with the distance, is enlarged to make up for that.
    const float near = camera.IsPerspective() ? float(camera.GetNear()) : 10 * range;
    // Without perspective the factor is 11 whatever the range: for a range of 100, near is 1000,
    // and (1000 + 100) / 100 = 11.
    const float radius = ScreenToDrawnPixels(m_renderer.m_effects.m_fAmbientOcclusionRadius) *
                         (camera.IsPerspective() ? 1 : (near + range) / range);
    {
        const EffectInput depth(scene, dedicated ? LIT_ATTACH_DEPTH_COLOR : GetDepthInput(scene),
                                DEPTH_UNIT);
        const EffectInput normals(scene, LIT_ATTACH_NORMALS, NORMALS_UNIT);
        program->Begin();
        program->SetUniform("texture0", DEPTH_UNIT);
        program->SetUniform("texture2", NORMALS_UNIT);
        program->SetUniform("NearFar", near, near + range, range);
        program->SetUniform("radius", radius);
        FillWithProgram(image, LIT_ATTACH_COLOR, scene);
        program->End();
        // Stays inside the block, because the blur still reads the depth and normals that are
        // unbound at its end.
        BlurAmbientOcclusion(image);
    }
    BlendEffectImage(image);
}

// The scene's depth is bound to unit 1, its normals to unit 2.
void LitScreenEffects::BlurAmbientOcclusion(CLitGLFrameBuffer& image) {
    // A window on a dense screen takes no more samples than one on an ordinary screen.
    const float reach = std::max(ScreenToDrawnPixels(OCCLUSION_BLUR), 1.0f);
    // A tile may take 12 samples where a window takes 3.
    const float mostSamples = LitTile::GetCurrent() ? 4 * OCCLUSION_BLUR : OCCLUSION_BLUR;
    // The second direction blurs the result of the first, which the swap has made the colour
    // attachment. If one program is missing, the other still runs.
    for (const int kind : {LIT_PROGRAM_DRAW_SSAO_X, LIT_PROGRAM_DRAW_SSAO_Y}) {
        CLitShaderProgram* const program = m_renderer.GetProgram(kind);
        if (!program) continue;
        {
            const EffectInput occlusion(image, LIT_ATTACH_COLOR, 0);
            program->Begin();
            program->SetUniform("texture0", 0);
            program->SetUniform("texture1", 1);
            program->SetUniform("texture2", 2);
            program->SetUniform("powerFactor", m_renderer.m_effects.m_fAmbientOcclusionPower);
            program->SetUniform("reach", reach);
            // If 3 screen pixels are 6 drawn ones, a window steps by 6 / 3 = 2 pixels; a tile gets
            // 6 / 12, raised to 1, so that no pixel is sampled twice.
            program->SetUniform("stride", std::max(reach / mostSamples, 1.0f));
            // Goes to the spare, since reading a texture while drawing into it gives undefined
            // results.
            FillWithProgram(image, LIT_ATTACH_SPARE, image);
            program->End();
        }
        // The input has to end first: after the swap, LIT_ATTACH_COLOR stands for the other
        // texture.
        image.SwapWithSpare(LIT_ATTACH_COLOR);
    }
}

void LitScreenEffects::ApplyGlow(CLitGLFrameBuffer& scene) {
    CLitShaderProgram* const program = m_renderer.GetProgram(LIT_PROGRAM_GLOW);
    CLitGLFrameBuffer* const glow = m_renderer.GetRC()->GetFrameBuffer(LIT_BUFFER_GLOW);
    if (!program || !glow) return;
    const bool cutOut = m_renderer.m_imageBackground.has_value();
    {
        const EffectInput color(scene, LIT_ATTACH_COLOR, 0);
        program->Begin();
        program->SetUniform("texture0", 0);
        program->SetUniform("cutOutFactor", cutOut ? m_renderer.m_effects.m_fGlowPower : 0.0f);
        FillWithProgram(*glow, LIT_ATTACH_COLOR, scene);
        program->End();
    }
    // The tiles of a large image show less than the window: there it reaches farther.
    const LitTile* const tile = LitTile::GetCurrent();
    const double share = tile ? (tile->m_pixels.right - tile->m_pixels.left) / scene.GetWidth() : 1;
    // With a share of 0.25 the reach grows from 9 to 36 texels; in a glow buffer 128 texels wide
    // it is then held at 128 / 4 = 32.
    const int reach = int(std::min(GLOW_REACH / share, glow->GetWidth() / 4.0));
    BlurAttachment(share < 1 ? EFFECT_BLUR_CUSTOM : EFFECT_BLUR_9, *glow, LIT_ATTACH_COLOR,
                   m_renderer.m_effects.m_fGlowPower, reach);
    BlendEffectImage(*glow, cutOut);
}

void LitScreenEffects::ApplySilhouette(CLitGLFrameBuffer& target, CLitGLFrameBuffer& image) {
    CLitShaderProgram* const program = m_renderer.GetProgram(LIT_PROGRAM_SILHOUETTE);
    if (!program) return;
    const CLitCamera& camera = *m_renderer.GetCamera();
    {
        const EffectInput depth(target, GetDepthInput(target), 0);
        program->Begin();
        program->SetUniform("texture0", 0);
        // One unit of length as a share of the depth range: with near at 50 and far at 250, 1 /
        // 200 = 0.005.
        program->SetUniform("threshold", float(1 / (camera.GetFar() - camera.GetNear())));
        // Whole pixels, and at least one: 1.6 becomes 2, while 0.3 rounds to 0 and is raised to 1.
        program->SetUniform("reach", std::max(std::round(ScreenToDrawnPixels(1)), 1.0f));
        FillWithProgram(image, LIT_ATTACH_COLOR, target);
        program->End();
    }
    BlendEffectImage(image);
}

void LitScreenEffects::BlurAttachment(int kind, CLitGLFrameBuffer& buffer, LitAttachment attachment,
                                      float glow, int size) {
    BlurArea(m_renderer, kind, buffer, attachment, glow, size, {});
}

void LitScreenEffects::BlurArea(const CLitRenderer& renderer, int kind, CLitGLFrameBuffer& buffer,
                                LitAttachment attachment, float glow, int size, const QRect& area) {
    // The kind becomes part of a program number, so it is checked first. Kind 1 gives
    // LIT_PROGRAM_BLUR_5_X + 2 and LIT_PROGRAM_BLUR_5_Y + 2; the programs therefore have to stay
    // numbered in such pairs.
    if (kind < EFFECT_BLUR_5 || kind > EFFECT_BLUR_CUSTOM) return;
    CLitShaderProgram* const across = renderer.GetProgram(LIT_PROGRAM_BLUR_5_X + 2 * kind);
    CLitShaderProgram* const upright = renderer.GetProgram(LIT_PROGRAM_BLUR_5_Y + 2 * kind);
    // With just one of the two, the picture would be smeared in a single direction.
    if (!across || !upright) return;
    for (CLitShaderProgram* const program : {across, upright}) {
        // Uniforms reach the program in use, so it is begun just to set them; ApplyFilter is then
        // handed the program itself.
        program->Begin();
        program->SetUniform("nSize", size);
        program->SetUniform("glowFactor", glow);
        program->End();
        buffer.ApplyFilter(program, attachment, area);
    }
}
