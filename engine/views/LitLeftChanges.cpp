/*
 * Keeps what the user has changed in a view when he leaves it, and brings it back into the view
 * later. Leaving stores two copies at the view, one as it was and one with his changes. Merging
 * compares both with the present view and takes a change only where the present value is still the
 * former one. The resulting updates are either pushed as commands by LitUpdateViews or marked as
 * unwanted by LitLeaveOutUpdates.
 */
#include "engine/views/LitLeftChanges.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"

#include <set>
#include <utility>

namespace {

/// The object's present values with what the user had changed in the former ones. What has changed
/// since stays. Null when nothing is taken; sets may be missing.
LitRef<CLitPropertySet> TakeChanges(const CLitModifiable& object, const CLitPropertySet* present,
                                    const CLitPropertySet* former, const CLitPropertySet* changed,
                                    const LitChangesInView& since) {
    // Works on a copy, so the present set is never altered, even when values are taken.
    const auto taken = present ? LitMake<CLitPropertySet>(*present) : LitMake<CLitPropertySet>();
    std::vector<CLitProperty*> values;
    // Both sets are needed: a value that the user removed is only in the former one, and one that
    // he added only in the changed one.
    for (const CLitPropertySet* const set : {former, changed})
        if (set) set->GetProperties(values);
    bool isOther = false;
    for (const CLitProperty* const value : values) {
        const std::int32_t id = value->GetNameID();
        const CLitProperty* const old = former ? former->FindProperty(id) : nullptr;
        const CLitProperty* const own = changed ? changed->FindProperty(id) : nullptr;
        const auto isOld = [&](const CLitProperty* known) {
            // If either value is missing, at least one pointer is null, and they are equal only
            // when both are missing.
            return known && old ? LitIsSameValue(object, *known, old) : known == old;
        };
        // Three conditions must hold: the user changed the value, the present one is still the old
        // one, and he hasn't set it since. With 1 before and 2 by him, a present 1 becomes 2, but
        // a present 3 stays. A value in both sets may come by twice; by then the taken one differs
        // from the old, so it is passed over.
        if (isOld(own) || !isOld(taken->FindProperty(id)) || since.IsSet(object, id)) continue;
        if (own)
            taken->SetProperty(LitClone(*own));
        else
            taken->RemoveProperty(id);
        isOther = true;
    }
    return isOther ? taken : nullptr;
}

/// As above, for what is shown or hidden; without `withLook` only for the ground, as that is shown
/// by a setting. Returns whether anything is taken.
bool TakeVisibility(CLitView& view, const CLitView& former, const CLitView& changed, bool withLook,
                    const LitChangesInView& since) {
    // Both comparisons start from the former view: the first finds what the user has changed, the
    // second what has changed in the view since. An object in both is left as it is now.
    const LitViewObjects objects = LitFindShownOtherwise(former, changed),
                         others = LitFindShownOtherwise(former, view);
    bool isOther = false;
    for (const auto& object : objects.GetAll()) {
        if (!(withLook || object->IsGround()) || others.Contains(object.get()) ||
            since.IsChanged(object.get(), false) || HasLeftTheDocument(*object))
            continue;
        // The object must end up in the same lists as in the changed view, so it is removed from
        // the others. The list of hidden objects is brought into line too, although the comparison
        // above ignores it.
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
            LitViewObjects& taken = view.GetActorState(state).m_objects;
            if (changed.GetActorState(state).m_objects.Contains(object.get()))
                taken.Insert(object.get());
            else
                taken.Remove(object.get());
        }
        isOther = true;
    }
    return isOther;
}

