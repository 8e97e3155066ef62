#pragma once

#include "engine/interaction/gizmos/LitGizmo.h"

class CLitCurve;

/// Makes the gizmos that a selection manager shows (CLitKSelectionManager::SetConstraintServer).
class CLitGizmoFactory : public CLitObject {
public:
    /// The manager isn't owned and may be null.
    explicit CLitGizmoFactory(CLitKSelectionManager* manager) : m_pSelectionManager(manager) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitGizmoFactory); }
    virtual void CopyFrom(const CLitGizmoFactory& other) {
        m_pSelectionManager = other.m_pSelectionManager;
    }

    virtual std::vector<LitRef<CLitGizmo>>
    CreateForSelection(const std::vector<CLitKAssyGroup*>& selected) = 0;
    /// For a press on a surface, whose normal is the axis, and on a recognised line or arc. Both
    /// may return null.
    /// @{
    virtual LitRef<CLitGizmo> CreateForAxis(const CLitAxis& axis) = 0;
    virtual LitRef<CLitGizmo> CreateForCurve(CLitKAssyGroup& object, const CLitCurve& curve) = 0;
    /// @}

protected:
    CLitKSelectionManager* m_pSelectionManager;
};
