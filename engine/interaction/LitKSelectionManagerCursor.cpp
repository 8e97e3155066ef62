/*
 * Chooses the cursor from the state of the mouse work and from what is hovered. ChooseCursor runs
 * through the cases by rank and returns the first that fits: text editing, the ground's rim, a
 * running drag, what a press would grab, and at last what a click would select. An empty result
 * means that the object has a cursor of its own, and UpdateCursor then asks GetCursorOwner for
 * that object.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/editing/LitTextEdit.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/values/LitLink.h"
#include "platform/Texts.h"

// The cursor tells what a press would do.

namespace {

// These numbers go to the viewport as they are.
enum SelectionCursor : int {
    CURSOR_PLAIN = 11001,
    CURSOR_PENCIL = 11017,
    CURSOR_GIZMO_TURN = 11023,
    CURSOR_GIZMO_MOVE = 11024,
    CURSOR_TEXTURE_MOVE = 11142,
    CURSOR_TEXTURE_TURN = 11143,
    CURSOR_BAND_INSIDE = 11145,
    CURSOR_BAND_TOUCH = 11147,
    CURSOR_ADD = 11148,
    CURSOR_SUBTRACT = 11149,
    CURSOR_BAND_INSIDE_ADD = 11150,
    CURSOR_BAND_INSIDE_SUBTRACT = 11151,
    CURSOR_BAND_TOUCH_ADD = 11152,
    CURSOR_BAND_TOUCH_SUBTRACT = 11153,
    CURSOR_LINK = 11154,
    CURSOR_PART = 11270,
    CURSOR_ASSEMBLY = 11271,
    CURSOR_ANCHOR = 11272,
    CURSOR_GROUP = 11273,
    CURSOR_ACCESSORY = 11274,
    CURSOR_TEXT = 11511,
    CURSOR_GROUND_TURN = 11603
};

constexpr int TEXT_DRAG_TO_ROTATE = 11605;
constexpr std::int32_t GROUND_RIM_ZONE = 2;

int GetGizmoCursor(const CLitGizmo& gizmo) {
    return gizmo.IsRotation() ? CURSOR_GIZMO_TURN : CURSOR_GIZMO_MOVE;
}

int GetBandCursor(const LitRubberBand& band, Qt::KeyboardModifiers keys) {
    const bool touch = band.TakesTouched();
    // Control outranks Shift when both are held.
    if (keys & Qt::ControlModifier) return touch ? CURSOR_BAND_TOUCH_ADD : CURSOR_BAND_INSIDE_ADD;
    if (keys & Qt::ShiftModifier)
        return touch ? CURSOR_BAND_TOUCH_SUBTRACT : CURSOR_BAND_INSIDE_SUBTRACT;
    return touch ? CURSOR_BAND_TOUCH : CURSOR_BAND_INSIDE;
}

/// Empty for the cursor of the dragged object itself.
std::optional<int> GetDragCursor(LitDragMode mode) {
    if (mode == LitDragMode::LIT_MOVE_TEXTURE) return CURSOR_TEXTURE_MOVE;
    if (mode == LitDragMode::LIT_TURN_TEXTURE) return CURSOR_TEXTURE_TURN;
    return {};
}

// A missing manager counts as idle. While a query or the animation runs, ChooseCursor offers
// neither links nor drags nor gizmos.
bool IsDocumentBusy(const CLitVornic& core) {
    return (core.GetQueryManager() && core.GetQueryManager()->HasActiveQuery()) ||
           (core.GetKeyframer() && core.GetKeyframer()->IsRunning());
}

} // namespace

bool CLitKSelectionManager::IsOverGroundRim() const {
    CLitActor* const actor = GetHighlightedActor();
    const CLitNavigator* const navigator = GetViewport() ? GetViewport()->GetNavigator() : nullptr;
    // Once a drag runs, the zone no longer counts, so the cursor stays when the pointer leaves the
    // rim. A selected ground doesn't qualify.
    return actor && actor->IsGround() && !GetSelection()->Contains(actor) && navigator &&
           !navigator->IsBusy() &&
           (HasDraggedObjects() || actor->GetHoverZone() == GROUND_RIM_ZONE);
}

bool CLitKSelectionManager::HasLink(const CLitActor& actor) const {
    const CLitIHotSpot* const hotSpot = GetViewport() ? GetViewport()->FindHotSpot(actor) : nullptr;
    // The link may be the actor's own or come from its hot spot in this viewport.
    return actor.GetLink().IsDefined() || (hotSpot && hotSpot->GetLink().IsDefined());
}

bool CLitKSelectionManager::IsOverLink() const {
    const CLitActor* const actor = GetHighlightedActor();
    // With Control or Shift a click adds to the selection or takes from it, so the link isn't
    // offered.
    return actor && actor->IsLinkActive() && HasLink(*actor) &&
           !(GetKeys() & (Qt::ControlModifier | Qt::ShiftModifier));
}

CLitSensor* CLitKSelectionManager::GetCursorOwner() const {
    // There is a first group, since StartDrag keeps no drag without groups.
    if (HasDraggedObjects()) return GetDraggedGroups().front();
    CLitActor* const plane = m_interaction->m_hover.m_plane.get();
    return plane ? plane : GetActiveSensor();
}

std::optional<int> CLitKSelectionManager::ChooseCursor() const {
    const LitInteraction& state = *m_interaction;
    const auto* const group = dynamic_cast<CLitKAssyGroup*>(GetActiveSensor());
    if (state.m_textEdit && group == &state.m_textEdit->GetEditedActor()) return CURSOR_TEXT;
    // This comes before the object drag, because turning the ground is such a drag itself and
    // would otherwise show the cursor of the dragged object.
    if (!m_bRedlineMode && IsOverGroundRim()) return CURSOR_GROUND_TURN;
    if (state.m_objectDrag) return GetDragCursor(m_nDragMode);
    if (state.m_manipulator) return GetGizmoCursor(*state.m_manipulator);
    if (state.m_anchorDrag) return CURSOR_GIZMO_MOVE;

    if (m_pVornic && !IsDocumentBusy(*m_pVornic) && !m_bRedlineMode) {
        if (IsOverLink()) return CURSOR_LINK;
        // An object can be dragged on its own account, by its link in free mode, by its texture in
        // a texture mode, or because a selected cutting plane over it takes the drag.
        const bool drags = group && (group->IsMouseDraggable() ||
                                     (m_nDragMode == LitDragMode::LIT_FREE && group->IsLinked()) ||
                                     GetDragCursor(m_nDragMode) ||
                                     GetSelection()->Contains(state.m_hover.m_plane.get()));
        // Over a handle the press would go to the handle, so the search goes on to the cases
        // below.
        if (drags && !m_bLockSelection && !GetHoveredAnchor()) return GetDragCursor(m_nDragMode);
        if (const CLitGizmo* const gizmo = GetActiveGizmo()) return GetGizmoCursor(*gizmo);
    }

    const Qt::KeyboardModifiers keys = GetKeys();
    // The band keeps its cursor in redline mode too, and it reads the keys itself, so it precedes
    // both.
    if (state.m_rubberBand) return GetBandCursor(*state.m_rubberBand, keys);
    if (m_bRedlineMode) return CURSOR_PENCIL;
    if (m_bLockSelection) return CURSOR_PLAIN;
    // The keys outrank the kind of object: with Control held, a handle or a group shows the cursor
    // for adding.
    if (keys & Qt::ControlModifier) return CURSOR_ADD;
    if (keys & Qt::ShiftModifier) return CURSOR_SUBTRACT;
    if (GetHoveredAnchor()) return CURSOR_ANCHOR;
    if (group && group->HasChildren()) return CURSOR_GROUP;
    if (IsAssemblyModeEffective()) return CURSOR_ASSEMBLY;
    if (!GetActiveSensor()) return CURSOR_PLAIN;
    // A sensor that is no group counts as a part.
    return group && group->IsSpecialActor() ? CURSOR_ACCESSORY : CURSOR_PART;
}

void CLitKSelectionManager::UpdateCursor() {
    CLitViewport* const viewport = GetViewport();
    const CLitQueryManager* const queries = viewport ? m_pVornic->GetQueryManager() : nullptr;
    // The document is used only where there is a viewport. A query can hold on to the cursor that
    // it has set.
    if (!viewport || (queries && queries->m_bKeepCursor)) return;
    const std::optional<int> cursor = ChooseCursor();
    // An owner exists here: ChooseCursor returns empty only during an object drag, which has
    // groups, or over an active group.
    if (!cursor) return GetCursorOwner()->SetHoverCursor();
    viewport->SetCursor(*cursor);
    if (cursor == CURSOR_GROUND_TURN) m_pVornic->ShowStatus(platform::text(TEXT_DRAG_TO_ROTATE));
}
