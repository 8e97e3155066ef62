/*
 * Makes the values that annotations have in use their values at rest, while views that relied on
 * the former rest get it as a record of their own. The overload for one value works out both and
 * leaves them to a CLitCmdKeepValues. The overload for a list first looks for such values, in
 * tracks that hold one value throughout and, for hidden annotations, in the views that show them.
 * It passes each to the first overload and applies the command once at the end.
 */
#include "engine/commands/edit/LitRestAsLeft.h"

#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitIUpdatableCapture.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

namespace {

// Needs a viewport manager; the overload for a list tests that before it gets here.
const CLitFList<CLitView>& GetViews(const CLitKAssyGroup& annotation) {
    return annotation.GetVornic()->GetViewportManager()->GetViews();
}

/// Labels, flags and marks don't count.
bool HasValue(const CLitProperty& rest, const CLitProperty& value) {
    // The copy gets the base of the other value, so that only the values themselves can differ.
    // Neither argument is changed.
    const LitRef<CLitProperty> copy = LitClone(value);
    copy->CopyBase(rest);
    return copy->IsEqual(&rest);
}

/// It takes along what lies in it.
bool LiesInMovingGroup(const CLitKAssyGroup& annotation) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    // Begins with the parent: a track for the annotation's own location doesn't count.
    const CLitAssyGroup* above = annotation.GetParent();
    while (above && !above->GetTrack(s_nPlace))
        above = above->GetParent();
    return above;
}

using Values = std::map<std::int32_t, LitRef<CLitProperty>>;

/// Those that the animation never changes, and has otherwise than at rest.
Values GetStillValues(CLitActor& annotation) {
    Values values;
    for (const auto& [id, track] : annotation.GetTracks()) {
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        track->AppendChanges(changes);
        // A track with changes is a real animation, and one without keys has no value to offer. In
        // what is left all keys agree, so the first stands for them.
        if (!changes.empty() || track->IsEmpty()) continue;
        const LitRef<CLitProperty> value(track->GetKeyMap()->GetKeys().begin()->second->GetValue());
        const CLitProperty* const rest = annotation.GetNeutralProperty(id);
        // Without a value at rest there is nothing to compare with, and the property is left out.
        if (rest && !HasValue(*rest, *value)) values.emplace(id, value);
    }
    return values;
}

/// Gives each annotation what the last view has that shows it.
void AddValuesInViews(const CLitFList<CLitView>& views,
                      std::unordered_map<const CLitModifiable*, Values>& annotations) {
    // Later views overwrite earlier ones: if the first and the third show the annotation and both
    // have a value for the same property, that of the third stays.
    for (const LitRef<CLitView>& view : views) {
        const CLitPropertyMap& map = view->GetPropertyMap();
        const LitViewObjects& shown = view->GetActorState(LIT_MODE_SHOWN).m_objects;
        for (const auto& [object, set] : map.GetObjectSets()) {
            // Only annotations entered beforehand are filled. Views that don't show them are
            // passed over, and so are those that move a group around them, where the recorded
            // places include the movement of that group.
            const auto annotation = annotations.find(object.get());
            if (annotation == annotations.end() || !set ||
                !shown.Contains(dynamic_cast<const CLitKAssyGroup*>(object.get())) ||
                LitFindMovedGroup(map, *object))
                continue;
            std::vector<CLitProperty*> own;
            set->GetProperties(own);
            for (CLitProperty* const value : own)
                // What it says is the same in all views, or measured.
                if (!dynamic_cast<const CLitPropString*>(value))
                    annotation->second[value->GetNameID()] = value;
        }
    }
}

