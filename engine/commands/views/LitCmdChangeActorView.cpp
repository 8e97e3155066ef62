/*
 * Keeps what views list about objects in step with the document, as a command that can be undone.
 * Callers first collect entries, each holding an object, the state it is in and the state it goes
 * to. Apply carries them out in order, and Swap exchanges the two states so that the next Apply
 * goes back. Departures are worked off in runs of neighbouring entries of one view, so entries
 * have to be added view by view. Layers that show nothing after such a run are taken out by a
 * further command.
 */
#include "engine/commands/views/LitCmdChangeActorView.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewPicture.h"

/// Also what isn't loaded.
static bool ShowsObjects(const CLitView& view) {
    // Hidden objects don't count: a layer that lists nothing else shows nothing.
    return std::ranges::any_of(std::array{LIT_MODE_SHOWN, LIT_MODE_GHOSTED}, [&](auto mode) {
        const CLitView::State& state = view.GetActorState(mode);
        return !state.m_objects.IsEmpty() || !state.m_handles.empty();
    });
}

CLitCmdChangeActorView::CLitCmdChangeActorView(CLitViewportManager* manager)
    : m_pManager(manager) {}

CLitCmdChangeActorView::~CLitCmdChangeActorView() = default;

std::int32_t CLitCmdChangeActorView::FindState(const CLitView& view, CLitKAssyGroup* object) {
    // Searches from the highest state down. Running past state 0 ends at -1, which is returned as
    // UNLISTED.
    std::int32_t state = CLitView::STATE_COUNT - 1;
    while (state >= 0 && !view.GetActorState(state).m_objects.Contains(object))
        --state;
    return state >= 0 ? state : UNLISTED;
}

void CLitCmdChangeActorView::RemoveObjectFromView(CLitKAssyGroup* object, CLitView* view) {
    if (!object || !view) return;
    const std::int32_t state = FindState(*view, object);
    // An unlisted object still gets an entry if the view has values for it, because these leave
    // with it and have to come back in an undo. UNKNOWN as the target means that the object leaves
    // the view altogether.
    if (state != UNLISTED || view->GetPropertyMap().FindObjectSet(object))
        m_entries.push_back({view, object, state, UNKNOWN});
}

void CLitCmdChangeActorView::RemoveObjectsFromViews(const std::set<CLitKAssyGroup*>& objects) {
    if (!m_pManager) return;
    const auto removeFrom = [&](CLitView& view) {
        // What has been loaded since the view was read is known by identifier.
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            view.GetActorState(state, true);
        view.GetPropertyMap(true);
        // Views outside, objects inside: three objects known to two views give two runs of three
        // entries, and Apply takes out each run with a single call.
        for (CLitKAssyGroup* const object : objects)
            RemoveObjectFromView(object, &view);
    };
    for (std::int32_t type = CLitView::LIT_VIEW; type <= CLitView::LIT_CAD_PMI_VIEW; ++type)
        for (const LitRef<CLitView>& view : m_pManager->GetViews(type))
            removeFrom(*view);
    const CLitVornic* const core = m_pManager->GetVornic();
    if (CLitView* const animation = core ? core->GetViewOfAnimation() : nullptr)
        removeFrom(*animation);
}

void CLitCmdChangeActorView::AddActorToView(CLitActor& actor, CLitView& view) {
    // Once swapped, UNKNOWN is the target, so an undo takes the actor out and stores the values it
    // has in the view by then.
    m_entries.push_back({&view, &actor, UNKNOWN, actor.GetVisibilityMode()});
}

void CLitCmdChangeActorView::SetShown(CLitActor& actor, CLitView& view, bool on) {
    // Makes no entry if nothing would change. Hiding goes to UNLISTED and not to UNKNOWN, so Apply
    // takes the actor off its list but leaves its values in the property map.
    if (view.StateContains(LIT_MODE_SHOWN, &actor) != on)
        m_entries.push_back(
            {&view, &actor, FindState(view, &actor), on ? LIT_MODE_SHOWN : UNLISTED});
}

