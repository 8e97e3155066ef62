#pragma once

#include "Fennix/values/LitColor.h"
#include "sgl/sglMatrix.h"

#include <QString>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class CLitActor;
class CLitGLFrameBuffer;
class CLitObject;
class CLitRenderer;
class sglStateCache;
class sglView;
enum LitAttachment : std::uint32_t;

/// A group of passes that plugs into every renderer, which holds its own and calls it with its
/// render context current.
template <class Passes>
class LitRenderPassSlot {
public:
    using Maker = std::unique_ptr<Passes> (*)(CLitRenderer& renderer);
    /// Set by whoever implements the passes; while it is null, frames are drawn without them.
    static inline Maker s_pMake = nullptr;

    static std::unique_ptr<Passes> Make(CLitRenderer& renderer) {
        return s_pMake ? s_pMake(renderer) : nullptr;
    }
    virtual ~LitRenderPassSlot() = default;
};

enum LitWidgetLayer : int { LIT_LAYER_FRONT = 0, LIT_LAYER_BACK = 1 };

/// Of the strip along the lower edge that holds a message, in pixels of an ordinary screen.
constexpr float LIT_MESSAGE_HEIGHT = 20;

/// Actors that light up in one colour.
struct LitHighlight {
    CLitColor m_color;
    std::vector<CLitActor*> m_actors;
};

/// What lies over the scene, or behind it.
class LitIOverlays : public LitRenderPassSlot<LitIOverlays> {
public:
    /// The 2D overlay actors of a LitWidgetLayer.
    virtual void DrawWidgetLayer(int layer) = 0;
    /// All that follows the scene in a frame: texts, widgets, compass and messages.
    virtual void DrawStatsOverlay() = 0;
    /// The message along the lower edge; empty for none.
    virtual QString GetMessage() const = 0;
    virtual void DrawSelectionHighlight(const std::vector<CLitObject*>& objects, bool front) = 0;
    /// One object, which may be a gizmo; nothing for null.
    virtual void DrawObjectHighlight(CLitObject* object) = 0;
    /// A soft light around the actors, also where others hide them. It needs frame buffers.
    virtual void DrawGlow(const LitHighlight& highlight) = 0;
    virtual void DrawSelectedObjects(const std::vector<CLitObject*>& objects, bool boxes) = 0;
    virtual void DrawTextAnnotations() = 0;
    /// Shows where the actors and others of the scene lie inside each other.
    virtual void DrawInterferences(sglView& view, const std::vector<CLitActor*>& actors) = 0;
    /// After a full redraw; nothing on a context without a picking buffer.
    virtual void DrawPickingBuffer() = 0;
};

/// Shader passes over the scene and over the finished frame.
class LitIScreenEffects : public LitRenderPassSlot<LitIScreenEffects> {
public:
    /// After the opaque part of the scene.
    virtual void ApplyScreenSpaceEffects() = 0;
    /// For every material of the scene, when programs light it.
    virtual void ApplySurfaceProgram(const sglStateCache& state) = 0;
    virtual void UpdateShadowMap() = 0;
    /// Kinds: 0 over 5 pixels, 1 over 9, 2 over `size`.
    virtual void BlurAttachment(int kind, CLitGLFrameBuffer& buffer, LitAttachment attachment,
                                float glow, int size) = 0;
};

/// The scene as enabled cutting planes leave it.
class LitISections : public LitRenderPassSlot<LitISections> {
public:
    /// In the place of one draw of the view, over the background. For the ground's mirror, the
    /// matrix maps the scene to its mirror image.
    virtual void DrawCutScene(sglView& view, const std::optional<sglMatrixf>& reflection = {}) = 0;
    /// For the frames that take the cheaper way: the caps before the parts, the planes themselves
    /// with their cutting lines after them.
    /// @{
    virtual void DrawCaps() = 0;
    virtual void DrawPlanes() = 0;
    /// @}
};

/// The shadow that the scene casts on the ground.
class LitIGroundShadow : public LitRenderPassSlot<LitIGroundShadow> {
public:
    /// Its picture shows the scene as it is.
    virtual bool IsValid() const = 0;
    /// In a frame buffer.
    /// @{
    virtual void RenderGroundShadowTexture(bool blur) = 0;
    virtual void DrawGroundShadowFromFrameBuffer() = 0;
    /// @}
    /// On any context.
    /// @{
    virtual void UpdateGroundShadowTexture(bool blur) = 0;
    virtual void DrawGroundShadow() = 0;
    /// @}
    virtual void ReleaseGroundShadowTexture() = 0;
    /// Makes the render context current by itself.
    virtual void InvalidateGroundShadow() = 0;
};
