#pragma once

#include "engine/actors/ground/LitActorGround.h"

class CLitGLFrameBuffer;
class CLitRenderer;

/// OpenGL's state for what lies on the ground, while it lives: blended, unlit, uncut and without
/// depth writes. The current projection loses its near and far planes, so the camera's can stay
/// close around the model however wide the ground is.
class LitGroundLayer {
public:
    enum Depth { BEHIND_SCENE, OVER_SCENE };

    explicit LitGroundLayer(Depth depth);
    ~LitGroundLayer();
    LitGroundLayer(const LitGroundLayer&) = delete;
    LitGroundLayer& operator=(const LitGroundLayer&) = delete;

private:
    sglMatrix<double> m_projection;
};

/// The shapes of the ground, in the coordinates of its disc and inside of a LitGroundLayer.
class LitGroundPainter {
public:
    explicit LitGroundPainter(const CLitGroundPropertySet& settings);

    /// The share of the radius inside of which the disc doesn't fade.
    float GetFallOff() const;
    /// Texture and mirror image may be null.
    void DrawSurface(CLitRenderer& renderer, const CLitTexture* texture, float textureScale,
                     CLitGLFrameBuffer* mirror) const;

    /// All of them, in grey.
    void DrawHandles() const;
    void DrawHighlight(LitGroundHandle handle, const CLitColor& color) const;
    /// Tells that the rim of the unselected ground can be dragged.
    void DrawRimHint() const;

private:
    /// Radii are shares of the ground's. The colour changes from the inner to the outer edge.
    void DrawRing(float inner, float outer, const CLitColor& innerColor,
                  const CLitColor& outerColor) const;
    /// Transparent at its inner edge.
    void DrawBand(float inner, float outer, const CLitColor& color) const;
    void DrawCircle(float radius, const CLitColor& color) const;
    void DrawRimBand() const;
    void DrawHeightArrow(const CLitColor& color) const;
    void DrawSizeArrows(const CLitColor& color, const CLitColor& outline, float width) const;
    void DrawRingArrows(std::uint8_t alpha) const;
    void BeginReflectionBlend(CLitRenderer& renderer, CLitGLFrameBuffer& mirror) const;
    static void EndReflectionBlend(CLitGLFrameBuffer& mirror);

    const CLitGroundPropertySet& m_settings;
    const float m_fRadius;
    /// Of 255.
    const float m_fOpacity;
};