// True if at least one view uses the value at rest, be it by a record equal to it or by having
// none of its own. Such a value must not be replaced by what another view has.
bool IsSeenAtRest(CLitActor& annotation, const CLitProperty& rest) {
    const std::int32_t id = rest.GetNameID();
    return std::ranges::any_of(GetViews(annotation), [&](const LitRef<CLitView>& view) {
        const LitRef<CLitProperty> record = view->GetRecord(annotation, id);
        return record ? HasValue(rest, *record) : view->ShowsAtRest(annotation, id);
    });
}

} // namespace

// Say the value at rest goes from 1 to 2 while view A is shown. View B has a record of its own and
// needs nothing, view C shows the rest and gets 1 as its record, and A is passed over.
void LitRestAsLeft(CLitCmdKeepValues& values, CLitKAssyGroup& annotation, CLitProperty& value,
                   const CLitView* shown) {
    if (HasLeftTheDocument(annotation) || LitIsInLinkedDocument(annotation)) return;
    const std::int32_t id = value.GetNameID();
    // Read before SetAtRest, since the other views are to get the value that is being replaced.
    const LitRef<CLitProperty> former(annotation.GetNeutralProperty(id));
    const CLitAObjGlobalServer* const server = annotation.GetVornic()->GetObjGlobalServer();
    const auto* const picture = dynamic_cast<const CLitIUpdatableCapture*>(&annotation);
    const bool leadsOn = picture && picture->LeadsOn();
    // Nothing puts back what stands in no tree after a view that has it elsewhere.
    if (former && annotation.GetParent() && !leadsOn && !HasValue(*former, value))
        for (const LitRef<CLitView>& view : GetViews(annotation))
            if (view != shown && view->ShowsAtRest(annotation, id) &&
                !(server && server->IsNameOfInstance(view->GetName())))
                values.SetInView(*view, annotation, former);
    // Also reached when no view needed the former value, for instance if there was none.
    values.SetAtRest(annotation, &value);
}

void LitRestAsLeft(const std::vector<CLitActor*>& actors) {
    if (actors.empty()) return;
    // The document of the first actor stands for all, so they must belong to the same one.
    const CLitVornic& core = *actors.front()->GetVornic();
    if (!core.GetViewportManager() || !core.GetObjGlobalServer()) return;
    const CLitFList<CLitView>& views = core.GetViewportManager()->GetViews();
    for (const LitRef<CLitView>& view : views) {
        // The results aren't used here. The calls with true come first because AddValuesInViews
        // reads the property map and the shown objects without that flag.
        view->GetPropertyMap(true);
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            view->GetActorState(state, true);
    }

    const std::set<LitRef<CLitObject>> older = core.GetObjGlobalServer()->TakeOlderAnnotations();
    std::vector<CLitActor*> annotations;
    std::unordered_map<const CLitModifiable*, Values> hidden;
    for (CLitActor* const actor : actors) {
        if (!older.contains(actor) || actor->IsCameraActor() || LiesInMovingGroup(*actor)) continue;
        annotations.push_back(actor);
        // The mere access makes an empty entry, which tells AddValuesInViews to collect for this
        // annotation.
        if (actor->GetVisibilityAtRest() == LIT_INVISIBLE) hidden[actor];
    }
    if (!hidden.empty()) AddValuesInViews(views, hidden);
    const auto changes = LitMake<CLitCmdKeepValues>(nullptr);
    for (CLitActor* const actor : annotations) {
        Values values = GetStillValues(*actor);
        // Values from still tracks are there already, and emplace doesn't replace them: they go
        // before those from views.
        if (const auto inViews = hidden.find(actor); inViews != hidden.end())
            for (const auto& [id, value] : inViews->second)
                if (const CLitProperty* const rest = actor->GetNeutralProperty(id);
                    rest && !HasValue(*rest, *value) && !IsSeenAtRest(*actor, *rest))
                    values.emplace(id, value);
        // No view is shown yet, so with null each view that relies on the former rest can get it
        // recorded.
        for (const auto& [id, value] : values)
            LitRestAsLeft(*changes, *actor, *value, nullptr);
    }
    changes->Apply();
}
