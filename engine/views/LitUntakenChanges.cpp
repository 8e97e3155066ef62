#include "engine/views/LitUntakenChanges.h"

#include "engine/animation/LitKeyOwner.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"

#include <algorithm>
#include <set>

namespace {

/// In animation mode the time may have moved since a view was shown.
CLitView* GetShownView(const CLitVornic& core) {
    return core.IsAnimationMode() && !core.IsViewInAnimation() ? nullptr : core.GetCurrentView();
}

/// What the object is or says, not how it is shown. What all measure from, too.
bool IsOwn(const CLitModifiable& object, const CLitProperty& value) {
    if (object.IsViewport()) return value.GetName() == u"Quotation.Coordonnee.NetGUID";
    // A label's signs belong to its strings.
    static const std::set<std::int32_t> s_ids = [] {
        std::set<std::int32_t> ids;
        for (const QStringView name :
             {u"Text.LinkedParentLevel", u"Quotation.Sector", u"Actor.DisplayValue",
              u"Actor.PreSymbol", u"Actor.MiddleSymbol", u"Actor.PostSymbol"})
            ids.insert(CLitPropIDServer::Instance().GetID(name));
        return ids;
    }();
    if (CLitModifiable::IsMetaPropertyName(value.GetName())) return true;
    if (dynamic_cast<const CLitPropPath*>(&value)) return false;
    return dynamic_cast<const CLitPropString*>(&value) ||
           dynamic_cast<const CLitProp<CLitLink>*>(&value) || s_ids.contains(value.GetNameID());
}

bool SaysWhatIsSeen(const CLitView& view) {
    return view.m_applied.m_bObject && view.m_applied.m_bVisibility;
}

/// In a view that somebody has chosen, or in none.
LitKeeper FindKeeper(const CLitView* view, CLitModifiable& object, const CLitProperty* value) {
    using enum LitKeeper;
    if (value && IsOwn(object, *value)) return DOCUMENT;
    auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
    if (object.IsViewport() || (group && group->IsGround()))
        return view && view->HasSet(CLitView::LIT_VIEWPORT) ? UPDATED_VIEW : ANIMATION;
    // What can't be animated is the same everywhere, but for what a view shows.
    const LitKeeper other = value && !value->IsAnimatable() ? DOCUMENT : ANIMATION;
    if (!view) return other;
    const CLitView::Applied& applied = view->m_applied;
    if (!value)
        return SaysWhatIsSeen(*view) && (!applied.m_bSelection || view->IsReferenced(&object))
                   ? UPDATED_VIEW
                   : other;
    if (dynamic_cast<const CLitIKeyOwner*>(&object))
        return applied.m_bDigger ? UPDATED_VIEW : other;
    const std::int32_t id = value->GetNameID();
    if ((group ? group->IsCameraActor() || !group->GetAssyRoot()
               : !dynamic_cast<const CLitTexture*>(&object)) ||
        !view->IsRecording(object, id))
        return other;
    if (group && group->IsSpecialActor()) return SaysWhatIsSeen(*view) ? VIEW : other;
    return value->IsAnimatable() || CLitView::GetPropertyGroup(id) ? UPDATED_VIEW : other;
}

/// By the user. Pages may have changed others meanwhile, and say themselves what is kept.
bool IsChanged(const CLitView& view, CLitKAssyGroup& object) {
    return view.m_changedByUser.contains(&object) && (object.IsGround() || object.GetAssyRoot());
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

/// What the lens has locked with the tool that it has now.
QString GetLocked(const CLitView& view, CLitInspector& lens) {
    auto* const tools = dynamic_cast<CLitILensRenderers*>(&lens);
    for (const CLitView::Part part : CLitView::LENS_PARTS)
        if (const CLitPropertySet* const set = view.GetSet(part);
            set && tools && tools->GetLensRenderer(part) == lens.GetTool())
            if (const auto* const locked = set->Find<CLitPropString>(u"Panel2d.Digger.ListActor"))
                return locked->GetValue();
    return {};
}

/// A lens that nobody has locked is there for a look alone.
bool HasOtherLock(const CLitView& shown, const CLitView& a, const CLitView& b) {
    CLitInspector* const lens = shown.GetVornic()->GetCurrentViewport()->GetInspector();
    return lens && shown.m_changedByUser.contains(lens->GetTool()) &&
           GetLocked(a, *lens) != GetLocked(b, *lens);
}

/// Compares what the user has changed in the shown view, and only an update of that view keeps.
class Comparison {
public:
    Comparison(const CLitView& shown, bool countsVisibleParts)
        : m_shown(shown), m_bCountsVisibleParts(countsVisibleParts) {}

    bool AreDifferent(const CLitView& a, const CLitView& b) const {
        return ShowsMore(a, b) || ShowsMore(b, a) || SaysMore(a, b) || SaysMore(b, a) ||
               HasOtherLook(a, b) || HasOtherLock(m_shown, a, b);
    }

private:
    bool IsUntaken(CLitModifiable& object, const CLitProperty* value) const {
        return FindKeeper(&m_shown, object, value) == LitKeeper::UPDATED_VIEW;
    }

    /// The first one shows something that the second one doesn't show so.
    bool ShowsMore(const CLitView& view, const CLitView& other) const {
        for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
            for (const auto& object : view.GetActorState(state).m_objects.GetAll())
                if (IsChanged(m_shown, *object) && IsUntaken(*object, nullptr) &&
                    (m_bCountsVisibleParts || object->IsSpecialActor()) &&
                    !other.GetActorState(state).m_objects.Contains(object.get()))
                    return true;
        return false;
    }

    /// The first one has a value that the second one hasn't, of the ground or of a part that can be
    /// seen.
    bool SaysMore(const CLitView& view, const CLitView& other) const {
        std::vector<CLitProperty*> values;
        for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
            if (!set || !group || !IsChanged(m_shown, *group) ||
                (group->AsActor() && !group->IsShown() && !group->IsGround()))
                continue;
            values.clear();
            set->GetProperties(values);
            if (!std::ranges::all_of(values, [&](const CLitProperty* value) {
                    return !IsUntaken(*group, value) || HasValue(other, *group, *value);
                }))
                return true;
        }
        return false;
    }

    bool HasOtherLook(const CLitView& view, const CLitView& other) const {
        CLitViewport& viewport = *m_shown.GetVornic()->GetCurrentViewport();
        const CLitPropertySet* const settings = view.GetSet(CLitView::LIT_VIEWPORT);
        const CLitPropertySet* const others = other.GetSet(CLitView::LIT_VIEWPORT);
        if (!settings || !others || !m_shown.m_changedByUser.contains(&viewport)) return false;
        std::vector<CLitProperty*> values;
        settings->GetProperties(values);
        return std::ranges::any_of(values, [&](const CLitProperty* value) {
            const CLitProperty* const present = others->FindProperty(value->GetNameID());
            return present && IsUntaken(viewport, value) && !value->IsEqual(present);
        });
    }

    const CLitView& m_shown;
    const bool m_bCountsVisibleParts;
};

/// The view with what the other one has of all that the user has changed: the rest is as the author
/// has set it.
LitRef<CLitView> TakeChanges(const CLitView& view, const CLitView& other) {
    const LitRef<CLitView> updated = LitClone(view);
    updated->SetName(view.GetName());
    updated->m_changedByUser.clear();
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        CLitView::State taken;
        taken.m_handles = other.GetActorState(state).m_handles;
        for (const auto& object : view.GetActorState(state).m_objects.GetAll())
            if (!IsChanged(view, *object)) taken.m_objects.Insert(object.get());
        for (const auto& object : other.GetActorState(state).m_objects.GetAll())
            if (IsChanged(view, *object)) taken.m_objects.Insert(object.get());
        updated->GetActorState(state) = taken;
    }
    // The view has those of annotations already.
    const auto takesValues = [&view](CLitKAssyGroup* group) {
        return group && IsChanged(view, *group) && (group->IsGround() || !group->IsSpecialActor());
    };
    CLitPropertyMap& values = updated->GetPropertyMap();
    for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        // The other one may lack what is hidden.
        if (takesValues(group) && (!group->AsActor() || group->IsShown()))
            values.RebindByName(group);
    }
    for (const auto& [object, set] : other.GetPropertyMap().GetObjectSets()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (takesValues(group)) values.SetObjectSet(group, set);
    }
    if (view.HasSet(CLitView::LIT_VIEWPORT) &&
        view.m_changedByUser.contains(view.GetVornic()->GetCurrentViewport()))
        updated->SetSet(CLitView::LIT_VIEWPORT, *other.GetSet(CLitView::LIT_VIEWPORT));
    if (HasOtherLock(view, view, other))
        for (std::int32_t part = CLitView::LIT_DIGGER; part < CLitView::LIT_PART_COUNT; ++part)
            if (const CLitPropertySet* const set = other.GetSet(CLitView::Part(part)))
                updated->SetSet(CLitView::Part(part), *set);
    LitKeepTakenAlong(view, *updated);
    return updated;
}

} // namespace

