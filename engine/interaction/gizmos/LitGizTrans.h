#pragma once

#include "engine/interaction/gizmos/LitGizTransform.h"

/// Moves the selection: along an axis by one of three arrows, within a plane by one of three
/// patches.
class CLitGizTrans : public CLitGizTransform {
public:
    using CLitGizTransform::CLitGizTransform;

    std::size_t GetObjectSize() const override { return sizeof(CLitGizTrans); }
    bool IsRotation() const override { return false; }

private:
    void BuildComponents() override;
    sglVec3f ProjectPointer(const QPoint& pixel) const override;
    sglMatrixf MatrixForValue(float value) const override;
    sglMatrixf MatrixForPointer(const QPoint& pixel) override;
    LitGizmoHandleId& GetDefaultHandle() const override;
    void DrawDrag(CLitDC& dc) override;

    bool IsArrowDrag() const { return GetEffectiveHandle() <= LIT_HANDLE_Z; }
    /// The axes of the plane of the motion, 0 to 2; an arrow moves along the first.
    std::array<int, 2> GetPlaneAxes() const;
    void DrawDragGrid() const;
};
