#pragma once

#include "engine/passes/effects/LitShadowMap.h"
#include "engine/render/renderer/LitIRenderPasses.h"

#include <QRect>

class CLitShaderProgram;

/// Shader passes over the scene and over its opaque picture: per-pixel light with a shadow map,
/// ambient occlusion, glow, silhouettes from depth, and blurs. A pass whose program or frame buffer
/// is missing is skipped.
class LitScreenEffects : public LitIScreenEffects {
public:
    /// In texels of its small frame buffer, which covers the viewport.
    static constexpr int GLOW_REACH = 9;
    /// In pixels of an ordinary screen, to either side.
    static constexpr int OCCLUSION_BLUR = 3;

    explicit LitScreenEffects(CLitRenderer& renderer)
        : m_renderer(renderer), m_shadowMap(renderer) {}

    void ApplyScreenSpaceEffects() override;
    void ApplySurfaceProgram(const sglStateCache& state) override;
    void UpdateShadowMap() override;
    void BlurAttachment(int kind, CLitGLFrameBuffer& buffer, LitAttachment attachment, float glow,
                        int size) override;
    /// The same in an area, counted from the bottom; in an empty one, everywhere.
    static void BlurArea(const CLitRenderer& renderer, int kind, CLitGLFrameBuffer& buffer,
                         LitAttachment attachment, float glow, int size, const QRect& area);

private:
    /// The scene's frame buffer while it is drawn into with effects; else null.
    CLitGLFrameBuffer* GetEffectTarget() const;
    /// The silhouettes come from the depth of the picture, not from passes of lines.
    bool FindsSilhouettes() const;
    /// Draws over all of the buffer's colour, or its spare, with the program in use.
    void FillWithProgram(CLitGLFrameBuffer& buffer, LitAttachment attachment,
                         const CLitGLFrameBuffer& source) const;
    void ApplyAmbientOcclusion(CLitGLFrameBuffer& scene, CLitGLFrameBuffer& image);
    void BlurAmbientOcclusion(CLitGLFrameBuffer& image);
    void ApplyGlow(CLitGLFrameBuffer& scene);
    void ApplySilhouette(CLitGLFrameBuffer& target, CLitGLFrameBuffer& image);

    CLitRenderer& m_renderer;
    LitShadowMap m_shadowMap;
};
