/*
 * Sets up the selection manager, lets go of its objects, and keeps its state in step with
 * removals, history, hot spots and the animation. It also keeps the ghosts, the pulsing actors and
 * the count of running input handlers. A change of the pulsing actors restarts the blink timer
 * through a callback set in the constructor. ClearGhosts is called when the history, the time or
 * the playback changes, and InputScope tells OnHistoryChanging whether a change comes from input
 * being handled.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/interaction/editing/LitTextEdit.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QGuiApplication>
#include <QWindow>

// Construction, and what the selection manager hears of the rest of the document.

namespace {

const LitManagerRegistrar<CLitKSelectionManager, CLitIObsSelection> s_selectionManagerRegistrar;

} // namespace

CLitKSelectionManager::CLitKSelectionManager() : m_interaction(std::make_unique<LitInteraction>()) {
    m_pulsingActors.SetOnChange([this] { RestartPulseTimer(); });
}

CLitKSelectionManager::~CLitKSelectionManager() = default;

void CLitKSelectionManager::ReleaseObjects() {
    // Drags and the text edit are ended first, while the objects they work on are still referenced
    // here.
    CancelInteraction();
    LitInteraction& state = *m_interaction;
    if (state.m_textEdit) state.m_textEdit->CancelTextEdit();
    state.m_ghosts.Clear();
    state.m_hover = {};
    state.m_bomRowObjects.clear();
    state.m_gizmos.clear();
    state.m_constraintServer.reset();
    m_lastSelectedActor = nullptr;
    m_pulsingActors.Clear();
    GetSelection()->Clear();
    GetGroups().Clear();
}

void CLitKSelectionManager::ForgetInInteraction(const std::set<CLitKAssyGroup*>& removed) {
    LitInteraction& state = *m_interaction;
    // An empty reference, or an object that is no assembly group, casts to null and so doesn't
    // match a set of real groups.
    const auto isRemoved = [&removed](const auto& object) {
        return removed.contains(dynamic_cast<CLitKAssyGroup*>(object.get()));
    };
    if (state.m_textEdit && removed.contains(&state.m_textEdit->GetEditedActor()))
        state.m_textEdit->CancelTextEdit();
    // A stroke is cancelled whatever was removed, whereas a drag is cancelled only if it moves one
    // of the removed groups.
    if (state.m_stroke ||
        (state.m_objectDrag && std::ranges::any_of(state.m_objectDrag->GetGroups(), isRemoved)) ||
        (state.m_anchorDrag && removed.contains(&state.m_anchorDrag->GetGroup())))
        CancelInteraction();
    for (CLitActor* const ghost : state.m_ghosts.GetActors())
        if (removed.contains(ghost)) state.m_ghosts.Remove(*ghost);
    // The covering plane is checked as well, because the hover refers to it apart from the
    // sensors.
    if (std::ranges::any_of(state.m_hover.m_sensors, isRemoved) || isRemoved(state.m_hover.m_plane))
        DropHover();
    std::erase_if(state.m_bomRowObjects, isRemoved);
    std::erase_if(state.m_pendingSelection, isRemoved);
}

void CLitKSelectionManager::OnHistoryChanging(CLitObject*) {
    // A change made while an input handler runs comes from that handler, which looks after its own
    // interaction.
    if (m_interaction->m_nHandlers > 0) return;
    ClearGhosts();
    // A gizmo takes typed values while it is dragged.
    if (CLitGizmo* const gizmo = GetManipulator()) gizmo->RestoreLocations();
    // What a script does by itself is none of the user's steps.
    if (platform::Unattended::isScriptAtWork() && platform::getHandledAction() == 0) return;
    // Only object and anchor drags are cancelled here; a stroke or rubber band goes on.
    if (m_interaction->m_objectDrag || m_interaction->m_anchorDrag) CancelInteraction();
}

// Hot spots

void CLitKSelectionManager::OnSelectionGroupAdded(CLitSelection* group) {
    if (CLitSelectionHotSpotManager* const spots =
            m_pVornic ? m_pVornic->GetHotSpotManager() : nullptr)
        spots->Add(dynamic_cast<CLitSelectionHotSpot*>(group));
}

void CLitKSelectionManager::OnSelectionGroupRemoved(CLitSelection* group) {
    // A hot spot can be selected itself.
    if (auto* const object = dynamic_cast<CLitModifiable*>(group);
        object && GetSelection()->Contains(object)) {
        // The object is taken out of a copy, and SetSelection then replaces the current selection
        // with it.
        LitValue<CLitSelection> rest(*GetSelection());
        rest->Remove(object);
        SetSelection(*rest);
    }
    if (CLitSelectionHotSpotManager* const spots =
            m_pVornic ? m_pVornic->GetHotSpotManager() : nullptr)
        spots->Remove(dynamic_cast<CLitSelectionHotSpot*>(group));
}

// Pulsing

void CLitKSelectionManager::RestartPulseTimer() {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return;
    // A period of zero or less means that nothing needs to blink, so the timer is stopped instead
    // of set.
    if (const int period = m_pulsingActors.GetPeriod(); period > 0)
        viewport->SetTimer(CLitViewport::LIT_TIMER_BLINK, period);
    else
        viewport->KillTimer(CLitViewport::LIT_TIMER_BLINK);
    // Each restart begins with the pulse on, so a newly added actor shows it at once and none is
    // left in the off phase when the timer stops.
    m_bPulseOn = true;
    viewport->Redraw(LIT_REDRAW_OVERLAY);
}

// Pulses stay while the animation waits for the user, and at their own key.
void CLitKSelectionManager::OnTimeChanged(CLitObject*, float) {
    // The property number is looked up once and kept for later calls, as this runs with each
    // change of time.
    static const std::int32_t s_nPulse = CLitPropIDServer::Instance().GetID(u"Actor.Pulse");
    ClearGhosts();
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // Returning here leaves the pulsing actors as they are; the ghosts have been cleared already.
    if (keyframer && keyframer->HasStopFrame()) return;
    // An actor goes on pulsing only if it has a pulse track and LitIsToPulse still agrees. This
    // also drops actors that were set to pulse without any track.
    for (const auto& actor : LitPulsingActors::List(m_pulsingActors.GetActors()))
        if (!actor->GetTrack(s_nPulse) || !LitIsToPulse(*actor))
            m_pulsingActors.Remove(actor.get());
    if (!keyframer) return;
    // Between two keys the mode stays, so nobody sets it again.
    for (const LitRef<CLitModifiable>& object : keyframer->GetAnimatedObjects()) {
        auto* const actor =
            object->GetTrack(s_nPulse) ? dynamic_cast<CLitActor*>(object.get()) : nullptr;
        // An actor that pulses already is left alone, so that it isn't added again at each step of
        // time.
        if (actor && LitIsToPulse(*actor) && !LitIsPulsing(*actor))
            m_pulsingActors.Add(actor, actor->GetPulsePeriod());
    }
}

void CLitKSelectionManager::OnPlayBegin(CLitObject*, float) {
    // Who watches has the keys for that.
    if (m_interaction->m_textEdit) m_interaction->m_textEdit->ValidateTextEdit();
    // Playback starts without pulses; OnTimeChanged adds those that the tracks call for.
    m_pulsingActors.Clear();
    ClearGhosts();
}

void CLitKSelectionManager::OnPlayMarkerChanged(CLitObject*, const CLitMarker*) {
    m_pulsingActors.Clear();
}

// Ghosts

void CLitKSelectionManager::AddGhost(CLitSensor* sensor, bool redraw) {
    // A null sensor, or one that isn't an actor, gives null here and is ignored.
    auto* const actor = dynamic_cast<CLitActor*>(sensor);
    if (!actor || !GetViewportManager()) return;
    m_interaction->m_ghosts.Add(*actor, GetViewportManager()->GetGhostOpacity());
    if (redraw) RedrawAll(LIT_REDRAW_FULL);
}

void CLitKSelectionManager::RemoveLastGhost(bool redraw) {
    // The check is needed because back() must not be called on an empty list.
    if (!HasGhosts()) return;
    m_interaction->m_ghosts.Remove(*m_interaction->m_ghosts.GetActors().back());
    if (redraw) RedrawAll(LIT_REDRAW_FULL);
}

void CLitKSelectionManager::ClearGhosts() {
    // Leaving early spares a full redraw, which matters because OnTimeChanged calls this at each
    // step.
    if (!HasGhosts()) return;
    m_interaction->m_ghosts.Clear();
    RedrawAll(LIT_REDRAW_FULL);
}

bool CLitKSelectionManager::HasGhosts() const { return !m_interaction->m_ghosts.IsEmpty(); }

bool CLitKSelectionManager::IsGhosted(const CLitSensor* sensor) const {
    return m_interaction->m_ghosts.Contains(sensor);
}

// Input

CLitKSelectionManager::InputScope::InputScope(CLitKSelectionManager& manager,
                                              std::optional<Qt::KeyboardModifiers> mouseKeys)
    : m_core(manager.GetVornic()),
      m_state(*manager.m_interaction),
      m_formerKeys(std::exchange(m_state.m_mouseKeys, mouseKeys)) {
    // Scopes can be nested, hence a count and not a flag: an inner scope takes it from 1 to 2 and
    // back to 1, and the outer handler still counts as running.
    ++m_state.m_nHandlers;
}

CLitKSelectionManager::InputScope::~InputScope() {
    --m_state.m_nHandlers;
    // The outer scope gets back its own mouse keys, or none if it had none.
    m_state.m_mouseKeys = m_formerKeys;
}

Qt::KeyboardModifiers CLitKSelectionManager::GetKeys() const {
    // Keys that came with a mouse event win over what the keyboard says now.
    if (m_interaction->m_mouseKeys) return *m_interaction->m_mouseKeys;
    // The toolkit learns of a modifier key only with the event after that key's own.
    const CLitViewport* const viewport = GetViewport();
    const QWindow* const window = viewport ? viewport->GetWindow() : nullptr;
    // The viewport is asked while input is handled or its window has the focus; otherwise the
    // toolkit's last known state has to do.
    if (window && (m_interaction->m_nHandlers > 0 || window == QGuiApplication::focusWindow()))
        return viewport->GetKeys();
    return QGuiApplication::keyboardModifiers();
}
