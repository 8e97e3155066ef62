/*
 * Runs the drag of a transform gizmo from the press through the live preview to the recorded
 * commands. The first mouse button call starts it; each move puts the objects back, takes a matrix
 * from the pointer and shows the targets moved by it; a second button call, or a typed value, puts
 * them back once more and then commits. Subclasses supply the matrices in gizmo coordinates, and
 * ToWorld converts them for mechanisms, pivots and world-axis commands. Outside a pivot edit,
 * preview and commit both go through DragMechanisms and MakeTransformCommand, so a change to
 * either affects both.
 */
#include "engine/interaction/gizmos/LitGizTransform.h"

#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/interaction/gizmos/LitGizFactTransform.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitUnit.h"

#include <GL/gl.h>

namespace {

/// Makes the commands that `record` pushes one step of the history.
template <class Record>
void RecordAsOneStep(CLitCommandManager& commands, Record record) {
    // The reference keeps the old top command alive, so the pointer comparisons below can't take a
    // new command for it. It is null when nothing has been done yet.
    const LitRef<CLitCommand> before =
        commands.GetDoneCount() > 0 ? commands.GetHistory()[commands.GetDoneCount() - 1] : nullptr;
    record();
    const auto& history = commands.GetHistory();
    // Walks down from the newest command and chains each new one except the first. With 5 commands
    // done before and 3 pushed, indices 7 and 6 are chained, and 5 stays unchained because index 4
    // is `before`. If nothing was pushed, the loop ends at once.
    for (std::size_t count = commands.GetDoneCount();
         count > 1 && history[count - 1] != before && history[count - 2] != before; --count)
        history[count - 1]->SetChained(true);
}

} // namespace

CLitGizTransform::CLitGizTransform(CLitGizFactTransform& factory)
    : CLitGizmo(factory.GetSelectionManager()), m_factory(&factory) {}

CLitGizTransform::~CLitGizTransform() = default;

void CLitGizTransform::SetGizmoFrame(const CLitFrame& frame) {
    // m_startPoint is in gizmo coordinates, so it has to leave through the old frame before
    // SetLocalFrame and come back through the new one.
    const sglVec3f grabbed = GetLocalFrame().PointToGlobal(m_startPoint);
    SetLocalFrame(CLitCmdTransform::GetAxes(frame));
    m_startPoint = GetLocalFrame().PointToLocal(grabbed);
}

bool CLitGizTransform::IsPivotEdit() const { return m_factory->m_bPivotEdit; }

LitGizmoHandleId CLitGizTransform::GetEffectiveHandle() const {
    if (m_bFeature) return LIT_HANDLE_Z;
    return GetActiveSensor() ? GetActiveSensor()->m_nHandle : GetDefaultHandle();
}

sglVec3f CLitGizTransform::GetHandleAxis() const {
    sglVec3f axis;
    // Handle ids up to LIT_HANDLE_Z serve as component indices; std::min keeps higher ids from
    // indexing past the vector.
    axis[std::min(GetEffectiveHandle(), LIT_HANDLE_Z)] = 1;
    return axis;
}

CLitViewport* CLitGizTransform::GetViewport() const {
    return GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
}

CLitAxis CLitGizTransform::GetPointerRay(const QPoint& pixel) const {
    const CLitViewport* const viewport = GetViewport();
    return viewport ? GetLocalFrame().AxisToLocal(viewport->GetPickAxis(pixel)) : CLitAxis();
}

// Read from right to left: world to gizmo, the movement, back to world. In a gizmo turned by 90
// degrees about Z, a shift by 5 along its X becomes a shift by 5 along the world's Y.
sglMatrixf CLitGizTransform::ToWorld(const sglMatrixf& matrix) const {
    return GetLocalFrame().GetMatrix() * matrix * GetLocalFrame().GetInverseMatrix();
}

std::vector<CLitKAssyGroup*> CLitGizTransform::GetTargets() const {
    return KeepTopLevel(m_pSelectionManager->GetSeenGroups());
}

// Mechanisms

CLitKinematicManager* CLitGizTransform::GetMechanisms() const {
    // Needs a document. OnMouseButton checks for one before a drag can start, and the other
    // callers run only within a drag.
    CLitKinematicManager* const kinematics = GetVornic()->GetKinematicManager();
    return kinematics && kinematics->IsFreeDragging() && !IsPivotEdit() ? kinematics : nullptr;
}

