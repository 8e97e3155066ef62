#include "engine/commands/edit/LitTakeAlong.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

namespace {

std::int32_t GetPlaceId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return s_nId;
}

const CLitPropLocation* FindPlace(const CLitPropertyMap& map, CLitModifiable& object) {
    const CLitPropertySet* const values = map.FindObjectSet(&object);
    return values ? dynamic_cast<const CLitPropLocation*>(values->FindProperty(GetPlaceId()))
                  : nullptr;
}

bool IsFreeAnnotation(const CLitActor& actor) {
    return actor.IsSpecialActor() && !actor.GetFrameParent() &&
           std::ranges::none_of(actor.GetAnchorMap(), [&actor](const auto& anchor) {
               return anchor.second->GetOwner() && anchor.second->GetOwner() != &actor &&
                      !IsFree(*anchor.second);
           });
}

/// The innermost one in which the node lies; null if there is none.
CLitKAssyGroup* FindMovedAbove(const CLitPropertyMap& map, const CLitAssyNode& node) {
    for (CLitAssyGroup* above = node.GetParent(); above; above = above->GetParent())
        if (FindPlace(map, *above)) return above->AsKGroup();
    return nullptr;
}

/// Of the object, in the world. What it stands in may move, too. World frames may still be those
/// from before other changes of the same step, so both places follow from the local ones.
sglMatrixf GetMovement(const CLitPropertyMap& map, CLitKAssyGroup* object) {
    CLitFrame former, next;
    for (; object; object = object->GetFrameParent()) {
        const CLitPropLocation* const place = FindPlace(map, *object);
        const CLitFrame& local = object->GetLocalFrame();
        former.ApplyMatrix(local.GetMatrix());
        next.ApplyMatrix((place ? place->GetValue().GetFrame() : local).GetMatrix());
    }
    return next == former ? sglMatrixf() : next.GetMatrix() * former.GetInverseMatrix();
}

/// In which the annotation lies.
CLitKAssyGroup* FindProductGroup(const CLitActor& annotation) {
    CLitAssyGroup* above = annotation.GetParent();
    while (above && (!above->AsKGroup() || above->AsKGroup()->IsSpecialActor()))
        above = above->GetParent();
    return above ? above->AsKGroup() : nullptr;
}

/// Cameras, lights and redlines: another location moves their anchors, too.
bool IsPlacedByAnchors(const CLitActor& actor) {
    if (actor.IsCameraActor() || actor.IsLight()) return true;
    const auto* const mark =
        actor.HasKind(LIT_KIND_POLYLINE) ? dynamic_cast<const CLitPub*>(&actor) : nullptr;
    return mark && !mark->IsPlacedByLocation();
}

/// What one of its anchors is attached to, and the map moves. Null if there is none.
CLitKAssyGroup* FindMovedCarrier(const CLitPropertyMap& map, const CLitActor& annotation) {
    for (const auto& [id, anchor] : annotation.GetAnchorMap()) {
        auto* const owner = dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner());
        if (owner && owner != &annotation &&
            (FindPlace(map, *owner) || FindMovedAbove(map, *owner)))
            return owner;
    }
    return nullptr;
}

/// The location of a camera follows from its eye and its target, that of a redline from its anchor,
/// which it would enter into the shown view as the user's own edit.
bool HasOwnPlace(const CLitActor& actor) {
    return !actor.IsCameraActor() && !(IsPlacedByAnchors(actor) && actor.FindAnchor(0));
}

/// The properties that say where the actor is.
std::vector<std::int32_t> ListPlaceIds(const CLitActor& actor, bool withPlace) {
    std::vector<std::int32_t> ids;
    if (withPlace) ids.push_back(GetPlaceId());
    for (const auto& [id, anchor] : actor.GetAnchorMap())
        ids.push_back(CLitPropAnchor::GetIDOf(id));
    return ids;
}

/// What the map says about the actor's anchors holds.
void MoveAlong(CLitPropertyMap& map, CLitActor& actor, const sglMatrixf& movement, bool withPlace) {
    for (const std::int32_t id : ListPlaceIds(actor, withPlace)) {
        const CLitPropertySet* const given = map.FindObjectSet(&actor);
        if (given && given->FindProperty(id)) continue;
        const LitRef<CLitProperty> value = actor.GetPropertyById(id);
        if (!value || !actor.MoveStoredValue(*value, movement)) continue;
        value->SetChanged(true);
        map.SetProperty(&actor, value);
    }
}

/// Of annotations that are moved together with what they are attached to, only the free ends are
/// left to be moved.
void LeaveToCarriers(CLitPropertyMap& map, const std::vector<CLitModifiable*>& objects) {
    std::vector<std::pair<CLitActor*, sglMatrixf>> carried;
    for (CLitModifiable* const object : objects) {
        auto* const actor = dynamic_cast<CLitActor*>(object);
        if (!actor || !IsPlacedByAnchors(*actor) || !FindPlace(map, *actor)) continue;
        CLitKAssyGroup* const carrier = FindMovedCarrier(map, *actor);
        const sglMatrixf movement = carrier ? GetMovement(map, carrier) : sglMatrixf();
        if (movement != sglMatrixf()) carried.emplace_back(actor, movement);
    }
    for (const auto& [actor, movement] : carried) {
        map.RemoveProperty(actor, FindPlace(map, *actor));
        MoveAlong(map, *actor, movement, false);
    }
}

