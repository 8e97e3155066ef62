#include "engine/commands/views/LitRestingVisibility.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitICompass.h"

#include <ranges>

namespace {

/// How an object in this state rests in a group in that one.
LitVisibility RestsIn(LitVisibility group, LitVisibility own) {
    if (group == LIT_INVISIBLE) return LIT_INVISIBLE;
    return group == LIT_GHOSTLY && own == LIT_LIVING ? LIT_GHOSTLY : own;
}

} // namespace

LitRestingVisibility::LitRestingVisibility() = default;

LitRestingVisibility::~LitRestingVisibility() = default;

void LitRestingVisibility::Set(CLitAssyGroup& group, LitVisibility state) {
    if (group.GetVisibilityState() == state) return;
    m_former.emplace_back(&group, group.GetVisibilityState());
    group.SetVisibilityState(state, false);
}

void LitRestingVisibility::Take(CLitActor& actor) {
    // Documents have no element for it.
    if (actor.IsCompass())
        return dynamic_cast<CLitICompass&>(actor).KeepVisibility(actor.GetVisibilityMode() ==
                                                                 LIT_MODE_SHOWN);
    auto state = LitVisibility(actor.GetVisibilityMode());
    // What is hidden at rest hides everything in it.
    if (state == LIT_INVISIBLE && actor.HasShownDescendant()) state = LIT_LIVING;
    std::vector<CLitAssyGroup*> groups;
    for (CLitAssyGroup* group = actor.GetParent(); group; group = group->GetParent())
        groups.push_back(group);
    for (CLitAssyGroup* const group : std::views::reverse(groups)) {
        const LitVisibility above = group->GetVisibilityState();
        if (RestsIn(above, state) == state) continue;
        for (CLitAssyNode& child : group->GetChildren())
            if (CLitAssyGroup* const other = child.AsGroup())
                Set(*other, RestsIn(above, other->GetVisibilityState()));
        Set(*group, LIT_LIVING);
    }
    Set(actor, state);
}

void LitRestingVisibility::Restore() {
    for (const auto& [group, state] : std::views::reverse(m_former))
        group->SetVisibilityState(state, false);
    m_former.clear();
}
