#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/values/LitLink.h"

#include <QScopeGuard>

// The left button: a click selects or follows a link, a drag pulls a rubber band or moves what was
// pressed. The window has the mouse while the button is down.

namespace {

/// A gizmo that is released sooner, in milliseconds, stays on the pointer until the next press.
constexpr std::uint32_t MANIPULATOR_HOLD_TIME = 500;
/// A smaller band, in pixels a side, doesn't select the ground.
constexpr int GROUND_BAND_SIDE = 15;

constexpr Qt::KeyboardModifiers COMBINING_KEYS = Qt::ControlModifier | Qt::ShiftModifier;

bool IsStep(const CLitLink& link) {
    const LitURIScheme scheme = CLitURI(link.m_strValue).GetScheme();
    return scheme == LIT_SCHEME_NEXT || scheme == LIT_SCHEME_PREVIOUS;
}

} // namespace

bool CLitKSelectionManager::IsClick(const QPoint& point) const {
    const QPoint way = point - m_interaction->m_pressPoint;
    // However exactly people want to pick, their hands move a little.
    if (GetViewport()->IsWithinClick(m_interaction->m_pressPoint, point)) return true;
    return std::max(std::abs(way.x()), std::abs(way.y())) <=
           CLitPreferences::GetInstance().GetMouseSensitivity() * GetViewport()->GetPixelRatio();
}

void CLitKSelectionManager::OnLButtonDown(const LitMouse& mouse) {
    if (!GetViewport()) return;
    const InputScope input(*this, mouse.m_keys);
    LitInteraction& state = *m_interaction;
    if (m_bRedlineMode) {
        if (CLitQueryManager* const queries = m_pVornic->GetQueryManager()) queries->HoldPlayback();
        DropHover();
        const auto stroke = state.m_stroke = std::make_shared<LitRedlineStroke>();
        return stroke->TrackRedlineStroke(*GetViewport(), mouse);
    }
    // The release of such a press does nothing.
    state.m_bPressed = !FinishDrag(mouse);
    if (!state.m_bPressed) return UpdateCursor();
    state.m_pressPoint = state.m_lastPoint = mouse.m_point;
    state.m_nPressTime = mouse.m_nTime;
    state.m_bRubberBandArmed = false;
    state.m_pendingSelection.clear();
    if (m_bLockSelection) return;

    UpdateBomRowHover(*this, *GetViewport(), {});
    SetBomRowObjects({});
    UpdateHover(mouse.m_point, true);
    HideToolTip();
    // Gizmos and handles have their own use for Shift and Alt.
    const bool isOnHandle =
        GetActiveGizmo() || (GetHoveredAnchor() && GetHoveredAnchor()->m_bDraggable);
    const bool combines = mouse.m_keys & COMBINING_KEYS &&
                          !(mouse.m_keys & Qt::GroupSwitchModifier) &&
                          !(isOnHandle && mouse.m_keys & (Qt::ShiftModifier | Qt::AltModifier));
    if (!combines) PressOnObject(mouse);
    // A button on the object may have taken the press.
    state.m_bRubberBandArmed = state.m_bPressed && !IsInteracting();
    UpdateCursor();
}

void CLitKSelectionManager::OnMouseMove(const LitMouse& mouse) {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return;
    const InputScope input(*this, mouse.m_keys);
    LitInteraction& state = *m_interaction;
    const QPoint lastPoint = std::exchange(state.m_lastPoint, mouse.m_point);
    // The release may have gone to another window: what was dragged stays where it was then.
    if (state.m_bPressed && !(mouse.m_buttons & Qt::LeftButton)) {
        if (state.m_bRubberBandArmed || IsClick(lastPoint))
            CancelInteraction();
        else
            OnLButtonUp({lastPoint, mouse.m_buttons, mouse.m_keys, mouse.m_nTime});
    }

    if (const auto stroke = state.m_stroke) {
        if (mouse.m_buttons & Qt::LeftButton)
            stroke->TrackRedlineStroke(*viewport, mouse);
        else
            FinishDrag(mouse);
    } else if (state.m_objectDrag || state.m_anchorDrag) {
        if (const auto drag = state.m_objectDrag) drag->Move(*viewport, mouse.m_point);
        if (const auto drag = state.m_anchorDrag) drag->Move(*viewport, mouse.m_point);
        for (const auto& each : GetViewportManager()->GetViewports())
            each->DrawSoon();
    } else if (const LitRef<CLitGizmo> gizmo = state.m_manipulator) {
        gizmo->OnMouseMove(mouse);
    } else if (state.m_bRubberBandArmed) {
        if (state.m_rubberBand || !IsClick(mouse.m_point)) {
            state.m_rubberBand = {state.m_pressPoint, mouse.m_point};
            DropHover();
            viewport->Redraw(LIT_REDRAW_REPAINT);
        }
    } else {
        // Links show under the pointer whatever the preferences say.
        const bool showsAll = IsHighlightEnabled() || HasGhosts() || AreToolTipsWanted();
        if (showsAll || viewport->HasLinkAt(mouse.m_point))
            UpdateHover(mouse.m_point, true);
        else
            DropHover();
        UpdateBomRowHover(*this, *viewport, mouse.m_point);
    }
    UpdateCursor();
}

