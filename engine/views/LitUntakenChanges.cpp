/*
 * Decides who keeps a change made while a view is shown, and builds the view as it would be with
 * the changes that only an update keeps. Steps are noted first, in the record of changes that the
 * shown view carries; an undone step is taken out again. Later the view is captured afresh, and
 * UserChanges joins the shown view, that capture and the record into a clone. FindKeeper supplies
 * the rule for both the answers given during an edit and the clone made afterwards. Putting the
 * clone in place of the shown view is left to the caller.
 */
#include "engine/views/LitUntakenChanges.h"

#include "engine/animation/LitKeyOwner.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLeftChanges.h"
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
    // The current view can be missing as well, so callers have to check for null in either mode.
    return core.IsAnimationMode() && !core.IsViewInAnimation() ? nullptr : core.GetCurrentView();
}

/// What the object is or says, not how it is shown. What all measure from, too.
bool IsOwn(const CLitModifiable& object, const CLitProperty& value) {
    // A viewport is settled here: this one value is its own, and none of the rules below apply to
    // it.
    if (object.IsViewport()) return value.GetName() == u"Quotation.Coordonnee.NetGUID";
    // Of an edge that was measured. Other objects have keys of these names.
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    // The names alone don't decide: on a group that isn't a measurement, a length or radius goes
    // on to the rules below.
    if (group && group->IsMeasurement() &&
        (value.GetName() == u"Length" || value.GetName() == u"Actor.Radius"))
        return true;
    // A label's signs belong to its strings.
    static const std::set<std::int32_t> s_ids = [] {
        // Filled at the first call and kept, so that later calls compare ids instead of looking up
        // names.
        std::set<std::int32_t> ids;
        for (const QStringView name :
             {u"Text.LinkedParentLevel", u"Quotation.Sector", u"Actor.DisplayValue",
              u"Actor.PreSymbol", u"Actor.MiddleSymbol", u"Actor.PostSymbol"})
            ids.insert(CLitPropIDServer::Instance().GetID(name));
        return ids;
    }();
    if (CLitModifiable::IsMetaPropertyName(value.GetName())) return true;
    // This has to come before the test for strings: a path says which file is used, and must not
    // pass for a text of the object even if its class is a kind of string.
    if (dynamic_cast<const CLitPropPath*>(&value)) return false;
    return dynamic_cast<const CLitPropString*>(&value) ||
           dynamic_cast<const CLitProp<CLitLink>*>(&value) || s_ids.contains(value.GetNameID());
}

// Both flags are needed, as what a view says of visibility counts only if it applies to objects.
bool SaysWhatIsSeen(const CLitView& view) {
    return view.m_applied.m_bObject && view.m_applied.m_bVisibility;
}

/// In a view that somebody has chosen, or in none.
LitKeeper FindKeeper(const CLitView* view, CLitModifiable& object, const CLitProperty* value) {
    using enum LitKeeper;
    // The order of the tests matters. What is the object's own goes to the document whether or not
    // a view is shown, so this comes before anything asks for the view.
    if (value && IsOwn(object, *value)) return DOCUMENT;
    // Settings are decided as a whole, for a value as well as for being shown or hidden. A view
    // without viewport values of its own leaves them to the animation.
    if (LitIsSetting(object))
        return view && view->HasSet(CLitView::LIT_VIEWPORT) ? UPDATED_VIEW : ANIMATION;
    // What can't be animated is the same everywhere, but for what a view shows.
    const LitKeeper other = value && !value->IsAnimatable() ? DOCUMENT : ANIMATION;
    if (!view) return other;
    const CLitView::Applied& applied = view->m_applied;
    // Without a value, the question is who keeps that the object was shown or hidden. A view of
    // selected objects answers for those that it references, one of all objects for each of them.
    if (!value)
        return SaysWhatIsSeen(*view) && (!applied.m_bSelection || view->IsReferenced(&object))
                   ? UPDATED_VIEW
                   : other;
    if (dynamic_cast<const CLitIKeyOwner*>(&object))
        return applied.m_bDigger ? UPDATED_VIEW : other;
    // Groups and textures go on from here. A group that is a camera or has no assembly root, and
    // an object of another kind, are left to the others, as is a value that the view doesn't
    // record.
    auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
    const std::int32_t id = value->GetNameID();
    if ((group ? group->IsCameraActor() || !group->GetAssyRoot()
               : !dynamic_cast<const CLitTexture*>(&object)) ||
        !view->IsRecording(object, id))
        return other;
    // Special actors are kept by the view at once, without an update, hence VIEW and not
    // UPDATED_VIEW.
    if (group && group->IsSpecialActor()) return SaysWhatIsSeen(*view) ? VIEW : other;
    // A value that can't be animated is still taken if it belongs to a property group. The path of
    // a texture map is in the material group, so it goes to the view even where `other` would be
    // DOCUMENT.
    return value->IsAnimatable() || CLitView::GetPropertyGroup(id) ? UPDATED_VIEW : other;
}

