#pragma once

#include "engine/annotations/arrows/LitRLArrow.h"

class CLitDrawRLArrowCircular;

/// An arrow that marks a rotation about the Z axis of anchor 0. Dragging its body changes its
/// radius and turns it about that axis.
class CLitRLArrowCircular : public CLitRLArrow {
public:
    /// On the arc; the one in its middle stays hidden.
    static constexpr std::int32_t HANDLE_ARC_START = 1, HANDLE_ARC_END = 2, HANDLE_ARC_MIDDLE = 3,
                                  HANDLE_THICKNESS = 4;

    explicit CLitRLArrowCircular(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitRLArrowCircular); }
    CLitRLArrowCircular* Clone() const override;

    /// With the axis as a dash-dot line when it is shown.
    void GetFramedComponents(std::vector<FramedComponent>& list) override;

protected:
    const Table& GetKindProperties() const override;
    void PlaceHandles(const CLitDrawRLArrow& arrow) override;
    void DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current) override;
    void DragPlacement(CLitAnchor& anchor, const LitDraggedHandle& pointer, bool dropped) override;
    void DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) override;
    void OnDragOver() override;

private:
    /// Null unless the arrow has a circular drawable.
    static CLitDrawRLArrowCircular* GetCircular(const CLitRLArrow& arrow);
    /// About its axis, by radians.
    void Turn(float angle);
    /// `point` is where the head's handle is dragged to: across the band from its middle, and
    /// forward from the head's base.
    void DragBarb(CLitDrawRLArrow& arrow, sglVec2f point) const;
    static void DragTip(CLitDrawRLArrow& arrow, float forward);
};