void CLitKSelectionManager::OnLButtonUp(const LitMouse& mouse) {
    LitInteraction& state = *m_interaction;
    if (!GetViewport()) return;
    const InputScope input(*this, mouse.m_keys);
    if (state.m_stroke) FinishDrag(mouse);
    if (!std::exchange(state.m_bPressed, false)) return;
    const auto showHover = qScopeGuard([&] {
        if (GetViewport()) UpdateBomRowHover(*this, *GetViewport(), mouse.m_point);
        UpdateCursor();
    });
    const bool isClick = IsClick(mouse.m_point);
    if (state.m_manipulator) {
        if (!isClick && mouse.m_nTime - state.m_nPressTime > MANIPULATOR_HOLD_TIME)
            FinishDrag(mouse);
        return;
    }
    const bool wasArmed = std::exchange(state.m_bRubberBandArmed, false);
    if (std::exchange(state.m_rubberBand, {})) GetViewport()->Redraw(LIT_REDRAW_REPAINT);
    FinishDrag(mouse);

    if (isClick) {
        UpdateHover(mouse.m_point, true);
        // An end that lies on a part is there to be dragged: a click is meant for the part. So is
        // one on a handle of what is still selected, but can't be any more.
        const CLitAnchor* const anchor = GetHoveredAnchor();
        const CLitActor* const held = GetHighlightedActor();
        const bool isPassedOver = held && IsPassedOver(*held);
        if (anchor &&
            (isPassedOver || (anchor->GetOwner() && anchor->m_pSensor != anchor->GetOwner())))
            if (const Sensors picks = PickSensors(GetPickArea(mouse.m_point), false, false);
                isPassedOver || !picks.empty())
                SetHoveredSensors(picks);
        const LitRef<CLitActor> actor = GetHighlightedActor();
        if (actor && !(mouse.m_keys & COMBINING_KEYS) && FollowClickedLink(*actor)) return;
        if (m_bLockSelection || (actor && IsPassedOver(*actor))) return;
    }
    if (!state.m_pendingSelection.empty()) {
        LitValue<CLitSelection> pending;
        *pending += std::exchange(state.m_pendingSelection, {});
        // An undo that moves the area back also takes this back.
        const auto command = LitMake<CLitKCmdChangeSelection>(this);
        command->SetExact(true);
        command->SetSelection(*pending);
        command->SetChained(true);
        if (command->ChangesAnything()) m_pVornic->GetCommandManager()->PushCommand(command);
    } else if (isClick) {
        Actors picks;
        for (CLitSensor* const sensor : GetHoveredSensors())
            if (auto* const actor = dynamic_cast<CLitActor*>(sensor)) picks.push_back(actor);
        // The handle of a selected group is no empty space.
        if (!picks.empty() || !GetActiveSensor()) SelectPicks(picks, mouse.m_keys, false);
    } else if (wasArmed) {
        const LitRubberBand band{state.m_pressPoint, mouse.m_point};
        const QRect area = band.GetRectangle();
        const bool isLarge = std::min(area.width(), area.height()) >=
                             GROUND_BAND_SIDE * GetViewport()->GetPixelRatio();
        SelectPicks(band.TakesTouched() ? CollectInRectangle(area) : CollectInsideRectangle(area),
                    mouse.m_keys, isLarge);
    }
}

// The link of a hot spot comes before the actor's own, and lets the click select too.
bool CLitKSelectionManager::FollowClickedLink(CLitActor& actor) {
    const LitRef<CLitViewport> viewport(GetViewport());
    const CLitIHotSpot* const hotSpot = viewport->FindHotSpot(actor);
    const bool isOfHotSpot = hotSpot && hotSpot->GetLink().IsDefined();
    const CLitLink link = isOfHotSpot ? hotSpot->GetLink() : actor.GetLink();
    // Quick clicks on a button that stays in its place are as many steps.
    const bool isStepButton = actor.Is2dOverlay() && IsStep(link);
    if (isOfHotSpot) {
        if (m_pVornic->GetLinkManager()) m_pVornic->GetLinkManager()->Activate(link);
    } else if (!actor.FollowLink()) {
        return false;
    }
    viewport->EndClick(isStepButton);
    if (isOfHotSpot) return !GetViewport();
    RefreshSelection();
    return true;
}

void CLitKSelectionManager::SelectPicks(Actors picks, Qt::KeyboardModifiers keys, bool keepGround) {
    std::erase_if(picks, [](const CLitActor* actor) { return actor->IsTarget(); });
    if (!picks.empty()) SetLastSelectedActor(picks.front());
    LitValue<CLitSelection> picked;
    *picked += CLitSelection::ObjectList(picks.begin(), picks.end());

    LitValue<CLitSelection> selection;
    // An assembly that was selected as a whole can lose single parts.
    if (keys & COMBINING_KEYS)
        *selection += *ToSelectionMode(*GetSelection(), IsAssemblyModeEffective());
    if (keys & Qt::ControlModifier || !(keys & Qt::ShiftModifier)) {
        *selection += *picked;
    } else {
        *selection -= *picked;
        if (IsAssemblyModeEffective())
            for (const CLitActor* const actor : picks)
                for (CLitAssyGroup* group = actor->GetParent(); group; group = group->GetParent())
                    selection->Remove(group);
    }

    // The ground lies under most of the picture: only a band that catches nothing else selects it.
    CLitSelection::ObjectList viewports, grounds;
    for (const LitRef<CLitModifiable>& object : selection->GetObjects()) {
        const auto* const actor = dynamic_cast<CLitActor*>(object.get());
        if (actor && actor->IsGround()) grounds.push_back(object.get());
        if (object->IsViewport()) viewports.push_back(object.get());
    }
    *selection -= viewports;
    if (!keepGround || selection->GetCount() != 1) *selection -= grounds;
    if (selection->IsEmpty())
        SelectViewport(m_pVornic->GetMainViewport());
    else
        Select(*selection);
}

// Going from nothing to the viewport is no step: the user sees no difference in the scene.
void CLitKSelectionManager::SelectViewport(CLitViewport* viewport) {
    LitValue<CLitSelection> selection;
    if (viewport) selection->Add(viewport);
    if (GetSelection()->IsEmpty())
        SetSelection(*selection);
    else
        Select(*selection);
}