bool HasValue(const CLitView& view, CLitKAssyGroup& object, const CLitProperty& value) {
    const std::int32_t id = value.GetNameID();
    // Where the view has no record of the value, it shows the object's neutral one, so that is
    // what to compare with. A missing record alone doesn't make a difference.
    const LitRef<CLitProperty> record = view.GetRecord(object, id);
    return LitIsSameValue(object, value, record ? record.get() : object.GetNeutralProperty(id));
}

/// What the lens has locked with the tool that it has now.
QString GetLocked(const CLitView& view, CLitInspector& lens) {
    // A lens that offers no such tools yields an empty string for every view, and TakeLock then
    // finds nothing changed.
    auto* const tools = dynamic_cast<CLitILensRenderers*>(&lens);
    for (const CLitView::Part part : CLitView::LENS_PARTS)
        if (const CLitPropertySet* const set = view.GetSet(part);
            set && tools && tools->GetLensRenderer(part) == lens.GetTool())
            if (const auto* const locked = set->Find<CLitPropString>(u"Panel2d.Digger.ListActor"))
                return locked->GetValue();
    return {};
}

std::vector<CLitProperty*> ListValues(const CLitPropertySet* set) {
    // A null set gives an empty list, which spares callers the check. The pointers keep nothing
    // alive: the set has to outlive the list.
    std::vector<CLitProperty*> values;
    if (set) set->GetProperties(values);
    return values;
}

/// What the user has changed in the shown view, and only an update of that view keeps.
class UserChanges {
public:
    /// What was shown or hidden
    enum Looks : std::uint8_t { NO_LOOKS, NEW_LOOKS, ALL_LOOKS };
    /// `present` is that view as it would be captured now. `onlyNews` passes over values that the
    /// user has left out before.
    UserChanges(const CLitView& shown, const CLitView& present, Looks looks, bool onlyNews)
        : m_shown(shown), m_present(present), m_nLooks(looks), m_bOnlyNews(onlyNews) {}

    /// The shown view with them: the rest is as the author has set it. Null when there are none.
    LitRef<CLitView> Take() const {
        // A copied view gets a new id for its name, and CLitView::Assign doesn't bring the former
        // one. The name is set again because the clone is to take the place of the shown view.
        const LitRef<CLitView> updated = LitClone(m_shown);
        updated->SetName(m_shown.GetName());
        // What isn't taken comes again with the next thing of its kind.
        updated->m_changes = m_shown.m_changes;
        // This marks the clone's record, not that of the shown view, which still counts these
        // changes as new if the clone is dropped.
        updated->m_changes.LeaveOut(LitFindShownOtherwise(m_shown, m_present));
        // Each call also writes its share into the clone, so all four have to run. Joined with ||,
        // the first difference found would keep the later shares out.
        bool isOther = TakeVisibility(*updated);
        isOther |= TakeValues(*updated);
        isOther |= TakeLook(*updated);
        isOther |= TakeLock(*updated);
        if (!isOther) return nullptr;
        LitKeepTakenAlong(m_shown, *updated);
        return updated;
    }

private:
    /// Pages may have changed others meanwhile, and say themselves what is kept.
    bool Has(const CLitModifiable* object) const {
        return m_shown.m_changes.IsChanged(object, m_bOnlyNews);
    }
    // `onlyNews` is passed in because visibility is filtered by the kind of looks wanted, and
    // values by the setting of the whole search.
    bool HasInTree(CLitKAssyGroup& object, bool onlyNews) const {
        return m_shown.m_changes.IsChanged(&object, onlyNews) && !object.IsCompass() &&
               !HasLeftTheDocument(object);
    }
    // Asks FindKeeper and not LitFindKeeper: the answer for an update mustn't depend on whether a
    // script is at work just now.
    bool IsTaken(CLitModifiable& object, const CLitProperty* value) const {
        return FindKeeper(&m_shown, object, value) == LitKeeper::UPDATED_VIEW;
    }

    // Each puts its share into the view, and returns whether that is another one than before.

