#pragma once

#include "engine/geometry/math/LitAxis.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/interaction/gizmos/LitGizmoHandles.h"
#include "Fennix/property/LitPropNumerical.h"

class CLitCmdTransform;
class CLitGizFactTransform;
class CLitKinematicManager;

/// A gizmo that changes the placement of the selected objects. While it is dragged they are shown
/// in their new places; the document changes by one step of the history when the drag ends.
///
/// Matrices and points without further notice are in the gizmo's coordinates.
class CLitGizTransform : public CLitGizmo {
public:
    /// Takes the factory's selection manager and, as long as it lives, its options.
    explicit CLitGizTransform(CLitGizFactTransform& factory);
    ~CLitGizTransform() override;

    /// Without its scale. The grabbed point stays where it is in the world.
    void SetGizmoFrame(const CLitFrame& frame);
    bool IsTranslation() const { return !IsRotation(); }

    bool IsDragging() const override { return m_bDragging; }
    void OnMouseButton(const LitMouse& mouse) override;
    using CLitGizmo::OnMouseMove;
    void OnMouseMove(const LitMouse& mouse) override;
    void CancelDrag() override;
    /// Ends the drag with a typed angle in radians, or distance. Ignored outside of a drag.
    void ApplyValue(float value);

    /// The handles, or while it is dragged what the drag does.
    void DrawContent(CLitDC* dc) override;
    /// "Gizmo.Angle" or "Gizmo.Distance".
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    /// The point of the effective handle's line or plane under the pixel.
    virtual sglVec3f ProjectPointer(const QPoint& pixel) const = 0;
    virtual sglMatrixf MatrixForValue(float value) const = 0;
    /// Also sets m_fValue.
    virtual sglMatrixf MatrixForPointer(const QPoint& pixel) = 0;
    virtual void CommitValue(float value) { CommitTransform(MatrixForValue(value)); }
    /// The handle of the last drag with any gizmo of the class.
    virtual LitGizmoHandleId& GetDefaultHandle() const = 0;
    virtual void DrawDrag(CLitDC& dc) = 0;

    /// Z for a feature gizmo, else the grabbed handle, else the default one.
    LitGizmoHandleId GetEffectiveHandle() const;
    /// X or Y for those handles, Z for all others.
    sglVec3f GetHandleAxis() const;
    bool IsPivotEdit() const;
    /// Null without a document or a viewport.
    CLitViewport* GetViewport() const;
    /// Has no direction without a viewport.
    CLitAxis GetPointerRay(const QPoint& pixel) const;
    void CommitTransform(const sglMatrixf& matrix);
    /// The selected groups that lie below no other one.
    std::vector<CLitKAssyGroup*> GetTargets() const;

    /// Where the handle was grabbed, and where the pointer is on it now.
    sglVec3f m_startPoint, m_dragPoint;
    /// The angle or distance of the drag, with its sign.
    float m_fValue = 0;

private:
    void StartDrag(const QPoint& pixel);
    template <class Commit>
    void EndDrag(Commit commit);
    sglMatrixf ToWorld(const sglMatrixf& matrix) const;
    /// Null unless mechanisms are dragged freely.
    CLitKinematicManager* GetMechanisms() const;
    /// Hands the movement to the mechanisms of linked targets and takes those out of the list.
    bool DragMechanisms(std::vector<CLitKAssyGroup*>& targets, const sglMatrixf& matrix) const;
    LitRef<CLitCmdTransform> MakeTransformCommand(const std::vector<CLitKAssyGroup*>& targets,
                                                  const sglMatrixf& matrix) const;
    void OnValueProperty(CLitPropNumerical<float>* property) { ApplyValue(property->GetValue()); }

    const LitRef<CLitGizFactTransform> m_factory;
    bool m_bDragging = false;
    /// Of the last move.
    sglMatrixf m_dragMatrix;
};
