#pragma once

#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"

class CLitDrawActorBBox;
struct LitDraggedHandle;

/// A box between two corners, with the lengths of its edges, an area and its volume. A dragged
/// corner lands on the part under the pointer; with Alt it slides along one of the box's edges.
class CLitActorBBox : public CLitPub, public CLitTreeCtrlViz {
public:
    using Drawable = CLitDrawActorBBox;
    /// The corners are the origins of these anchors.
    static constexpr std::int32_t FIRST_CORNER = 1001, SECOND_CORNER = 1002;

    explicit CLitActorBBox(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorBBox); }
    CLitActorBBox* Clone() const override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_MEASUREMENT; }

    /// May be null.
    CLitDrawActorBBox* GetDrawable() const;
    /// New corner anchors, both on the actor's origin.
    void ResetAnchors();
    /// Gives the actor its anchors when it has none.
    void SetCorners(const sglVec3f& first, const sglVec3f& second);
    /// The corner of a missing anchor is the origin.
    void SyncCornersFromAnchors();
    void UpdateFromAnchors() override;
    void MoveAnchor(CLitPropAnchor* property) override;
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;

    void BuildRepresentation(std::int32_t) override {}
    /// The opacity is that of the whole box, with its numbers.
    /// @{
    using CLitPub::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;
    using CLitPub::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    /// @}

    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;

private:
    /// These return the corner's place in the world; empty where there is none.
    /// @{
    std::optional<sglVec3f> SnapToSurface(const LitDraggedHandle& handle);
    std::optional<sglVec3f> ConstrainToBoxAxis(const LitDraggedHandle& handle, std::int32_t id);
    /// @}

    LitDragTransaction m_drag{*this};
};
