#include "engine/commands/views/LitRestingVisibility.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitICompass.h"
#include "engine/viewport/LitViewportManager.h"

#include <ranges>

namespace {

/// Whether something below the object is shown that wouldn't be so if the object's state held for
/// it, too.
bool ShowsMoreBelow(CLitAssyGroup& object, LitVisibility state) {
    for (CLitAssyNode& child : object.GetChildren()) {
        const CLitActor* const actor = child.IsActor() ? child.AsActor() : nullptr;
        const auto own = actor ? LitVisibility(actor->GetVisibilityMode()) : LIT_INVISIBLE;
        if (GetVisibilityIn(state, own) != own) return true;
        CLitAssyGroup* const group = child.AsGroup();
        if (group && ShowsMoreBelow(*group, state)) return true;
    }
    return false;
}

} // namespace

LitRestingVisibility::LitRestingVisibility() = default;

LitRestingVisibility::~LitRestingVisibility() = default;

void LitRestingVisibility::Set(CLitAssyGroup& group, LitVisibility state, bool alone) {
    if (group.GetVisibilityState() == state && group.IsVisibilityAlone() == alone) return;
    m_former.emplace_back(&group, group.GetVisibilityState(), group.IsVisibilityAlone());
    group.SetVisibilityState(state, false, alone);
}

void LitRestingVisibility::HandDown(LitVisibility state, CLitAssyGroup& group) {
    for (CLitAssyNode& child : group.GetChildren()) {
        CLitAssyGroup* const other = child.AsGroup();
        if (!other) continue;
        const bool alone = other->IsVisibilityAlone();
        Set(*other, GetVisibilityIn(state, other->GetVisibilityState()), alone);
        if (alone) HandDown(state, *other);
    }
}

void LitRestingVisibility::Take(CLitActor& actor) {
    // Documents have no element for it.
    if (actor.IsCompass())
        return dynamic_cast<CLitICompass&>(actor).KeepVisibility(actor.GetVisibilityMode() ==
                                                                 LIT_MODE_SHOWN);
    const auto state = LitVisibility(actor.GetVisibilityMode());
    std::vector<CLitAssyGroup*> groups;
    for (CLitAssyGroup* group = actor.GetParent(); group; group = group->GetParent())
        groups.push_back(group);
    for (CLitAssyGroup* const group : std::views::reverse(groups)) {
        const LitVisibility above = group->GetVisibilityState();
        if (group->IsVisibilityAlone() || GetVisibilityIn(above, state) == state) continue;
        HandDown(above, *group);
        // A part that is hidden stays so; a group is nothing but what lies in it.
        Set(*group, group->IsActor() ? above : LIT_LIVING, group->IsActor());
    }
    const bool alone = state != LIT_LIVING && ShowsMoreBelow(actor, state);
    if (!actor.IsVisibilityAlone() && (alone || actor.GetVisibilityState() != state))
        HandDown(actor.GetVisibilityState(), actor);
    Set(actor, state, alone);
}

void LitRestingVisibility::Restore() {
    for (const Former& former : std::views::reverse(m_former))
        former.m_group->SetVisibilityState(former.m_nState, false, former.m_bAlone);
    m_former.clear();
}
