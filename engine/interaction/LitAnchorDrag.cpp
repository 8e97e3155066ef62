/*
 * Drags a handle by handing its group changed copies, each made afresh from a clone that was taken
 * at the start. Before a move, a drop or a cancel reaches the group, PutBack restores the group's
 * own handle from that clone, so that changes don't add up. Finish then passes on the last copy
 * and selects the object, while a drag that ends within a click of its start is cancelled.
 */
#include "engine/interaction/LitAnchorDrag.h"

#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitLensLook.h"

#include <cassert>

// The clone is taken before the group hears of the drag, so it holds the state that PutBack
// returns to.
LitAnchorDrag::LitAnchorDrag(CLitKAssyGroup& group, CLitAnchor& anchor, const QPoint& start)
    : m_group(&group), m_original(LitClone(anchor)), m_start(start) {
    assert(group.GetVornic());
    group.OnAnchorDragStart(&anchor);
}

sglVec3f LitAnchorDrag::Snap(CLitViewport& viewport, const QPoint& point,
                             const sglVec3f& place) const {
    CLitSnapManager* const snap = m_group->GetVornic()->GetSnapManager();
    if (!snap || m_group->IsGrid() || m_group->IsPanelKind()) return place;
    CLitIntersectResult caught;
    // Confirming and ending follow a failed snap too; the place then stays as it was projected.
    const bool snapped = snap->Snap(point, place, &viewport.GetRenderer().GetDC(), caught, false);
    snap->ConfirmSnap(snapped);
    snap->EndSnap();
    return snapped ? caught.m_vSurfacePoint : place;
}

LitRef<CLitAnchor> LitAnchorDrag::MakeMovedCopy(CLitViewport& viewport, const QPoint& point) const {
    const LitRef<CLitAnchor> moved = LitClone(*m_original);
    moved->m_pSensor = m_group.get();
    if (dynamic_cast<CLitAnchor2D*>(moved.get())) {
        sglVec3f origin{float(point.x()), float(point.y()), 0};
        // In percent mode pixel 400 of a window 800 wide becomes 50. An empty window would mean
        // dividing by zero, so pixels are kept there.
        if (const QSize size = viewport.GetSize(); moved->IsPercentMode() && !size.isEmpty())
            origin = {origin.x * 100 / float(size.width()), origin.y * 100 / float(size.height()),
                      0};
        moved->SetOrigin(origin);
        return moved;
    }
    CLitFrame frame = moved->GetWorldFrame();
    const CLitKSelectionManager& selection = *m_group->GetVornic()->GetSelectionManager();
    const auto project = [&] {
        // The look lives only as long as the projection and is gone before Snap runs.
        const LitLensLook look(viewport, point);
        return selection.ProjectToViewPlane(frame.GetOrigin(), point);
    };
    frame.SetOrigin(Snap(viewport, point, project()));
    moved->SetWorldFrame(frame);
    return moved;
}

void LitAnchorDrag::PutBack() {
    CLitAnchor* const anchor = GetAnchor();
    // An unchanged handle is left alone, which spares the group a new bound. Otherwise the values
    // are assigned in place, so pointers to the handle stay valid.
    if (!anchor || anchor->IsEqual(*m_original)) return;
    *anchor = *m_original;
    m_group->InvalidateBound();
}

/// What is done next, such as deleting, is meant for the object that was just changed, with
/// whatever is selected with it. An undo that puts the handle back also takes this back.
static void SelectDragged(CLitKAssyGroup& group, bool hasStep) {
    CLitActor* const actor = group.AsActor();
    const CLitVornic* const core = group.GetVornic();
    CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    // What is selected chooses what a 2D area captures: it stays selected.
    if (!actor || !selections || actor->Is2dArea() || selections->IsPassedOver(*actor) ||
        selections->GetSelection()->Contains(actor))
        return;
    const auto command = LitMake<CLitKCmdChangeSelection>(selections);
    LitValue<CLitSelection> selection;
    selection->Add(actor);
    command->SetExact(true);
    command->SetSelection(*selection);
    // Without a step from the drag, chaining would tie the selection to an older, unrelated step.
    command->SetChained(hasStep);
    core->GetCommandManager()->PushCommand(command);
}

void LitAnchorDrag::Move(CLitViewport& viewport, const QPoint& point) {
    PutBack();
    m_group->OnAnchorDrag(MakeMovedCopy(viewport, point).get());
}

void LitAnchorDrag::Finish(CLitViewport& viewport, const QPoint& point) {
    if (viewport.IsWithinClick(m_start, point)) return Cancel();
    PutBack();
    const LitRef<CLitAnchor> dropped = MakeMovedCopy(viewport, point);
    const LitRef<CLitCommandManager> history = m_group->GetVornic()->GetCommandManager();
    // Comparing the newest step before and after the drop tells whether the group recorded
    // anything.
    const LitRef<const CLitCommand> former = history->GetNewestStep();
    m_group->OnAnchorDragEnd(dropped.get());
    SelectDragged(*m_group, history->GetNewestStep() != former);
}

void LitAnchorDrag::Cancel() {
    PutBack();
    m_group->AbortAnchorDrag();
}