    bool IsVisibilityTaken(CLitKAssyGroup& object) const {
        // The ground is shown by a setting.
        const bool isSetting = object.IsGround();
        // The ground is taken even with NO_LOOKS and follows `m_bOnlyNews`. For other objects
        // NEW_LOOKS passes over what was left out before, while ALL_LOOKS brings it back.
        return (isSetting || m_nLooks != NO_LOOKS) &&
               HasInTree(object, isSetting ? m_bOnlyNews : m_nLooks == NEW_LOOKS) &&
               IsTaken(object, nullptr);
    }

    bool TakeVisibility(CLitView& updated) const {
        // Finds what is in the first list and not in the second, less what the user hasn't changed
        // or the view doesn't keep. Such objects stay in their former state.
        const auto findMore = [this](const LitViewObjects& objects, const LitViewObjects& others) {
            LitViewObjects more;
            for (const auto& object : objects.GetAll())
                if (!others.Contains(object.get()) && IsVisibilityTaken(*object))
                    more.Insert(object.get());
            return more;
        };
        bool isOther = false;
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
            const LitViewObjects& former = m_shown.GetActorState(state).m_objects;
            const LitViewObjects& present = m_present.GetActorState(state).m_objects;
            // An object that went from shown to ghosted is gone from the one state and comes to
            // the other. One that was hidden is gone from shown, which is enough to count as a
            // difference even though the hidden state isn't counted below.
            const LitViewObjects gone = findMore(former, present), come = findMore(present, former);
            CLitView::State& taken = updated.GetActorState(state);
            // Handles stand for objects that may not be loaded, so they can't be asked who changed
            // them. They are taken over as a whole.
            if (m_nLooks != NO_LOOKS) taken.m_handles = m_present.GetActorState(state).m_handles;
            taken.m_objects.Remove(gone);
            taken.m_objects.Insert(come);
            // Not every view lists what is hidden.
            isOther |= state != LIT_MODE_HIDDEN && !(gone.IsEmpty() && come.IsEmpty());
        }
        return isOther;
    }

    /// The former values with those of the present ones that the view takes.
    LitRef<CLitPropertySet> Join(CLitModifiable& object, const CLitPropertySet* former,
                                 const CLitPropertySet* present) const {
        // Of the former set this keeps what the view doesn't take, of the present one what it
        // does. A former value that the view takes but that is missing from the present set drops
        // out, and the object is back at its neutral one.
        const auto joined = LitMake<CLitPropertySet>();
        for (const CLitPropertySet* const set : {former, present})
            for (const CLitProperty* const value : ListValues(set))
                if (IsTaken(object, value) == (set == present))
                    joined->SetProperty(LitClone(*value));
        // Now the exceptions. With 5 in the view, the user setting 6 and a page then 7, the
        // present set brings 7 and this puts 6 in its place. Had the page alone set 7, the former
        // 5 would return.
        for (const auto& [id, ofUser] : m_shown.m_changes.FindOthers(object, m_bOnlyNews)) {
            const CLitProperty* const value = ofUser   ? ofUser.get()
                                              : former ? former->FindProperty(id)
                                                       : nullptr;
            if (ofUser && !IsTaken(object, value)) continue;
            // Removed even when there is nothing to put instead: if the view had no value here, it
            // mustn't get that of a page.
            joined->RemoveProperty(id);
            if (value) joined->SetProperty(LitClone(*value));
        }
        return joined;
    }

    bool TakeValues(CLitView& updated) const {
        std::vector<CLitModifiable*> objects;
        m_shown.GetVornic()->GetSceneManager()->CollectObjectList(objects);
        // The ground isn't in the tree.
        m_present.GetPropertyMap().CollectObjects(objects);
        bool isOther = false;
        for (CLitModifiable* const object : objects) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
            // The view has those of annotations already.
            if (!group || !HasInTree(*group, m_bOnlyNews) ||
                (group->IsSpecialActor() && !group->IsGround()))
                continue;
            const CLitPropertySet* const former = m_shown.GetPropertyMap().FindObjectSet(group);
            const CLitPropertySet* const present = m_present.GetPropertyMap().FindObjectSet(group);
            // Groups that aren't actors count as seen; of actors, those that are shown, and the
            // ground.
            const bool isSeen = !group->AsActor() || group->IsShown() || group->IsGround();
            // The present view may lack what is hidden.
            if (!present && !isSeen) continue;
            const LitRef<CLitPropertySet> joined = Join(*group, former, present);
            // An object left without values gets no empty set; its entry is unbound instead.
            if (joined->GetCount() > 0)
                updated.GetPropertyMap().SetObjectSet(group, joined);
            else
                updated.GetPropertyMap().RebindByName(group);
            // Compares by what the views would show, so it needs the joined set to be in `updated`
            // already. A null set has nothing to differ and passes.
            const auto areIn = [group](const CLitView& view, const CLitPropertySet* set) {
                return std::ranges::all_of(ListValues(set), [&](const CLitProperty* value) {
                    return HasValue(view, *group, *value);
                });
            };
            // Both directions are needed. If the former set had colour and opacity and the joined
            // one has just the same colour, the first test finds no difference; the second
            // compares the former opacity with the neutral one. Values of hidden actors are taken,
            // too, but give no reason for an update.
            isOther |= isSeen && !(areIn(m_shown, joined.get()) && areIn(updated, former));
        }
        return isOther;
    }

    bool TakeLook(CLitView& updated) const {
        // There is a viewport whenever this runs, as Recapture gives no present view without one.
        CLitViewport& viewport = *m_shown.GetVornic()->GetCurrentViewport();
        const CLitPropertySet* const former = m_shown.GetSet(CLitView::LIT_VIEWPORT);
        const CLitPropertySet* const present = m_present.GetSet(CLitView::LIT_VIEWPORT);
        if (!former || !present || !Has(&viewport)) return false;
        const LitRef<CLitPropertySet> joined = Join(viewport, former, present);
        updated.SetSet(CLitView::LIT_VIEWPORT, *joined);
        // Goes by the values that the view had before. One that is new in the joined set is kept
        // but doesn't count as a difference.
        const auto isOther = [&](const CLitProperty* value) {
            const CLitProperty* const own = joined->FindProperty(value->GetNameID());
            return own && !LitIsSameValue(viewport, *value, own);
        };
        // The camera is taken along with a changed vertical axis alone. Otherwise the view keeps
        // its own, however the user has turned it meanwhile.
        const CLitProperty* const axis = former->FindPropertyByName(u"Navigator.Camera.Vertical");
        if (axis && isOther(axis)) TakeCamera(updated);
        return std::ranges::any_of(ListValues(former), isOther);
    }

    /// It has turned with the vertical axis.
    void TakeCamera(CLitView& updated) const {
        if (const CLitPropertySet* const navigator = m_present.GetSet(CLitView::LIT_NAVIGATOR))
            updated.SetSet(CLitView::LIT_NAVIGATOR, *navigator);
        updated.SetCameraMap(m_present.GetCameraMap());
    }

    /// A lens that nobody has locked is there for a look alone.
    bool TakeLock(CLitView& updated) const {
        CLitInspector* const lens = m_shown.GetVornic()->GetCurrentViewport()->GetInspector();
        if (!lens || !Has(lens->GetTool()) ||
            GetLocked(m_shown, *lens) == GetLocked(m_present, *lens))
            return false;
        // From the first of these parts to the last, not just the one with the lock. A part that
        // the present view has no set for stays as it was in the clone.
        for (std::int32_t part = CLitView::LIT_DIGGER; part < CLitView::LIT_PART_COUNT; ++part)
            if (const CLitPropertySet* const set = m_present.GetSet(CLitView::Part(part)))
                updated.SetSet(CLitView::Part(part), *set);
        return true;
    }

    // Both views are held by reference and have to outlive this object; what Take returns doesn't
    // depend on them being held here.
    const CLitView& m_shown;
    const CLitView& m_present;
    const Looks m_nLooks;
    const bool m_bOnlyNews;
};