/// The view with what the user had changed there; null when it lacks nothing of that. `since` is
/// what he has changed since he has come back.
LitRef<CLitView> TakeChanges(const CLitView& view, const LitLeftChanges* left, bool withLook,
                             const LitChangesInView& since) {
    if (!left) return nullptr;
    const CLitView &former = *left->m_former, &changed = *left->m_updated;
    const LitRef<CLitView> updated = LitClone(view);
    // The update is to take the place of this view, so it has to go by the same name.
    updated->SetName(view.GetName());
    updated->m_changes = view.m_changes.GetOfPages();
    bool isOther = TakeVisibility(*updated, former, changed, withLook, since);
    for (std::uint8_t place = 0; place < CLitView::LIT_PART_COUNT; ++place) {
        const auto part = CLitView::Part(place);
        // These values belong to the viewport, not to an object in the scene, so the viewport
        // serves as the object for comparing them and for asking what was set since.
        const LitRef<CLitPropertySet> taken =
            TakeChanges(*view.GetVornic()->GetCurrentViewport(), view.GetSet(part),
                        former.GetSet(part), changed.GetSet(part), since);
        if (!taken) continue;
        updated->SetSet(part, *taken);
        // It has turned with the vertical axis.
        if (part == CLitView::LIT_NAVIGATOR) updated->SetCameraMap(changed.GetCameraMap());
        isOther = true;
    }
    std::set<LitRef<CLitModifiable>> objects;
    // The references in the set also keep the objects alive during the merge.
    for (const CLitView* const known : {&former, &changed})
        known->GetPropertyMap().CollectObjects(objects);
    for (const LitRef<CLitModifiable>& object : objects) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        // Only nodes of the assembly tree can have left it; other objects pass without this test.
        if (node && HasLeftTheDocument(*node)) continue;
        const auto getSet = [&object](const CLitView& known) {
            return known.GetPropertyMap().FindObjectSet(object.get());
        };
        const LitRef<CLitPropertySet> taken =
            TakeChanges(*object, getSet(view), getSet(former), getSet(changed), since);
        if (!taken) continue;
        // When his changes took away the last value, no empty set is stored for the object.
        if (taken->GetCount() > 0)
            updated->GetPropertyMap().SetObjectSet(object.get(), taken);
        else
            updated->GetPropertyMap().RebindByName(object.get());
        isOther = true;
    }
    return isOther ? updated : nullptr;
}

/// Null when the user prefers to save the view without them.
const LitLeftChanges* GetWanted(const LitLeftChanges* left) {
    return left && !left->m_bLeftOut ? left : nullptr;
}

/// In animation mode the time may have moved since.
bool IsShown(const CLitVornic& core, const CLitView* view) {
    return view && view == core.GetCurrentView() &&
           (!core.IsAnimationMode() || core.IsViewInAnimation());
}

} // namespace

// Finds what differs in either direction, state by state. An object shown in one view and hidden
// in the other is still found, since the second lacks it in the state in which the first has it.
LitViewObjects LitFindShownOtherwise(const CLitView& view, const CLitView& other) {
    LitViewObjects objects;
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        // Not every view lists what is hidden.
        if (state == LIT_MODE_HIDDEN) continue;
        const LitViewObjects &own = view.GetActorState(state).m_objects,
                             &others = other.GetActorState(state).m_objects;
        for (const auto& object : own.GetAll())
            if (!others.Contains(object.get())) objects.Insert(object.get());
        for (const auto& object : others.GetAll())
            if (!own.Contains(object.get())) objects.Insert(object.get());
    }
    return objects;
}

void LitViewLeaving::Leave(const CLitVornic& core) {
    const LitRef<CLitView> view(core.GetCurrentView());
    const LitRef<CLitView> work = LitFindUntakenWork(core, true);
    // When the view isn't shown, or there is neither new work nor anything left earlier, m_view
    // stays null and Set does nothing.
    if (!IsShown(core, view.get()) || !(work || view->m_leftChanges)) return;
    m_view = view;
    // Remembered so that Set(false) can restore it.
    m_before = view->m_leftChanges;
    // He may have left it before. Since then he has seen what is shown there.
    const LitRef<CLitView> joined =
        TakeChanges(work ? *work : *view, GetWanted(m_before.get()), false, view->m_changes);
    // Earlier changes are laid over the new work, except where he has changed the same values
    // again. If they add nothing, the work alone is kept. If there is no work either, m_after
    // stays null, and Set(true) clears what was left before.
    if (joined || work) {
        m_after = std::make_shared<LitLeftChanges>();
        // A copy, because the view itself may change before the merge, which needs the state at
        // the moment of leaving.
        m_after->m_former = LitClone(*view);
        m_after->m_updated = joined ? joined : work;
    }
    Set(true);
}

