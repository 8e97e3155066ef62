#pragma once

#include "engine/annotations/arrows/LitRLArrow.h"
#include "engine/geometry/math/LitAxis.h"

class CLitDrawRLArrowLinear;

/// A straight arrow from anchor 0 to anchor 1; either may be attached to a part.
class CLitRLArrowLinear : public CLitRLArrow {
public:
    static constexpr std::int32_t HANDLE_WIDTH = 2;

    explicit CLitRLArrowLinear(CLitVornic* core) : CLitRLArrow(core, {HANDLE_WIDTH}) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitRLArrowLinear); }
    CLitRLArrowLinear* Clone() const override;

    float GetLength() const override;
    /// Moves anchor 1, which is what documents keep.
    void SetLength(float length);

    bool OnAnchorDragStart(CLitAnchor* anchor) override;

protected:
    const Table& GetKindProperties() const override;
    void PlaceFromAnchors() override;
    void PlaceAnchors() override;
    void PlaceHandles(const CLitDrawRLArrow& arrow) override;
    void BeginDrag() override;
    void DragPlacement(CLitAnchor& anchor, const LitDraggedHandle& pointer, bool dropped) override;
    void DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) override;
    void OnDragOver() override;

private:
    CLitDrawRLArrowLinear* GetDrawable() const;
    /// The plane of the ribbon for the current viewport, in the arrow's coordinates.
    CLitFrame GetRibbonFrame() const;
    /// False when the pointer is too far from it.
    bool SnapEndToGuide(CLitAnchor& anchor, const LitDraggedHandle& pointer);

    // While an end is dragged: from the other end towards it as the drag found it, in the world.
    std::optional<CLitAxis> m_guide;
};