/// The shown view as it is now; null when all that the user has changed is kept.
LitRef<CLitView> Recapture(const CLitVornic& core) {
    // If the result isn't null, the shown view was the current one. Callers rely on this when they
    // use GetCurrentView without a check.
    CLitView* const shown = GetShownView(core);
    // Pages may save while objects are already as the next view has them.
    if (!shown || core.IsChangingView() || !core.GetCurrentViewport()) return nullptr;
    // That of the start takes all edits at once.
    if (shown->m_changes.IsEmpty() || LitIsInStartView(core)) return nullptr;
    return core.GetViewManager()->RecaptureView(*shown, *core.GetCurrentViewport());
}

} // namespace

void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object,
                       const CLitPropertySet* values) {
    CLitView* const shown = GetShownView(core);
    const CLitCommandManager* const history = core.GetCommandManager();
    const CLitCommand* const step = history ? history->GetRunning() : nullptr;
    // What changes outside a running step can't be undone by step either, so it isn't noted. Nor
    // is what a change of views sets.
    if (!shown || !step || core.IsChangingView()) return;
    // Whoever turns the view or looks through the lens changes nothing of it.
    if (dynamic_cast<const CLitIKeyOwner*>(&object)) return;
    // Undoing is asked first, so that the values it brings back aren't noted as new ones. A step
    // that is neither undone, redone nor part of an edit leaves the record alone.
    if (history->IsUndoing())
        shown->m_changes.Forget(object, *step);
    else if (history->IsRedoing() || LitIsEditing(core))
        shown->m_changes.Note(object, *step, values);
}