void CLitCmdChangeActorView::SetShownAtRest(CLitActor& actor, bool on) {
    // Without a view, Apply sets the visibility state of the actor itself. It only asks whether
    // the target is LIT_MODE_SHOWN, so exchanging the two values reverses the entry.
    if ((actor.GetVisibilityState() == LIT_LIVING) != on)
        m_entries.push_back(
            {nullptr, &actor, on ? UNLISTED : LIT_MODE_SHOWN, on ? LIT_MODE_SHOWN : UNLISTED});
    if (CLitView* const animation = m_pManager->GetVornic()->GetViewOfAnimation())
        SetShown(actor, *animation, on);
}

bool CLitCmdChangeActorView::Apply() {
    if (!m_pManager || m_entries.empty()) return false;
    bool configurations = false;
    std::vector<CLitKAssyGroup*> gone;
    std::vector<CLitView*> emptied;
    for (std::size_t i = 0; i < m_entries.size(); ++i) {
        Entry& entry = m_entries[i];
        CLitKAssyGroup* const object = entry.m_object.get();
        if (!entry.m_view) {
            object->AsActor()->SetVisibilityState(
                entry.m_nTarget == LIT_MODE_SHOWN ? LIT_LIVING : LIT_INVISIBLE, false);
            continue;
        }
        CLitView& view = *entry.m_view;
        // Once for each run of entries of one view, not for each object.
        if (i == 0 || m_entries[i - 1].m_view != entry.m_view) {
            LitNoteEdited(m_pManager->GetVornic(), view.GetName());
            LitDropViewPicture(view);
        }
        configurations = configurations || view.GetType() == CLitView::LIT_LAYER;
        // An object that comes back after an undo has UNKNOWN (-2) as m_nBefore, so there is no
        // list to take it from. It joins its old state if that was 0 or more, and gets the values
        // that were stored when it left.
        if (entry.m_nTarget != UNKNOWN) {
            if (entry.m_nBefore >= 0) view.GetActorState(entry.m_nBefore).m_objects.Remove(object);
            if (entry.m_nTarget >= 0) view.AddToState(entry.m_nTarget, object);
            if (entry.m_values) view.GetPropertyMap().SetObjectSet(object, entry.m_values);
            continue;
        }
        // Steps before this one, done again, have made the record anew.
        entry.m_values = view.GetPropertyMap().FindObjectSet(object);
        gone.push_back(object);
        // Goes on collecting while the next entry also leaves this view. The last one of the run
        // takes out all of them.
        if (i + 1 < m_entries.size() && m_entries[i + 1].m_view == entry.m_view &&
            m_entries[i + 1].m_nTarget == UNKNOWN)
            continue;
        // Has to be asked before the removal: only a layer that showed something until now is
        // dropped, not one that was empty before.
        const bool wasOfUse = view.GetType() == CLitView::LIT_LAYER && ShowsObjects(view);
        view.RemoveObjects(gone);
        gone.clear();
        if (wasOfUse && !ShowsObjects(view)) emptied.push_back(&view);
    }
    RemoveLayers(emptied);
    if (!IsNotifying()) return true;
    m_pManager->Send(&CLitIObsViewportManager::OnViewsChanged, m_pManager, m_pManager->GetViews(),
                     false);
    if (configurations)
        m_pManager->Send(&CLitIObsViewportManager::OnConfigurationsChanged, m_pManager,
                         m_pManager->GetViews(CLitView::LIT_LAYER));
    return true;
}

// The removal is pushed as a command of its own. Without a command manager the emptied layers stay
// in the list.
void CLitCmdChangeActorView::RemoveLayers(const std::vector<CLitView*>& layers) {
    const CLitVornic* const core = m_pManager->GetVornic();
    if (layers.empty() || !core || !core->GetCommandManager()) return;
    const auto command = LitMake<CLitCmdChangeListViews>(m_pManager);
    for (CLitView* const layer : layers)
        command->RemoveView(layer);
    core->GetCommandManager()->PushCommand(command);
}

bool CLitCmdChangeActorView::Swap() {
    // The entries keep their order, so runs stay together, and they keep the stored values for the
    // way back.
    for (Entry& entry : m_entries)
        std::swap(entry.m_nBefore, entry.m_nTarget);
    return true;
}
