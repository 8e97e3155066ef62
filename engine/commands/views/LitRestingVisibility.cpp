/*
 * Rewrites the visibility that is stored in groups and views, and notes the former values so that
 * Restore can put them back. A group's state holds for everything below it unless it is marked as
 * alone; then it concerns only the group itself. Before a group's state changes or stops holding
 * for its content, HandDown passes the old one to its children, so that they rest as before.
 * Changes to groups go through Set and those to views through TakeInView, which are the places
 * that record.
 */
#include "engine/commands/views/LitRestingVisibility.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/viewport/LitICompass.h"
#include "engine/viewport/LitViewportManager.h"

#include <ranges>
#include <unordered_map>

// Searches depth first and stops at the first find. An actor that is itself about to change counts
// with its new state and not with the stored one, so the order of the objects in Take doesn't
// matter here.
bool LitRestingVisibility::ShowsMoreBelow(CLitAssyGroup& object, LitVisibility state,
                                          const Changed& changed) {
    for (CLitAssyNode& child : object.GetChildren()) {
        const CLitActor* const actor = child.IsActor() ? child.AsActor() : nullptr;
        const auto target = changed.find(actor);
        const auto own = !actor                    ? LIT_INVISIBLE
                         : target != changed.end() ? target->second
                                                   : actor->GetVisibilityAtRest();
        if (GetVisibilityIn(state, own) != own) return true;
        CLitAssyGroup* const group = child.AsGroup();
        if (group && ShowsMoreBelow(*group, state, changed)) return true;
    }
    return false;
}

/// Nobody knows what is missing: that counts as shown unless it is hidden as a whole.
static bool ShowsAnything(CLitAssyGroup& group) {
    if ((group.IsActor() || LitLacksContent(group)) && group.GetVisibilityAtRest() != LIT_INVISIBLE)
        return true;
    for (CLitAssyNode& child : group.GetChildren())
        if (child.AsGroup() && ShowsAnything(*child.AsGroup())) return true;
    return false;
}

LitRestingVisibility::LitRestingVisibility() = default;

LitRestingVisibility::~LitRestingVisibility() = default;

void LitRestingVisibility::Set(CLitAssyGroup& group, LitVisibility state, bool alone) {
    // Only real changes are recorded, so Restore doesn't touch groups that were already as wanted.
    if (group.GetVisibilityState() == state && group.IsVisibilityAlone() == alone) return;
    m_former.emplace_back(&group, group.GetVisibilityState(), group.IsVisibilityAlone());
    group.SetVisibilityState(state, false, alone);
}

void LitRestingVisibility::HandDown(LitVisibility state, CLitAssyGroup& group) {
    for (CLitAssyNode& child : group.GetChildren())
        if (child.AsGroup()) TakeOver(state, *child.AsGroup());
}

void LitRestingVisibility::TakeOver(LitVisibility state, CLitAssyGroup& group) {
    // The mark is kept as it was. Without it, the combined state already holds for everything
    // below; with it, nothing below gets the state from this group, so it has to be passed on one
    // level further.
    const bool alone = group.IsVisibilityAlone();
    Set(group, GetVisibilityIn(state, group.GetVisibilityState()), alone);
    if (alone) HandDown(state, group);
}

void LitRestingVisibility::Take(const States& objects) {
    const Changed changed(objects.begin(), objects.end());
    for (const auto& [object, state] : objects)
        Take(*object, state, changed);
    // This comes last because it judges by the resting visibility that all the objects have after
    // their changes.
    HideProducts(objects);
}

void LitRestingVisibility::HideProducts(const States& objects) {
    std::unordered_map<const CLitAssyGroup*, bool> hidden;
    for (const auto& [object, state] : objects) {
        if (state != LIT_INVISIBLE) continue;
        const CLitAssyGroup* product = nullptr;
        // The loop runs to the top without stopping, so the last hit stays: the outermost linked
        // product around the object.
        for (const CLitAssyGroup* above = object->GetParent(); above; above = above->GetParent())
            if (!above->GetInstanceOfPath().isEmpty()) product = above;
        CLitAssyGroup* uppermost = nullptr;
        for (CLitAssyGroup* group = product ? object->GetParent() : nullptr; group;
             group = group == product ? nullptr : group->GetParent()) {
            // Each group is examined once, however many hidden objects lie in it. Say A lies in B,
            // and both show nothing: the first object in A climbs to B and hides it, while the
            // second finds A known already and stops without setting anything.
            const auto [known, isNew] = hidden.try_emplace(group, false);
            if (isNew) known->second = !ShowsAnything(*group);
            if (!known->second) break;
            uppermost = group;
            if (isNew) continue;
            // It has been set for another object, or one above it.
            uppermost = nullptr;
            break;
        }
        if (uppermost) Set(*uppermost, LIT_INVISIBLE);
    }
}