bool LitIsSetting(const CLitModifiable& object) {
    // A group is judged by being the ground, and isn't asked whether it is a viewport.
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group ? group->IsGround() : object.IsViewport();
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
    // What the document keeps is the same in every view, and without a view there is nothing left
    // to refine.
    if (keeper == LitKeeper::DOCUMENT || !view) return keeper;
    if (keeper == LitKeeper::ANIMATION)
        // Views also have values of some things that they aren't about, such as hot spots.
        return value && view->GetRecord(object, value->GetNameID()) ? LitKeeper::ANIMATION_AND_VIEW
                                                                    : keeper;
    if (LitIsViewApart(core)) return keeper;
    // In the start view, things that it had otherwise than the animation stay with it. They are
    // found by object and id, with 0 for being shown or hidden.
    if (LitIsInStartView(core)) {
        const auto& own = core.GetViewManager()->m_ownOfStartView;
        const auto found = own.find({&object, value ? value->GetNameID() : 0});
        return found != own.end() && found->second->GetTarget() ? LitKeeper::VIEW
                                                                : LitKeeper::ANIMATION_AND_VIEW;
    }
    // Here a script is at work in animation mode. What the view would keep at once goes to both,
    // and what would have waited for an update goes to the animation, as pages don't update the
    // view.
    return keeper == LitKeeper::VIEW ? LitKeeper::ANIMATION_AND_VIEW : LitKeeper::ANIMATION;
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
    // An object without a location counts as left to the animation.
    const LitKeeper keeper =
        place ? LitFindKeeper(core, object, place.get()) : LitKeeper::ANIMATION;
    return keeper != LitKeeper::VIEW && keeper != LitKeeper::UPDATED_VIEW;
}

LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core, bool withLook) {
    const LitRef<CLitView> present = Recapture(core);
    if (!present) return nullptr;
    const CLitView& shown = *core.GetCurrentView();
    const auto take = [&](UserChanges::Looks looks, bool onlyNews) {
        return UserChanges(shown, *present, looks, onlyNews).Take();
    };
    // Asks first whether there is anything new, as this decides how much of what was left out
    // comes back.
    const bool isWork = take(UserChanges::NO_LOOKS, true) != nullptr;
    const LitRef<CLitView> news = withLook ? take(UserChanges::NEW_LOOKS, true) : nullptr;
    // A difference in `news` may come from values alone, so what is shown has to be compared once
    // more.
    const bool isLook = news && !LitFindShownOtherwise(shown, *news).IsEmpty();
    if (!isWork && !isLook) return nullptr;
    // Each kind brings back its own. Suppose a colour was left out earlier: if the user changes
    // another colour, `onlyNews` is false and both are taken. If he just hides an object, looks
    // left out before return with it, but the earlier colour doesn't.
    return take(isLook ? UserChanges::ALL_LOOKS : UserChanges::NO_LOOKS, !isWork);
}

LitRef<CLitView> LitFindUntakenWork(const CLitVornic& core, bool withLook) {
    const LitRef<CLitView> present = Recapture(core);
    const auto looks = withLook ? UserChanges::NEW_LOOKS : UserChanges::NO_LOOKS;
    return present ? UserChanges(*core.GetCurrentView(), *present, looks, true).Take() : nullptr;
}

LitRef<CLitView> LitFindSeenChanges(const CLitVornic& core) {
    const LitRef<CLitView> present = Recapture(core);
    return present
               ? UserChanges(*core.GetCurrentView(), *present, UserChanges::ALL_LOOKS, false).Take()
               : nullptr;
}

void LitLeaveOutChanges(const CLitVornic& core) {
    // There has to be a current view, as it is used before Recapture has looked for one. With no
    // changes noted, nothing is marked.
    CLitView& shown = *core.GetCurrentView();
    if (const LitRef<CLitView> present = Recapture(core))
        shown.m_changes.LeaveOut(LitFindShownOtherwise(shown, *present));
}