bool CLitGizTransform::DragMechanisms(std::vector<CLitKAssyGroup*>& targets,
                                      const sglMatrixf& matrix) const {
    CLitKinematicManager* const mechanisms = GetMechanisms();
    if (!mechanisms) return false;
    const sglMatrixf movement = ToWorld(matrix);
    for (CLitKAssyGroup* const target : targets) {
        if (!target->IsLinked()) continue;
        mechanisms->DragLinkedGroup(target, movement);
        mechanisms->PropagateDrag(target, movement, mechanisms->CollectDragChain(target));
    }
    // The number of erased targets becomes the result, true as soon as one was linked. Were they
    // left in the list, the transform command would move them in addition to the mechanisms.
    return std::erase_if(targets, [](const CLitKAssyGroup* target) { return target->IsLinked(); });
}

// The drag

void CLitGizTransform::OnMouseButton(const LitMouse& mouse) {
    if (!GetVornic()) return;
    if (!m_bDragging) return StartDrag(mouse.m_point);
    // The matrix is computed inside EndDrag, after the objects are back in their old places, so
    // the movement isn't applied on top of the preview.
    EndDrag([&] { CommitTransform(MatrixForPointer(mouse.m_point)); });
}

void CLitGizTransform::StartDrag(const QPoint& pixel) {
    m_startPoint = m_dragPoint = ProjectPointer(pixel);
    m_dragMatrix = {};
    m_fValue = 0;
    m_bDragging = true;
    GetVornic()->RedrawAll();

    CLitKinematicManager* const mechanisms = GetMechanisms();
    if (!mechanisms) return;
    // A single linked object is held at the grabbed point, converted from gizmo to world to object
    // coordinates. Any other selection has no such point, and the kinematics are rebuilt instead.
    CLitKAssyGroup* const only = m_pSelectionManager->GetSingleSelectedGroup();
    if (only && only->IsLinked())
        mechanisms->SetGrabPoint(
            only, only->GetWorldFrame().PointToLocal(GetLocalFrame().PointToGlobal(m_startPoint)));
    else
        mechanisms->RebuildKinematics();
}

void CLitGizTransform::OnMouseMove(const LitMouse& mouse) {
    if (!m_bDragging) return;
    // The matrix covers the whole drag, not the step since the last move. Without restoring first,
    // moves to 3 and then 5 would add up to 8.
    RestoreLocations();
    m_dragPoint = ProjectPointer(mouse.m_point);
    m_dragMatrix = MatrixForPointer(mouse.m_point);

    if (IsPivotEdit()) {
        // This one stays, since the pointer is measured in its frame; only its handles follow.
        for (CLitGizmo* const gizmo : m_pSelectionManager->GetGizmos()) {
            CLitLocation location = gizmo->GetLocalLocation();
            location.ApplyMatrix(ToWorld(m_dragMatrix));
            if (gizmo != this) PreviewLocation(*gizmo, location);
        }
    } else {
        std::vector<CLitKAssyGroup*> targets = GetTargets();
        DragMechanisms(targets, m_dragMatrix);
        // This command is never pushed; only the locations it would set are read from its map.
        // Linked targets are already out of the list by now.
        const LitRef<CLitCmdTransform> command = MakeTransformCommand(targets, m_dragMatrix);
        static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
        for (const auto& [object, values] : command->GetMap().GetObjectSets()) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
            const auto* const moved = dynamic_cast<CLitPropLocation*>(values->FindProperty(s_nId));
            if (group && moved) PreviewLocation(*group, moved->GetValue());
        }
        // Once for the whole selection, after the last object has its new place.
        PublishLocations();
    }
    for (const auto& viewport : GetVornic()->GetViewportManager()->GetViewports())
        viewport->DrawSoon();
    // The property pane shows the new value.
    m_pSelectionManager->SetManipulator(this);
}

void CLitGizTransform::CancelDrag() {
    // Cleared before the base class restores and publishes the locations, so whatever reacts to
    // that finds no drag running.
    m_bDragging = false;
    CLitGizmo::CancelDrag();
}

void CLitGizTransform::ApplyValue(float value) {
    if (m_bDragging) EndDrag([&] { CommitValue(value); });
}

template <class Commit>
void CLitGizTransform::EndDrag(Commit commit) {
    // The commands make the manager replace its gizmos.
    const LitRef<CLitGizTransform> held(this);
    // The preview must be undone before the commands run, as they start from the objects' present
    // places. The active sensor stays set until after the commit, because GetEffectiveHandle still
    // reads it.
    CancelDrag();
    RecordAsOneStep(*GetVornic()->GetCommandManager(), commit);
    GetDefaultHandle() = GetActiveSensor() ? GetActiveSensor()->m_nHandle : GetDefaultHandle();
    SetActiveSensor(nullptr);
    // The commands may already have made another gizmo the manipulator, and then the selection
    // needs no refresh from here.
    if (m_pSelectionManager->GetManipulator() == this) m_pSelectionManager->RefreshSelection();
    GetVornic()->RedrawAll();
}

