#include "engine/views/LitUntakenChanges.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Prompts.h"

#include <algorithm>

namespace {

/// Annotations are edited in the view itself, and some move by themselves.
bool IsPart(CLitKAssyGroup& object) {
    return object.IsGround() || (object.GetAssyRoot() && !object.IsSpecialActor());
}

/// It would point into the air.
bool IsAboutHiddenPart(CLitKAssyGroup& object) {
    const CLitActor* const actor = object.AsActor();
    return actor && std::ranges::any_of(actor->GetAnchorMap(), [](const auto& entry) {
               // Also a whole assembly.
               const auto* const part =
                   dynamic_cast<const CLitKAssyGroup*>(entry.second->GetOwner());
               return part && !part->IsSpecialActor() && !part->IsAnyVisible();
           });
}

/// Annotations are often hidden only for a look at the parts. What cuts or lights these isn't, nor
/// what has gone with its part, unless it has gone with all annotations.
bool IsHiddenForLook(CLitKAssyGroup& object) {
    if (!object.IsSpecialActor() || object.IsShown()) return false;
    const auto& toggled = object.GetVornic()->m_toggledActors;
    return !(object.HasKind(LIT_KIND_CUTTING_PLANE | LIT_KIND_LIGHT | LIT_KIND_PANEL) ||
             IsAboutHiddenPart(object)) ||
           std::ranges::any_of(toggled, [&](const auto& actor) { return actor.get() == &object; });
}

/// An updated view shows or hides the object as it is now.
bool TakesVisibility(const CLitView& view, CLitKAssyGroup& object) {
    return IsPart(object) || (object.GetAssyRoot() && view.m_changedByUser.contains(&object) &&
                              !IsHiddenForLook(object));
}

bool HasValue(const CLitView& view, CLitKAssyGroup& object, const CLitProperty& value) {
    const std::int32_t id = value.GetNameID();
    const LitRef<CLitProperty> record = view.GetRecord(object, id);
    const CLitProperty* const known = record ? record.get() : object.GetNeutralProperty(id);
    return dynamic_cast<const CLitPropLocation*>(&value) ? LitIsSamePlace(object, value, known)
                                                         : value.IsEqual(known);
}

/// It is as it was when the view was shown.
bool IsAsIn(const CLitView& view, CLitKAssyGroup& object) {
    if (const CLitActor* const actor = object.AsActor()) {
        const std::int32_t mode = actor->GetVisibilityMode();
        for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
            if (view.GetActorState(state).m_objects.Contains(&object) != (state == mode))
                return false;
        if (!object.IsShown()) return true;
    }
    std::vector<CLitProperty*> atRest;
    if (object.GetNeutralSet()) object.GetNeutralSet()->GetProperties(atRest);
    return std::ranges::all_of(atRest, [&](const CLitProperty* rest) {
        const LitRef<CLitProperty> value = object.GetPropertyById(rest->GetNameID());
        return !value || !value->ShouldSave() || HasValue(view, object, *value);
    });
}

template <class Visit>
void VisitLook(const CLitView& view, const Visit& visit) {
    std::vector<CLitProperty*> values;
    if (const CLitPropertySet* const settings = view.GetSet(CLitView::LIT_VIEWPORT))
        settings->GetProperties(values);
    for (CLitProperty* const value : values)
        if (LitIsLook(*value)) visit(*value);
}

/// Compares what the user has changed in the shown view.
class Comparison {
public:
    explicit Comparison(const CLitView& shown) : m_shown(shown) {}

    bool AreDifferent(const CLitView& a, const CLitView& b) const {
        return ShowsMore(a, b) || ShowsMore(b, a) || SaysMore(a, b) || SaysMore(b, a) ||
               HasOtherLook(a, b);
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
            if (!std::ranges::all_of(values, [&](const CLitProperty* value) {
                    return HasValue(other, *group, *value);
                }))
                return true;
        }
        return false;
    }

