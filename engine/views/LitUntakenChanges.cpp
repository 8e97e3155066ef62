#include "engine/views/LitUntakenChanges.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitStartView.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropertySet.h"
#include "platform/Prompts.h"

#include <algorithm>

namespace {

/// Annotations are edited in the view itself, and some move by themselves.
bool IsPart(CLitKAssyGroup& object) { return object.GetAssyRoot() && !object.IsSpecialActor(); }

/// Annotations are often hidden only for a look at the parts. What cuts or lights these isn't,
/// unless it has gone with all annotations.
bool IsHiddenForLook(const CLitKAssyGroup& object) {
    if (!object.IsSpecialActor() || object.IsShown()) return false;
    const auto& toggled = object.GetVornic()->m_toggledActors;
    return !object.HasKind(LIT_KIND_CUTTING_PLANE | LIT_KIND_LIGHT | LIT_KIND_PANEL) ||
           std::ranges::any_of(toggled, [&](const auto& actor) { return actor.get() == &object; });
}

/// An updated view shows or hides the object as it is now.
bool TakesVisibility(const CLitView& view, CLitKAssyGroup& object) {
    return IsPart(object) || (object.GetAssyRoot() && view.m_changedByUser.contains(&object) &&
                              !IsHiddenForLook(object));
}

/// Compares what the user has changed in the shown view.
class Comparison {
public:
    explicit Comparison(const CLitView& shown) : m_shown(shown) {}

    bool AreDifferent(const CLitView& a, const CLitView& b) const {
        return ShowsMore(a, b) || ShowsMore(b, a) || SaysMore(a, b) || SaysMore(b, a);
    }

private:
    /// The first one shows something that the second one doesn't show so.
    bool ShowsMore(const CLitView& view, const CLitView& other) const {
        for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
            for (const auto& object : view.GetActorState(state).m_objects.GetAll())
                if (m_shown.m_changedByUser.contains(object.get()) &&
                    TakesVisibility(m_shown, *object) &&
                    !other.GetActorState(state).m_objects.Contains(object.get()))
                    return true;
        return false;
    }

    /// The first one has a value of a part that can be seen, which the second one hasn't.
    bool SaysMore(const CLitView& view, const CLitView& other) const {
        std::vector<CLitProperty*> values;
        for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
            if (!set || !group || !m_shown.m_changedByUser.contains(group) || !IsPart(*group) ||
                (group->AsActor() && !group->IsShown()))
                continue;
            values.clear();
            set->GetProperties(values);
            for (const CLitProperty* const value : values) {
                const std::int32_t id = value->GetNameID();
                const LitRef<CLitProperty> record = other.GetRecord(*group, id);
                const CLitProperty* const known =
                    record ? record.get() : group->GetNeutralProperty(id);
                const bool isSame = dynamic_cast<const CLitPropLocation*>(value)
                                        ? LitIsSamePlace(*group, *value, known)
                                        : value->IsEqual(known);
                if (!isSame) return true;
            }
        }
        return false;
    }

    const CLitView& m_shown;
};

/// The view with what the other one has of parts: the rest is as the author has set it.
LitRef<CLitView> TakeParts(const CLitView& view, const CLitView& other) {
    const LitRef<CLitView> updated = LitClone(view);
    updated->SetName(view.GetName());
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        CLitView::State taken;
        taken.m_handles = other.GetActorState(state).m_handles;
        for (const auto& object : view.GetActorState(state).m_objects.GetAll())
            if (!TakesVisibility(view, *object)) taken.m_objects.Insert(object.get());
        for (const auto& object : other.GetActorState(state).m_objects.GetAll())
            if (TakesVisibility(view, *object)) taken.m_objects.Insert(object.get());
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
    LitKeepTakenAlong(view, *updated);
    return updated;
}

/// In animation mode the time may have moved since a view was shown.
CLitView* GetShownView(const CLitVornic& core) {
    return core.IsAnimationMode() && !core.IsViewInAnimation() ? nullptr : core.GetCurrentView();
}

} // namespace

void LitNoteUserChange(const CLitVornic& core, const CLitModifiable& object) {
    CLitView* const shown = GetShownView(core);
    if (shown && !core.IsChangingView() && LitIsEditing(core) &&
        !platform::Unattended::isScriptAtWork())
        shown->m_changedByUser.insert(&object);
}

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core) {
    CLitView* const shown = GetShownView(core);
    if (!shown || !core.GetCurrentViewport() || shown->m_changedByUser.empty()) return nullptr;
    // This one takes all edits at once.
    if (core.IsAnimationMode() && LitIsStartView(*shown)) return nullptr;
    const CLitViewManager& views = *core.GetViewManager();
    const LitRef<CLitView> present = views.RecaptureView(*shown, *core.GetCurrentViewport());
    const Comparison changes(*shown);
    const bool isNews = present && changes.AreDifferent(*present, *shown) &&
                        !(views.m_leftOut && !changes.AreDifferent(*present, *views.m_leftOut));
    return isNews ? TakeParts(*shown, *present) : nullptr;
}