// Commands

LitRef<CLitCmdTransform>
CLitGizTransform::MakeTransformCommand(const std::vector<CLitKAssyGroup*>& targets,
                                       const sglMatrixf& matrix) const {
    const auto command = LitMake<CLitCmdTransform>(GetVornic());
    CLitCmdTransform::Options options{.m_bPivotOnly = IsPivotEdit(), .m_nFlag = IsTranslation()};
    // With local axes the matrix is passed on in gizmo coordinates. A feature gizmo takes the
    // world branch even when that option is set.
    if (m_factory->m_bLocalAxes && !m_bFeature) {
        command->SetFromLocalMatrix(targets, matrix, options);
    } else {
        // An animation turns the objects about their pivots.
        if (IsRotation()) options.m_pPivot = &GetLocalFrame();
        command->SetFromWorldMatrix(targets, ToWorld(matrix), options);
    }
    return command;
}

void CLitGizTransform::CommitTransform(const sglMatrixf& matrix) {
    std::vector<CLitKAssyGroup*> targets = GetTargets();
    if (DragMechanisms(targets, matrix)) {
        GetMechanisms()->Step();
        GetMechanisms()->CommitDrag();
    }
    // When all targets were linked, the mechanisms have committed everything, and an empty
    // composite would only add a step without effect.
    if (targets.empty()) return;

    // Counted after the linked targets are gone: of two targets with one linked, one remains and
    // no shared pivot is recorded.
    const bool hasPivot = !m_factory->m_bPerObject && targets.size() > 1;
    const auto step = LitMake<CLitCmdComposite>();
    // Without a shared pivot the transform command stands alone. With one, an ordinary drag
    // records both the objects and the pivot, while a pivot edit leaves the objects untouched and
    // records the pivot only.
    if (!hasPivot || !IsPivotEdit()) step->AddCommand(MakeTransformCommand(targets, matrix));
    if (hasPivot) {
        CLitFrame pivot = GetLocalFrame();
        pivot.ApplyMatrix(ToWorld(matrix));
        const auto command = LitMake<CLitCmdChangeSelPivot>(m_pSelectionManager);
        command->SetPivot(m_pSelectionManager->GetSeenGroups(), pivot);
        step->AddCommand(command);
    }
    GetVornic()->GetCommandManager()->PushCommand(step);
}

// Drawing and properties

void CLitGizTransform::DrawContent(CLitDC* dc) {
    if (!GetVornic()) return;
    if (IsPivotEdit()) {
        glPushMatrix();
        // The gizmo's own frame stays put during a pivot edit, so its handles are drawn displaced
        // by the matrix of the last move.
        if (m_bDragging) glMultMatrixf(m_dragMatrix.data());
        CLitGizmo::DrawContent(dc);
        glPopMatrix();
    } else if (!m_bDragging && !m_pSelectionManager->GetManipulator()) {
        CLitGizmo::DrawContent(dc);
    }
    if (!m_bDragging || dc->m_nPass != LIT_PASS_ORDINARY || !dc->GetViewport()) return;
    // The base class's DrawContent, which otherwise updates the scale, is skipped during an
    // ordinary drag.
    UpdateScreenScale(dc);
    DrawDrag(*dc);
}

void CLitGizTransform::GetModifiers(CLitModifierList& list, bool) {
    constexpr std::int32_t LABEL_ANGLE = 11170, LABEL_LENGTH = 11035;
    const auto value = MakePropertyPrototype<CLitPropNumerical<float>>(
        IsRotation() ? u"Gizmo.Angle" : QStringView(u"Gizmo.Distance"),
        {.m_nLabel = IsRotation() ? LABEL_ANGLE : LABEL_LENGTH,
         .m_nOff = LIT_PROP_SAVE | LIT_PROP_ANIMATABLE});
    value->SetUnitType(IsRotation() ? CLitUnit::LIT_UNIT_ANGLE : CLitUnit::LIT_UNIT_LENGTH);
    value->SetValue(m_fValue);
    // A value typed here reaches ApplyValue through OnValueProperty and ends the running drag.
    list.push_back(LitBind<&CLitGizTransform::OnValueProperty>(this, value));
}