void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object) {
    CLitView* const shown = GetShownView(core);
    const CLitCommandManager* const history = core.GetCommandManager();
    if (!shown || !history || core.IsChangingView()) return;
    // Whoever turns the view or looks through the lens changes nothing of it.
    if (dynamic_cast<const CLitIKeyOwner*>(&object)) return;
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

LitKeeper LitFindKeeper(const CLitVornic& core, CLitModifiable& object, const CLitProperty* value) {
    const CLitView* const view = GetShownView(core);
    const LitKeeper keeper = FindKeeper(view, object, value);
    if (keeper == LitKeeper::DOCUMENT || !view) return keeper;
    if (keeper == LitKeeper::ANIMATION)
        // Views also have values of some things that they aren't about, such as hot spots.
        return value && view->GetRecord(object, value->GetNameID()) ? LitKeeper::ANIMATION_AND_VIEW
                                                                    : keeper;
    if (LitIsViewApart(core)) return keeper;
    return LitIsInStartView(core) || keeper == LitKeeper::VIEW ? LitKeeper::ANIMATION_AND_VIEW
                                                               : LitKeeper::ANIMATION;
}

LitKeeper LitFindKeeperOfNew(const CLitVornic& core) {
    const CLitView* const view = GetShownView(core);
    if (!view || !SaysWhatIsSeen(*view)) return LitKeeper::ANIMATION;
    return LitIsViewApart(core) ? LitKeeper::VIEW : LitKeeper::ANIMATION_AND_VIEW;
}

bool LitAnimatesPlace(const CLitVornic& core, CLitModifiable& object) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    if (!core.IsAnimationMode()) return false;
    const LitRef<CLitProperty> place = object.GetPropertyById(s_nLocation);
    const LitKeeper keeper =
        place ? LitFindKeeper(core, object, place.get()) : LitKeeper::ANIMATION;
    return keeper != LitKeeper::VIEW && keeper != LitKeeper::UPDATED_VIEW;
}

/// The shown view as it is now; null when nothing would be lost.
static LitRef<CLitView> FindChanged(const CLitVornic& core, bool countsVisibleParts) {
    CLitView* const shown = GetShownView(core);
    // That of the start takes all edits at once.
    if (!shown || !core.GetCurrentViewport() || shown->m_changedByUser.empty() ||
        LitIsInStartView(core))
        return nullptr;
    const CLitViewManager& views = *core.GetViewManager();
    const LitRef<CLitView> present = views.RecaptureView(*shown, *core.GetCurrentViewport());
    const Comparison changes(*shown, countsVisibleParts);
    const bool isNews = present && changes.AreDifferent(*present, *shown) &&
                        !(views.m_leftOut && !changes.AreDifferent(*present, *views.m_leftOut));
    return isNews ? present : nullptr;
}

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core) {
    const LitRef<CLitView> present = FindChanged(core, true);
    return present ? TakeChanges(*core.GetCurrentView(), *present) : nullptr;
}

bool LitHasUntakenWork(const CLitVornic& core) { return FindChanged(core, false) != nullptr; }
