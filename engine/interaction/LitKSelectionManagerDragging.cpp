/*
 * Decides which drag a press begins, and ends or cancels the one that runs. PressOnObject tries
 * gizmo, handle and feature before the object itself; StartDirectDrag then picks what moves along,
 * and its paths meet in StartDrag, which stores the drag in the shared interaction state.
 * FinishDrag and CancelInteraction take object drags, handle drags and strokes out of that state
 * before they call them, so a nested cancel finds nothing left to end.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitSeenArea.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>

// Which press begins which drag, and how drags end.

namespace {

/// What the user means by pointing at the part: a selected group around it, or its assembly.
CLitAssyGroup* FindMeant(const CLitKSelectionManager& manager, CLitActor& part) {
    CLitAssyGroup* meant = &part;
    // Without an assembly on the way, this climbs to the topmost group.
    while (manager.IsAssemblyModeEffective() && meant->GetParent() && !meant->IsAssembly())
        meant = meant->GetParent();
    // The climb goes on to the top, so the outermost selected group wins: of two nested ones, both
    // selected, the outer is meant.
    for (CLitAssyGroup* above = meant; above; above = above->GetParent())
        if (manager.GetSelection()->Contains(above)) meant = above;
    return meant;
}

/// The linked object that follows when the part is dragged: what has no link is fixed to the units
/// around it. Of several selected parts, only the unit that they make up.
CLitKAssyGroup* FindLinked(const CLitKSelectionManager& manager, CLitActor& part) {
    const std::set<CLitActor*> selected = manager.CollectSelectedParts();
    const auto isSelection = [&selected](CLitAssyGroup* group) {
        std::vector<CLitActor*> parts;
        CollectBranchActors(group, parts, false);
        // Special actors inside a unit don't keep it from matching.
        std::erase_if(parts, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
        return std::set(parts.begin(), parts.end()) == selected;
    };
    const bool isOneOfMany = selected.size() > 1 && manager.GetSelection()->Contains(&part);
    // The nearest fitting group is taken. With a and b selected, a linked unit of just these two
    // follows; a linked one around a, b and c doesn't.
    for (CLitAssyGroup* above = FindMeant(manager, part); above; above = above->GetParent()) {
        CLitKAssyGroup* const group = above->AsKGroup();
        if (group && group->IsLinked() && (!isOneOfMany || isSelection(group))) return group;
    }
    return nullptr;
}

/// The picture has the depth of what lies behind a mark that shows through, or beside a thin one.
std::optional<sglVec3f> FindHeldPoint(CLitActor& actor, CLitViewport& viewport, const QRect& area) {
    const CLitCamera* const camera = viewport.GetCamera();
    // Only marks need this, and not those that are picked on the screen.
    if (!camera || !dynamic_cast<CLitPub*>(&actor) || actor.IsScreenPicked()) return {};
    LitPickPass pass(viewport, area);
    const double depth = pass ? pass.GetDepth(actor) : -1;
    if (depth <= 0) return {};
    const CLitFrame& eye = camera->GetFrame();
    // The eye looks along its negative Z axis. The point lies on that axis and not under the
    // pointer: it stands for a depth only.
    return eye.GetOrigin() - eye.GetZAxis() * float(GetDistanceAtDepth(*camera, depth / 2));
}

} // namespace

bool CLitKSelectionManager::IsInteracting() const {
    // A press that has begun nothing yet doesn't count, even when a rubber band is armed.
    const LitInteraction& state = *m_interaction;
    return state.m_manipulator || state.m_objectDrag || state.m_anchorDrag || state.m_rubberBand ||
           state.m_stroke;
}

bool CLitKSelectionManager::HasDraggedObjects() const { return bool(m_interaction->m_objectDrag); }

CLitKSelectionManager::Groups CLitKSelectionManager::GetDraggedGroups() const {
    Groups groups;
    if (m_interaction->m_objectDrag)
        for (const LitRef<CLitKAssyGroup>& group : m_interaction->m_objectDrag->GetGroups())
            groups.push_back(group.get());
    return groups;
}

CLitAnchor* CLitKSelectionManager::GetDraggedAnchor() const {
    return m_interaction->m_anchorDrag ? m_interaction->m_anchorDrag->GetAnchor() : nullptr;
}

// Beginning

void CLitKSelectionManager::StartAnchorDrag(CLitKAssyGroup& group, CLitAnchor& anchor,
                                            const QPoint& point) {
    m_interaction->m_anchorDrag = std::make_shared<LitAnchorDrag>(group, anchor, point);
}

void CLitKSelectionManager::PressOnObject(const LitMouse& mouse) {
    // The ranks matter: a gizmo or a handle lies over an object and must get the press before it.
    if (CLitGizmo* const gizmo = GetActiveGizmo()) return PressManipulator(*gizmo, mouse);
    const LitRef<CLitKAssyGroup> group = dynamic_cast<CLitKAssyGroup*>(GetActiveSensor());
    // A handle that can't be dragged lets the press through to its object.
    if (CLitAnchor* const anchor = GetHoveredAnchor(); group && anchor && anchor->m_bDraggable)
        return StartAnchorDrag(*group, *anchor, mouse.m_point);
    CLitActor* const actor = group ? group->AsActor() : nullptr;
    if (!actor || IsPassedOver(*actor) || PressOnFeature(*actor, mouse)) return;
    // In normal mode an object that isn't draggable itself moves by the first gizmo if it is
    // selected, or else passes the press to the cutting plane over it. Failing both, no drag
    // begins.
    if (actor->IsMouseDraggable() || m_nDragMode != LitDragMode::LIT_NORMAL)
        StartDirectDrag(*actor, mouse.m_point);
    else if (!m_interaction->m_gizmos.empty() && GetSelection()->Contains(actor))
        PressManipulator(*m_interaction->m_gizmos.front(), mouse);
    else if (const LitRef<CLitActor> plane = m_interaction->m_hover.m_plane)
        StartDirectDrag(*plane, mouse.m_point);
}

bool CLitKSelectionManager::PressOnFeature(CLitActor& actor, const LitMouse& mouse) {
    const LitRef<CLitGizmoFactory> factory = GetConstraintServer();
    // The copy keeps the feature and the axis alive while the selection changes below.
    const LitHover hover = m_interaction->m_hover;
    if (!factory || (!hover.m_feature && !hover.m_axis)) return false;
    // Alt is held for the feature, not for the assembly.
    if (m_interaction->m_gizmos.empty()) Select(&actor, true);
    if (CLitKinematicManager* const kinematics = m_pVornic->GetKinematicManager())
        kinematics->RequestRebuild();
    // A curve is preferred to an axis when both are hovered.
    const LitRef<CLitGizmo> gizmo = hover.m_feature
                                        ? factory->CreateForCurve(actor, *hover.m_feature)
                                        : factory->CreateForAxis(*hover.m_axis);
    // The caller then treats the press as one on the object; the selection made above remains.
    if (!gizmo) return false;
    AppendGizmo(gizmo.get());
    PressManipulator(*gizmo, mouse);
    return true;
}

void CLitKSelectionManager::PressManipulator(CLitGizmo& gizmo, const LitMouse& mouse) {
    // The reference keeps the gizmo alive should its handler remove it from the list.
    const LitRef<CLitGizmo> held(&gizmo);
    // Set before the handler runs, so that IsInteracting is already true inside it.
    SetManipulator(&gizmo);
    gizmo.OnMouseButton(mouse);
}

void CLitKSelectionManager::StartDirectDrag(CLitActor& actor, const QPoint& point) {
    CLitViewport* const viewport = GetViewport();
    // In free mode a single linked group moves, whatever else is selected. A part without one
    // begins no drag.
    if (m_nDragMode == LitDragMode::LIT_FREE && !actor.IsSpecialActor()) {
        CLitKAssyGroup* const linked = FindLinked(*this, actor);
        if (!linked) return;
        // Selecting a part that is already among the selected ones would dissolve a selection of
        // several.
        if (!CollectSelectedParts().contains(&actor)) Select(&actor);
        if (linked->OnMouseDown(viewport, point))
            StartDrag({linked->MakeLocationModifier()}, point);
        return;
    }
    // Noted now, because the selection may change further down.
    const bool isSelected = GetSelection()->Contains(&actor);
    const Groups seen = GetSeenGroups();
    // An unselected part inside one of the seen groups drags all of these together: with groups A
    // and B seen, a press on a part of A moves B too, and the selection stays.
    if (!isSelected && !actor.Is2dArea())
        for (CLitAssyGroup* above = actor.GetParent(); above; above = above->GetParent()) {
            if (std::ranges::find(seen, above->AsKGroup()) == seen.end()) continue;
            above->AsKGroup()->OnMouseDown(viewport, point);
            CLitModifierList modifiers;
            for (CLitKAssyGroup* const group : seen)
                group->AppendDragModifiers(modifiers);
            return StartDrag(modifiers, point);
        }

    // What is selected chooses what a 2D area captures: it stays selected. The viewport stands for
    // an empty selection.
    if (actor.Is2dArea()) {
        m_interaction->m_pendingSelection = GetSelection()->GetObjects();
        std::erase_if(m_interaction->m_pendingSelection,
                      [](const auto& object) { return object->IsViewport(); });
    }
    // An object can refuse the press; nothing is selected or dragged then.
    if (!actor.OnMouseDown(viewport, point)) return;
    const std::optional<sglVec3f> held = FindHeldPoint(actor, *viewport, GetPickArea(point));
    Actors dragged{&actor};
    if (isSelected && !actor.Is2dArea()) {
        // The whole selection moves along, except for 2D areas. The pressed actor has had its
        // mouse press above and is left out of the loop.
        dragged = GetTopLevelSelectedActors();
        std::erase_if(dragged, [](const CLitActor* other) { return other->Is2dArea(); });
        for (CLitActor* const other : dragged)
            if (other != &actor) other->OnMouseDown(viewport, point);
    } else if (!isSelected && !actor.IsGround()) {
        // For a 2D area the pending list holds the former selection, so the area joins it. The
        // ground is dragged without being selected.
        LitValue<CLitSelection> selection;
        *selection += m_interaction->m_pendingSelection;
        selection->Add(&actor);
        Select(*selection, actor.Is2dArea());
    }
    if (held) SetDragPoint(*held);
    StartDragActors(dragged, point);
}

void CLitKSelectionManager::StartDragActors(const Actors& actors, const QPoint& point) {
    CLitModifierList modifiers;
    // Special actors move by themselves even in assembly mode, but only when no other kind is
    // among them.
    if (!IsAssemblyModeEffective() || std::ranges::all_of(actors, &CLitActor::IsSpecialActor)) {
        for (CLitActor* const actor : actors)
            actor->AppendDragModifiers(modifiers);
    } else {
        LitValue<CLitSelection> parts;
        *parts += CLitSelection::ObjectList(actors.begin(), actors.end());
        // Parts of one assembly must move as a whole. Each object that comes back has to be a
        // group, or the cast to a reference throws.
        const LitRef<CLitSelection> assemblies = ToAssemblyLevel(*parts);
        for (const LitRef<CLitModifiable>& object : assemblies->GetObjects())
            dynamic_cast<CLitKAssyGroup&>(*object).AppendMoveModifiers(modifiers);
    }
    StartDrag(modifiers, point);
}

void CLitKSelectionManager::StartDrag(const CLitModifierList& modifiers, const QPoint& point) {
    auto drag = std::make_shared<LitObjectDrag>(*m_pVornic, modifiers, point);
    // A drag that moves nothing is dropped. Later code relies on this when it takes the first
    // dragged group.
    if (!drag->GetGroups().empty()) m_interaction->m_objectDrag = std::move(drag);
}

// Ending

bool CLitKSelectionManager::FinishDrag(const LitMouse& mouse) {
    LitInteraction& state = *m_interaction;
    // Taken out of the state first and held here, so the drag outlives a cancel from its own
    // handler. The manipulator below stays in the state until its handler has returned.
    if (const auto drag = std::exchange(state.m_objectDrag, nullptr)) {
        const bool changed = drag->Finish(*GetViewport(), mouse.m_point);
        CLitActor* const actor = GetHighlightedActor();
        // A press that changed nothing was a click, so the object under the pointer is selected
        // now.
        if (!changed && actor && !actor->IsGround() && !actor->Is2dArea() &&
            !GetSelection()->Contains(actor))
            Select(actor);
    } else if (const auto drag = std::exchange(state.m_anchorDrag, nullptr)) {
        drag->Finish(*GetViewport(), mouse.m_point);
    } else if (const auto stroke = std::exchange(state.m_stroke, nullptr)) {
        stroke->FinishRedlineStroke(*GetViewport());
    } else if (const LitRef<CLitGizmo> gizmo = state.m_manipulator) {
        gizmo->OnMouseButton(mouse);
        SetManipulator(nullptr);
        // A gizmo made for a feature serves a single drag; others stay for the next.
        if (gizmo->m_bFeature) RemoveGizmo(gizmo.get());
    } else {
        // A rubber band isn't ended here: the caller learns that no drag was running.
        return false;
    }
    RefreshSelection();
    // What was dragged tells its new place.
    if (CLitKPropertyManager* const properties = m_pVornic->GetPropertyManager())
        properties->RefreshSelection();
    RedrawAll(LIT_REDRAW_FULL);
    return true;
}

void CLitKSelectionManager::CancelInteraction() {
    LitInteraction& state = *m_interaction;
    state.m_bPressed = state.m_bRubberBandArmed = false;
    state.m_pendingSelection.clear();
    // Band and stroke need no more than a repaint, whereas a cancelled drag needs the full redraw
    // at the end.
    if (std::exchange(state.m_rubberBand, {})) RedrawAll(LIT_REDRAW_REPAINT);
    if (std::exchange(state.m_stroke, nullptr)) RedrawAll(LIT_REDRAW_REPAINT);
    // With band and stroke gone, only a manipulator, an object drag or a handle drag is left to
    // count.
    if (!IsInteracting()) return;
    if (const auto drag = std::exchange(state.m_objectDrag, nullptr)) drag->Cancel(GetViewport());
    if (const auto drag = std::exchange(state.m_anchorDrag, nullptr)) drag->Cancel();
    if (CLitKinematicManager* const kinematics = m_pVornic->GetKinematicManager())
        if (state.m_manipulator) kinematics->ResetToBuildPose();
    RefreshSelection();
    RedrawAll(LIT_REDRAW_FULL);
}
