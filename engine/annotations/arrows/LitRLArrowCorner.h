#pragma once

#include "engine/annotations/arrows/LitRLArrow.h"

/// An L-shaped arrow in the XY plane of anchor 0, which is its bend.
class CLitRLArrowCorner : public CLitRLArrow {
public:
    /// The ends of the legs, and the outer corner.
    static constexpr std::int32_t HANDLE_X_LEG = 1, HANDLE_Y_LEG = 2, HANDLE_WIDTH = 3;

    explicit CLitRLArrowCorner(CLitVornic* core)
        : CLitRLArrow(core, {HANDLE_X_LEG, HANDLE_Y_LEG, HANDLE_WIDTH}) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitRLArrowCorner); }
    CLitRLArrowCorner* Clone() const override;

protected:
    const Table& GetKindProperties() const override;
    void PlaceHandles(const CLitDrawRLArrow& arrow) override;
    /// The bend attaches to what lies under it, and snaps to its edges.
    void DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current) override;
    void DragPlacement(CLitAnchor&, const LitDraggedHandle&, bool) override {}
    void DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) override;
};