    bool HasOtherLook(const CLitView& view, const CLitView& other) const {
        if (!m_shown.m_changedByUser.contains(m_shown.GetVornic()->GetCurrentViewport()))
            return false;
        const CLitPropertySet* const settings = other.GetSet(CLitView::LIT_VIEWPORT);
        bool differs = false;
        VisitLook(view, [&](const CLitProperty& value) {
            const CLitProperty* const present =
                settings ? settings->FindProperty(value.GetNameID()) : nullptr;
            differs |= present && !value.IsEqual(present);
        });
        return differs;
    }

    const CLitView& m_shown;
};

/// The view with the look of the other one, and with what that has of parts: the rest is as the
/// author has set it.
LitRef<CLitView> TakeParts(const CLitView& view, const CLitView& other) {
    const LitRef<CLitView> updated = LitClone(view);
    updated->SetName(view.GetName());
    updated->m_changedByUser.clear();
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
    if (const CLitPropertySet* const former = view.GetSet(CLitView::LIT_VIEWPORT)) {
        const auto settings = LitMake<CLitPropertySet>(*former);
        VisitLook(other,
                  [&](const CLitProperty& value) { settings->SetProperty(LitClone(value)); });
        updated->SetSet(CLitView::LIT_VIEWPORT, *settings);
    }
    LitKeepTakenAlong(view, *updated);
    return updated;
}

/// In animation mode the time may have moved since a view was shown.
CLitView* GetShownView(const CLitVornic& core) {
    return core.IsAnimationMode() && !core.IsViewInAnimation() ? nullptr : core.GetCurrentView();
}

} // namespace

bool LitIsLook(const CLitProperty& value) {
    const QString& name = value.GetName();
    return name.startsWith(u"Viewport.Bk") || name.startsWith(u"Viewport.Lights.") ||
           name.startsWith(u"Viewport.Render.") || name.startsWith(u"Viewport.MotionBlur") ||
           name.startsWith(u"Viewport.OnIdleDepthOfField");
}

void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object) {
    CLitView* const shown = GetShownView(core);
    const CLitCommandManager* const history = core.GetCommandManager();
    if (!shown || !history || core.IsChangingView()) return;
    auto& changed = shown->m_changedByUser;
    if (history->IsUndoing()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
        if (group && changed.contains(group) && IsAsIn(*shown, *group)) changed.erase(group);
    } else if ((LitIsEditing(core) || history->IsRedoing()) &&
               !platform::Unattended::isScriptAtWork()) {
        changed.insert(&object);
    }
}

bool LitIsInStartView(const CLitVornic& core) {
    return core.IsViewInAnimation() && core.GetCurrentView() && core.GetViewManager()->m_bStartView;
}

bool LitIsViewApart(const CLitVornic& core) {
    if (!core.IsAnimationMode()) return true;
    return GetShownView(core) && !LitIsInStartView(core) && !platform::Unattended::isScriptAtWork();
}

bool LitAnimatesPlace(const CLitVornic& core, CLitModifiable& object) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return core.IsAnimationMode() &&
           !(LitIsViewApart(core) && core.GetCurrentView()->IsRecording(object, s_nLocation));
}

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core) {
    CLitView* const shown = GetShownView(core);
    if (!shown || !core.GetCurrentViewport() || shown->m_changedByUser.empty()) return nullptr;
    // This one takes all edits at once.
    if (LitIsInStartView(core)) return nullptr;
    const CLitViewManager& views = *core.GetViewManager();
    const LitRef<CLitView> present = views.RecaptureView(*shown, *core.GetCurrentViewport());
    const Comparison changes(*shown);
    const bool isNews = present && changes.AreDifferent(*present, *shown) &&
                        !(views.m_leftOut && !changes.AreDifferent(*present, *views.m_leftOut));
    return isNews ? TakeParts(*shown, *present) : nullptr;
}
