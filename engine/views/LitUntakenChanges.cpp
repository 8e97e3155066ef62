#include "engine/views/LitUntakenChanges.h"

#include "engine/commands/edit/LitCmdChangeAssy.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <set>

namespace {

/// Annotations are edited in the view itself, are often hidden only for a look at the parts, and
/// some move by themselves.
bool IsPart(CLitKAssyGroup& object) { return object.GetAssyRoot() && !object.IsSpecialActor(); }

bool MayConcernParts(const CLitCommand& step) {
    if (const auto* const several = dynamic_cast<const CLitCmdComposite*>(&step))
        return std::ranges::any_of(several->GetCommands(),
                                   [](const auto& part) { return MayConcernParts(*part); });
    if (const auto* const values = dynamic_cast<const CLitCmdChangePropertyMap*>(&step))
        return std::ranges::any_of(values->GetMap().GetObjectSets(), [](const auto& entry) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(entry.first.get());
            return group && IsPart(*group);
        });
    if (const auto* const tree = dynamic_cast<const CLitCmdChangeAssy*>(&step))
        return tree->ConcernsParts();
    const auto* const visibility = dynamic_cast<const CLitCmdChangeVisibility*>(&step);
    return visibility && visibility->ConcernsParts();
}

/// Pages may change what they show all the time, and say themselves what is kept.
bool HasUserChangedAnything(const CLitCommandManager& history) {
    for (std::size_t place = history.GetDoneCount(); place-- > 0;) {
        const CLitCommand& step = *history.GetHistory()[place];
        const auto* const change = dynamic_cast<const CLitCmdChangeView*>(&step);
        if (change && change->GetView() && change->GetView()->GetType() == CLitView::LIT_VIEW)
            return false;
        if (!step.IsByScript() && MayConcernParts(step)) return true;
    }
    return false;
}

/// The first one shows something that the second one doesn't show so.
bool ShowsMore(const CLitView& view, const CLitView& other) {
    for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
        for (const auto& object : view.GetActorState(state).m_objects.GetAll())
            if (IsPart(*object) && !other.GetActorState(state).m_objects.Contains(object.get()))
                return true;
    return false;
}

/// The first one has a value of a part that can be seen, which the second one hasn't.
bool SaysMore(const CLitView& view, const CLitView& other) {
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (!set || !group || !IsPart(*group) || (group->AsActor() && !group->IsShown())) continue;
        values.clear();
        set->GetProperties(values);
        for (const CLitProperty* const value : values) {
            const std::int32_t id = value->GetNameID();
            const LitRef<CLitProperty> record = other.GetRecord(*group, id);
            const CLitProperty* const shown = record ? record.get() : group->GetNeutralProperty(id);
            const bool isSame = dynamic_cast<const CLitPropLocation*>(value)
                                    ? LitIsSamePlace(*group, *value, shown)
                                    : value->IsEqual(shown);
            if (!isSame) return true;
        }
    }
    return false;
}

bool AreDifferent(const CLitView& a, const CLitView& b) {
    return ShowsMore(a, b) || ShowsMore(b, a) || SaysMore(a, b) || SaysMore(b, a);
}

/// The view with what the other one has of parts: the rest is as the author has set it.
LitRef<CLitView> TakeParts(const CLitView& view, const CLitView& other) {
    const LitRef<CLitView> updated = LitClone(view);
    updated->SetName(view.GetName());
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        CLitView::State taken;
        taken.m_handles = other.GetActorState(state).m_handles;
        for (const auto& object : view.GetActorState(state).m_objects.GetAll())
            if (!IsPart(*object)) taken.m_objects.Insert(object.get());
        for (const auto& object : other.GetActorState(state).m_objects.GetAll())
            if (IsPart(*object)) taken.m_objects.Insert(object.get());
        updated->GetActorState(state) = taken;
    }
    CLitPropertyMap& values = updated->GetPropertyMap();
    for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        // The other one may lack what is hidden.
        if (group && IsPart(*group) && (!group->AsActor() || group->IsShown()))
            values.RebindByName(group);
    }
    for (const auto& [object, set] : other.GetPropertyMap().GetObjectSets()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (group && IsPart(*group)) values.SetObjectSet(group, set);
    }
    return updated;
}

} // namespace

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core) {
    CLitView* const shown = core.IsAnimationMode() ? nullptr : core.GetCurrentView();
    if (!shown || !core.GetCurrentViewport() || !HasUserChangedAnything(*core.GetCommandManager()))
        return nullptr;
    const CLitViewManager& views = *core.GetViewManager();
    const LitRef<CLitView> present = views.RecaptureView(*shown, *core.GetCurrentViewport());
    const bool isNews = present && AreDifferent(*present, *shown) &&
                        !(views.m_leftOut && !AreDifferent(*present, *views.m_leftOut));
    return isNews ? TakeParts(*shown, *present) : nullptr;
}
