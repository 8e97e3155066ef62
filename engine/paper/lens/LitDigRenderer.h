#pragma once

#include "engine/animation/LitKeyOwner.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitModifiable.h"
#include "sgl/sglVec.h"

#include <cstddef>
#include <unordered_set>
#include <vector>

class CLitActor;
class CLitRenderer;
class CLitViewport;
class sglView;

/// One way of showing the scene inside the lens, steered by a depth from 0 to 1.
class CLitDigRenderer : public CLitModifiable, public CLitIKeyOwner {
public:
    using Actors = std::vector<CLitActor*>;

    /// The viewport isn't kept alive.
    explicit CLitDigRenderer(CLitViewport& viewport) : m_pViewport(&viewport) {}
    void DetachViewport() { m_pViewport = nullptr; }

    /// The actors have to come sorted along the ray through the lens's centre, nearest first.
    virtual bool NeedsRayOrder() const { return false; }
    /// Below 1 the lens magnifies.
    virtual float GetScale() const { return 1; }

    /// Draws the locked actors, or without any the candidates, with the renderer's camera and into
    /// the current target.
    void RenderLensActors(CLitRenderer& renderer, sglView& view, const Actors& candidates);

    /// Those that it draws as usual of candidates in ray order.
    std::unordered_set<CLitActor*> ChooseDrawn(const Actors& candidates) const;
    /// Around a pick, with the camera looking through the lens.
    /// @{
    virtual void BeginPick(CLitRenderer&) {}
    virtual void EndPick(CLitRenderer&) {}
    /// @}

    /// While there are locked actors, the lens shows them wherever it lies. They aren't kept alive,
    /// and count only while they are in the scene
    /// @{
    void SetLockedActors(const Actors& actors);
    void ClearLockedActors() { m_locked.clear(); }
    Actors GetLockedActors() const;
    bool HasLockedActors() const;
    /// Their identifiers, each followed by "#".
    /// @{
    void SetLockedNames(const QString& names);
    QString GetLockedNames() const;
    /// @}
    /// @}

    void GetModifiers(CLitModifierList& list, bool all) override;
    void ApplyNeutralValue(CLitIModifier* modifier) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    LitKeyOwnerKind GetKeyOwnerKind() const override { return LIT_KEYS_OF_LENSES; }

    float m_fDepth = 0.5f;
    /// From the scene towards the lens's own light, in the camera's frame.
    sglVec3f m_lightPosition{1, 1, 1};
    bool m_bLightOn = false;

protected:
    virtual void Render(CLitRenderer& renderer, sglView& view, const Actors& actors);
    /// How many of that many actors, the nearest ones, aren't drawn as usual.
    virtual std::size_t GetPeeledCount(std::size_t /*actors*/) const { return 0; }
    /// A frame of these actors alone, in the lens's light if that is on.
    void DrawScene(CLitRenderer& renderer, sglView& view, const Actors& actors) const;
    /// The depth within its range: documents may hold any number.
    float GetShare() const;

private:
    CLitViewport* m_pViewport;
    std::vector<LitRef<CLitHandle>> m_locked;
};

/// Magnifies by 1 / (1 - depth) around the lens's centre.
class CLitDigZoom : public CLitDigRenderer {
public:
    using CLitDigRenderer::CLitDigRenderer;
    float GetScale() const override;
};

/// The element of the lens or of one of its renderers, with neutral values and tracks.
platform::XmlElement SaveLensObject(CLitModifiable& object, const platform::XmlElement& parent,
                                    CLitSaveContext* context);