void LitRestingVisibility::MakeRoom(CLitAssyGroup* parent, LitVisibility state) {
    std::vector<CLitAssyGroup*> groups;
    for (CLitAssyGroup* group = parent; group; group = group->GetParent())
        groups.push_back(group);
    // The uppermost group goes first: what it hands down may change the state of the next group on
    // the path, which is then examined with that state in its turn. From below, the handed down
    // state would reach groups that have already been passed.
    for (CLitAssyGroup* const group : std::views::reverse(groups)) {
        const LitVisibility above = group->GetVisibilityState();
        if (group->IsVisibilityAlone() || GetVisibilityIn(above, state) == state) continue;
        // The siblings of the path get the state here, before the group gives it up; otherwise
        // they would become visible together with the object.
        HandDown(above, *group);
        // A part that is hidden stays so; a group is nothing but what lies in it.
        Set(*group, group->IsActor() ? above : LIT_LIVING, group->IsActor());
    }
}

void LitRestingVisibility::KeepMoved(CLitAssyGroup& moved, CLitAssyGroup& parent) {
    // This follows the present parents, so it has to run before the move. Groups marked as alone
    // are skipped, as their state doesn't reach the moved one.
    for (const CLitAssyGroup* group = moved.GetParent(); group; group = group->GetParent())
        if (!group->IsVisibilityAlone()) TakeOver(group->GetVisibilityState(), moved);
    // If nothing in it is shown, the states above the new place can stay as they are.
    if (ShowsAnything(moved)) MakeRoom(&parent, LIT_LIVING);
}

void LitRestingVisibility::Take(CLitKAssyGroup& object, LitVisibility state,
                                const Changed& changed) {
    // Documents have no element for it.
    if (object.IsCompass())
        return dynamic_cast<CLitICompass&>(object).KeepVisibility(state == LIT_LIVING);
    // Room is made first because that may hand a state down to the object itself; the lines below
    // have to read the object's state after that.
    MakeRoom(object.GetParent(), state);
    // Its content may have come since.
    if (!object.IsActor()) return Set(object, state);
    // The mark is needed only if the new state would reduce something below. A part that is to be
    // hidden while a child stays visible is hidden alone; a visible one never needs it here.
    const bool alone = state != LIT_LIVING && ShowsMoreBelow(object, state, changed);
    // As long as the old state still covers what lies below, it has to be handed down before Set
    // replaces it. If the object was alone already, its content has states of its own.
    if (!object.IsVisibilityAlone() && (alone || object.GetVisibilityState() != state))
        HandDown(object.GetVisibilityState(), object);
    Set(object, state, alone);
}

void LitRestingVisibility::SetInView(CLitView& view, const LitViewObjects& all,
                                     const ObjectsInView& listed) {
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        LitViewObjects& objects = view.GetActorState(state).m_objects;
        // The actors leave every list before they enter the new ones, so none stays behind in the
        // list of a former state.
        objects.Remove(all);
        objects.Insert(listed[std::size_t(state)]);
    }
}

void LitRestingVisibility::TakeInView(CLitView& view, const States& actors) {
    if (actors.empty()) return;
    FormerInView former{&view, {}, {}};
    ObjectsInView listed;
    for (const auto& [actor, target] : actors) {
        former.m_all.Insert(actor);
        // Whatever else a view shows, it hides.
        if (target != LIT_INVISIBLE || view.m_applied.m_bSelection)
            listed[std::size_t(target)].Insert(actor);
    }
    // The old lists are noted before SetInView empties them of these actors; one that was in no
    // list is kept in m_all alone, and restoring takes it out again.
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        const LitViewObjects& objects = view.GetActorState(state, true).m_objects;
        for (const auto& [actor, target] : actors)
            if (objects.Contains(actor)) former.m_listed[std::size_t(state)].Insert(actor);
    }
    SetInView(view, former.m_all, listed);
    m_formerInViews.push_back(std::move(former));
}

// Goes backwards because a group can be recorded more than once. If it went from living to hidden
// and then to hidden alone, the first step back gives hidden and the second living; forwards, it
// would end up hidden. Clearing the records makes a second call do nothing.
void LitRestingVisibility::Restore() {
    for (const auto& [view, all, listed] : std::views::reverse(m_formerInViews))
        SetInView(*view, all, listed);
    m_formerInViews.clear();
    for (const Former& former : std::views::reverse(m_former))
        former.m_group->SetVisibilityState(former.m_nState, false, former.m_bAlone);
    m_former.clear();
}
