#pragma once

#include "engine/scene/anchors/LitSensor.h"
#include "engine/scene/tree/LitModifiable.h"

class CLitKSelectionManager;
struct LitMouse;

/// A handle over the selected objects by which the user turns or moves them. It belongs to no
/// assembly tree: the selection manager keeps it, draws it after the scene, picks it before the
/// scene, and sends it the mouse while it is the manipulator.
class CLitGizmo : public CLitSensor, public CLitModifiable {
public:
    /// The manager isn't owned and may be null.
    explicit CLitGizmo(CLitKSelectionManager* manager) : m_pSelectionManager(manager) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitGizmo); }
    std::size_t GetMemoryUsage() const override {
        return CLitSensor::GetMemoryUsage() + CLitModifiable::GetMemoryUsage();
    }

    /// Gives the gizmo the size in the world that its size on the screen has.
    virtual void UpdateScreenScale(CLitDC* dc) = 0;
    /// It turns the selection rather than moving it.
    virtual bool IsRotation() const = 0;

    virtual bool IsDragging() const = 0;
    /// The first call begins a drag, the second one ends it and records its commands.
    virtual void OnMouseButton(const LitMouse& mouse) = 0;
    using CLitSensor::OnMouseMove;
    virtual void OnMouseMove(const LitMouse& mouse) = 0;

    /// Made for a picked axis or curve: works on its Z axis and goes after its drag.
    bool m_bFeature = false;

protected:
    CLitKSelectionManager* const m_pSelectionManager;
};