// Switches the view between its two records, so it can be called back and forth. Both are shared,
// not copied.
void LitViewLeaving::Set(bool isLeft) const {
    if (m_view) m_view->m_leftChanges = isLeft ? m_after : m_before;
}

static LitViewUpdates FindUpdates(const CLitVornic& core, const LitRef<CLitView>& present,
                                  bool withLook) {
    LitViewUpdates updates;
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        const bool isShown = IsShown(core, view.get());
        // Only the shown view can have changes that aren't taken yet; what was left there earlier
        // is then merged into those instead of the stored view.
        const LitRef<CLitView> known = isShown && present ? present : view;
        const LitRef<CLitView> updated =
            TakeChanges(*known, GetWanted(view->m_leftChanges.get()), withLook && !isShown,
                        isShown ? view->m_changes : LitChangesInView());
        if (updated)
            updates.push_back({view, updated, isShown});
        else if (known != view)
            updates.push_back({view, known});
    }
    return updates;
}

LitViewUpdates LitFindViewUpdates(const CLitVornic& core, bool withLook) {
    return FindUpdates(core, LitFindUntakenChanges(core, withLook), withLook);
}

LitViewUpdates LitFindViewWork(const CLitVornic& core) {
    return FindUpdates(core, LitFindUntakenWork(core), false);
}

// Changes that the user declined to save are included here too, as GetWanted isn't asked. When
// nothing differs, the result is the view itself and not a copy, so altering it alters the
// document's view.
LitRef<CLitView> LitGetAsSeen(CLitView& view) {
    const CLitVornic& core = *view.GetVornic();
    const LitRef<CLitView> seen = IsShown(core, &view) ? LitFindSeenChanges(core)
                                                       : TakeChanges(view, view.m_leftChanges.get(),
                                                                     true, LitChangesInView());
    return seen ? seen : LitRef<CLitView>(&view);
}

void LitUpdateViews(const CLitVornic& core, const LitViewUpdates& updates) {
    // One command replaces all the views, and at most one more shows the current one again.
    const auto replace = LitMake<CLitCmdChangeListViews>(core.GetViewportManager());
    const auto show = LitMake<CLitCmdChangeView>(core.GetCurrentViewport());
    for (const LitViewUpdate& update : updates) {
        replace->ReplaceView(update.m_view.get(), update.m_updated.get());
        // Its camera isn't that of the moment.
        update.m_updated->SetThumbnail(nullptr, false);
        if (!update.m_bShownWithout) continue;
        show->SetView(update.m_updated);
        // It goes with the vertical axis alone.
        const auto place = CLitView::LIT_NAVIGATOR;
        // The same pointer means that the merge put no new navigation set into the update. The
        // camera of the moment is kept then, so that the picture doesn't jump.
        if (update.m_updated->GetSet(place) == update.m_view->GetSet(place))
            show->SetCamera(core.GetCurrentViewport()->GetNavigator()->GetView());
    }
    replace->m_bMakeThumbnails = true;
    // Pushed first, so that the updated view is already in the list when the second command makes
    // it current.
    core.GetCommandManager()->PushCommand(replace);
    // Nothing needs to be shown anew unless the current view lacked some of its changes.
    if (!show->GetView()) return;
    show->MakeCurrent();
    show->SetSmooth(false);
    show->SetChained(true);
    core.GetCommandManager()->PushCommand(show);
}

void LitLeaveOutUpdates(const CLitVornic& core, const LitViewUpdates& updates) {
    for (const LitViewUpdate& update : updates) {
        // The changes aren't deleted, only flagged: FindUpdates passes them over from now on,
        // while LitGetAsSeen still uses them. There may be none, when the update came only from
        // what was changed on the screen; that part is handled below.
        if (update.m_view->m_leftChanges) update.m_view->m_leftChanges->m_bLeftOut = true;
        if (update.m_view.get() == core.GetCurrentView()) LitLeaveOutChanges(core);
    }
}