/// Where the view has the group.
LitRef<CLitProperty> GetPlaceIn(const CLitView& view, CLitKAssyGroup& group) {
    const LitRef<CLitProperty> record = view.GetRecord(group, GetPlaceId());
    return record ? record : LitRef<CLitProperty>(group.GetNeutralProperty(GetPlaceId()));
}

/// Of groups that stand elsewhere in the second view.
LitRef<CLitPropertyMap> GetMovedGroups(const CLitView& former, const CLitView& view) {
    const auto moved = LitMake<CLitPropertyMap>();
    for (const CLitPropertyMap* const map : {&former.GetPropertyMap(), &view.GetPropertyMap()})
        for (const auto& [object, set] : map->GetObjectSets()) {
            auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
            if (!group || group->IsSpecialActor() || !FindPlace(*map, *group)) continue;
            const LitRef<CLitProperty> place = GetPlaceIn(view, *group);
            if (place && !LitIsSamePlace(*group, *place, GetPlaceIn(former, *group).get()))
                moved->SetProperty(group, place);
        }
    return moved;
}

} // namespace

void LitTakeAlong(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    LeaveToCarriers(map, objects);
    for (CLitModifiable* const object : objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
        if (!group || group->IsSpecialActor() || !FindPlace(map, *group) ||
            FindMovedAbove(map, *group))
            continue;
        std::vector<CLitActor*> actors;
        group->CollectActors(actors);
        for (CLitActor* const actor : actors) {
            if (!IsFreeAnnotation(*actor) || map.FindObjectSet(actor)) continue;
            const sglMatrixf movement = GetMovement(map, FindProductGroup(*actor));
            if (movement != sglMatrixf()) MoveAlong(map, *actor, movement, HasOwnPlace(*actor));
        }
    }
}

CLitKAssyGroup* LitFindMovedGroup(const CLitPropertyMap& map, const CLitModifiable& object) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&object);
    return actor && IsFreeAnnotation(*actor) ? FindMovedAbove(map, *actor) : nullptr;
}

std::vector<std::int32_t> LitListPlacesTakenAlong(const CLitActor& actor) {
    return IsFreeAnnotation(actor) ? ListPlaceIds(actor, HasOwnPlace(actor))
                                   : std::vector<std::int32_t>();
}

LitRef<CLitProperty> LitGetPlaceAtRest(const CLitActor& annotation, std::int32_t id) {
    const LitRef<CLitProperty> rest(annotation.GetNeutralProperty(id));
    // What stands in the origin may have no value there.
    return rest || id != GetPlaceId() ? rest : LitMake<CLitPropLocation>(id);
}

sglMatrixf
LitGetMovementFromRest(CLitKAssyGroup& group,
                       const std::function<LitRef<CLitProperty>(CLitKAssyGroup&)>& getPlace) {
    CLitFrame frame;
    for (CLitKAssyGroup* above = &group; above; above = above->GetFrameParent()) {
        LitRef<CLitProperty> place = getPlace(*above);
        if (!place) place = LitRef<CLitProperty>(above->GetNeutralProperty(GetPlaceId()));
        const auto* const location = dynamic_cast<const CLitPropLocation*>(place.get());
        frame.ApplyMatrix(
            (location ? location->GetValue().GetFrame() : above->GetLocalFrame()).GetMatrix());
    }
    return frame.GetMatrix() * group.GetWorldFrameAtRest().GetInverseMatrix();
}

void LitKeepTakenAlong(const CLitView& former, CLitView& view) {
    const LitRef<CLitPropertyMap> moved = GetMovedGroups(former, view);
    std::vector<CLitActor*> actors;
    for (const auto& [object, set] : moved->GetObjectSets())
        dynamic_cast<CLitKAssyGroup&>(*object).CollectActors(actors);
    for (CLitActor* const actor : actors) {
        // A view says itself where cameras stand.
        if (!IsFreeAnnotation(*actor) || actor->IsCameraActor()) continue;
        for (const std::int32_t id : ListPlaceIds(*actor, HasOwnPlace(*actor))) {
            const LitRef<CLitProperty> value = actor->GetPropertyById(id);
            if (!value || !value->ShouldSave() || !view.IsRecording(*actor, id)) continue;
            const CLitProperty* const rest = actor->GetNeutralProperty(id);
            // While it is hidden, it can't be changed.
            if (rest) value->SetMarks(rest->GetMarks());
            view.SetRecord(*actor, id, LitIsSamePlace(*actor, *value, rest) ? nullptr : value);
        }
    }
}
