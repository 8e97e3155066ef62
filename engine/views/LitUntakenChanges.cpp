#include "engine/views/LitUntakenChanges.h"

#include "engine/animation/LitKeyOwner.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitLostNodes.h"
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

/// Each view has its own settings of how everything is shown.
bool IsSetting(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group ? group->IsGround() : object.IsViewport();
}

/// In a view that somebody has chosen, or in none.
LitKeeper FindKeeper(const CLitView* view, CLitModifiable& object, const CLitProperty* value) {
    using enum LitKeeper;
    if (value && IsOwn(object, *value)) return DOCUMENT;
    if (IsSetting(object))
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
    auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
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
    return view.m_changedByUser.contains(&object) && !object.IsCompass() &&
           !HasLeftTheDocument(object);
}

bool HasValue(const CLitView& view, CLitKAssyGroup& object, const CLitProperty& value) {
    const std::int32_t id = value.GetNameID();
    const LitRef<CLitProperty> record = view.GetRecord(object, id);
    return LitIsSameValue(object, value, record ? record.get() : object.GetNeutralProperty(id));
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
    enum Extent : std::uint8_t {
        VALUES,
        /// And what can be seen, but for what the switches for annotations have hidden.
        VISIBILITY,
        ALL
    };
    Comparison(const CLitView& shown, Extent extent)
        : m_shown(shown), m_views(*shown.GetVornic()->GetViewManager()), m_nExtent(extent) {
        if (extent == VISIBILITY)
            for (const auto& actor : shown.GetVornic()->m_toggledActors)
                m_switched.insert(actor.get());
    }

    bool AreDifferent(const CLitView& a, const CLitView& b) const {
        return (m_nExtent != VALUES && (ShowsMore(a, b) || ShowsMore(b, a))) || SaysMore(a, b) ||
               SaysMore(b, a) || HasOtherLook(a, b) || HasOtherLock(m_shown, a, b);
    }

    /// Different from the shown view, and not what the user has left out before.
    bool IsNews(const CLitView& present) const {
        return AreDifferent(present, m_shown) &&
               !(m_views.m_leftOut && !AreDifferent(present, *m_views.m_leftOut));
    }

    /// The shown view with what the other one has of all this: the rest is as the author has set
    /// it.
    LitRef<CLitView> TakeFrom(const CLitView& other) const;

private:
    bool TakesVisibility(CLitKAssyGroup& object) const {
        return IsChanged(m_shown, object) && !m_switched.contains(&object) &&
               FindKeeper(&m_shown, object, nullptr) == LitKeeper::UPDATED_VIEW;
    }

    bool TakesValue(CLitModifiable& object, const CLitProperty& value) const {
        return FindKeeper(&m_shown, object, &value) == LitKeeper::UPDATED_VIEW &&
               m_views.m_setters.Find(object, value.GetNameID()) != LitSetter::PAGE;
    }

    /// The first one shows something that the second one doesn't show so.
    bool ShowsMore(const CLitView& view, const CLitView& other) const {
        for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
            for (const auto& object : view.GetActorState(state).m_objects.GetAll())
                if (TakesVisibility(*object) &&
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
                    return !TakesValue(*group, *value) || HasValue(other, *group, *value);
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
            return present && TakesValue(viewport, *value) &&
                   !LitIsSameValue(viewport, *value, present);
        });
    }

    /// The former values with those of the present ones that the view takes.
    LitRef<CLitPropertySet> TakeValues(CLitModifiable& object, const CLitPropertySet* former,
                                       const CLitPropertySet* present) const {
        const auto taken = LitMake<CLitPropertySet>();
        for (const CLitPropertySet* const set : {former, present}) {
            std::vector<CLitProperty*> values;
            if (set) set->GetProperties(values);
            for (const CLitProperty* const value : values)
                if (TakesValue(object, *value) == (set == present))
                    taken->SetProperty(LitClone(*value));
        }
        return taken;
    }

    const CLitView& m_shown;
    const CLitViewManager& m_views;
    const Extent m_nExtent;
    std::unordered_set<const CLitKAssyGroup*> m_switched;
};

