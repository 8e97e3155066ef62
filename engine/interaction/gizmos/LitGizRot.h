#pragma once

#include "engine/interaction/gizmos/LitGizTransform.h"

/// Turns the selection: about an axis by one of three rings, freely by the ball between them.
class CLitGizRot : public CLitGizTransform {
public:
    using CLitGizTransform::CLitGizTransform;

    std::size_t GetObjectSize() const override { return sizeof(CLitGizRot); }
    bool IsRotation() const override { return true; }

private:
    void BuildComponents() override;
    sglVec3f ProjectPointer(const QPoint& pixel) const override;
    sglMatrixf MatrixForValue(float value) const override;
    sglMatrixf MatrixForPointer(const QPoint& pixel) override;
    /// While keys are set automatically, half a turn or more is split into several keys: two keys
    /// alone would take the shortest way.
    void CommitValue(float value) override;
    LitGizmoHandleId& GetDefaultHandle() const override;
    void DrawDrag(CLitDC& dc) override;

    sglMatrixf MatrixForFreeRotation(const QPoint& pixel) const;
    /// From the grabbed point to this one, about the ring's axis: -pi to pi.
    double GetSweptAngle(const sglVec3f& point) const;
    bool IsSnapping() const;
    /// To the nearest multiple of 45 degrees, from 5 degrees away, while the document snaps angles.
    double SnapAngle(double radians) const;
    /// The latest key of the selected objects' locations before the frame; 0 without one.
    float FindFormerKeyTime(float time) const;

    // In the ring's plane, from the direction of the grabbed point.
    void DrawArc(const CLitDC& dc, float radius) const;
    void DrawRadii(float radius) const;
};