LitRef<CLitView> Comparison::TakeFrom(const CLitView& other) const {
    const LitRef<CLitView> updated = LitClone(m_shown);
    updated->SetName(m_shown.GetName());
    updated->m_changedByUser.clear();
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        CLitView::State taken;
        taken.m_handles = other.GetActorState(state).m_handles;
        for (const auto& object : m_shown.GetActorState(state).m_objects.GetAll())
            if (!TakesVisibility(*object)) taken.m_objects.Insert(object.get());
        for (const auto& object : other.GetActorState(state).m_objects.GetAll())
            if (TakesVisibility(*object)) taken.m_objects.Insert(object.get());
        updated->GetActorState(state) = taken;
    }
    std::set<LitRef<CLitModifiable>> objects;
    for (const CLitView* const view : {&m_shown, &other})
        view->GetPropertyMap().CollectObjects(objects);
    for (const LitRef<CLitModifiable>& object : objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        // The view has those of annotations already.
        if (!group || !IsChanged(m_shown, *group) ||
            (group->IsSpecialActor() && !group->IsGround()))
            continue;
        const CLitPropertySet* const present = other.GetPropertyMap().FindObjectSet(group);
        // The other one may lack what is hidden.
        if (!present && group->AsActor() && !group->IsShown()) continue;
        const LitRef<CLitPropertySet> taken =
            TakeValues(*group, m_shown.GetPropertyMap().FindObjectSet(group), present);
        if (taken->GetCount() > 0)
            updated->GetPropertyMap().SetObjectSet(group, taken);
        else
            updated->GetPropertyMap().RebindByName(group);
    }
    CLitViewport& viewport = *m_shown.GetVornic()->GetCurrentViewport();
    if (m_shown.HasSet(CLitView::LIT_VIEWPORT) && m_shown.m_changedByUser.contains(&viewport))
        updated->SetSet(CLitView::LIT_VIEWPORT,
                        *TakeValues(viewport, m_shown.GetSet(CLitView::LIT_VIEWPORT),
                                    other.GetSet(CLitView::LIT_VIEWPORT)));
    if (HasOtherLock(m_shown, m_shown, other))
        for (std::int32_t part = CLitView::LIT_DIGGER; part < CLitView::LIT_PART_COUNT; ++part)
            if (const CLitPropertySet* const set = other.GetSet(CLitView::Part(part)))
                updated->SetSet(CLitView::Part(part), *set);
    LitKeepTakenAlong(m_shown, *updated);
    return updated;
}

/// The shown view as it is now; null when all that the user has changed is kept.
LitRef<CLitView> Recapture(const CLitVornic& core) {
    CLitView* const shown = GetShownView(core);
    // That of the start takes all edits at once.
    if (!shown || !core.GetCurrentViewport() || shown->m_changedByUser.empty() ||
        LitIsInStartView(core))
        return nullptr;
    return core.GetViewManager()->RecaptureView(*shown, *core.GetCurrentViewport());
}

} // namespace

void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object,
                       const CLitPropertySet* values) {
    CLitView* const shown = GetShownView(core);
    const CLitCommandManager* const history = core.GetCommandManager();
    if (!shown || !history || core.IsChangingView()) return;
    // Whoever turns the view or looks through the lens changes nothing of it.
    if (dynamic_cast<const CLitIKeyOwner*>(&object)) return;
    auto& changed = shown->m_changedByUser;
    LitValueSetters& setters = core.GetViewManager()->m_setters;
    const bool isByPage = platform::Unattended::isScriptAtWork();
    std::vector<CLitProperty*> list;
    if (values) values->GetProperties(list);
    if (history->IsUndoing() || history->IsRedoing()) {
        // Steps of others may be undone on the way, and done again.
        auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
        const auto isOfUser = [&](const CLitProperty* value) {
            return setters.Find(object, value->GetNameID()) == LitSetter::USER &&
                   !HasValue(*shown, *group, *value);
        };
        if ((history->IsRedoing() && !isByPage) || (group && std::ranges::any_of(list, isOfUser)))
            changed.insert(&object);
        else if (group && changed.contains(group) && IsAsIn(*shown, *group))
            changed.erase(group);
    } else if (LitIsEditing(core)) {
        if (!isByPage) changed.insert(&object);
        for (const CLitProperty* const value : list)
            setters.Note(object, value->GetNameID(), isByPage);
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

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core) {
    const LitRef<CLitView> present = Recapture(core);
    if (!present) return nullptr;
    // All annotations are mostly hidden for a look at the parts. The view takes that only if it is
    // all that has changed.
    const CLitView& shown = *core.GetCurrentView();
    const Comparison others(shown, Comparison::VISIBILITY), all(shown, Comparison::ALL);
    const Comparison& changes = others.AreDifferent(*present, shown) ? others : all;
    return changes.IsNews(*present) ? changes.TakeFrom(*present) : nullptr;
}

bool LitHasUntakenWork(const CLitVornic& core) {
    const LitRef<CLitView> present = Recapture(core);
    return present && Comparison(*core.GetCurrentView(), Comparison::VALUES).IsNews(*present);
}
