#include "engine/commands/edit/LitTakeAlong.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitPropertyMap.h"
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

/// Of the object, in the world. What it stands in may move, too.
sglMatrixf GetMovement(const CLitPropertyMap& map, CLitKAssyGroup* object) {
    sglMatrixf movement;
    for (; object; object = object->GetFrameParent()) {
        const CLitPropLocation* const place = FindPlace(map, *object);
        if (!place || place->GetValue().GetFrame() == object->GetLocalFrame()) continue;
        movement = object->FrameToWorld(place->GetValue().GetFrame()).GetMatrix() *
                   CLitFrame(object->GetWorldFrame()).GetInverseMatrix() * movement;
    }
    return movement;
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

/// What the map says about the actor's anchors holds.
void MoveAlong(CLitPropertyMap& map, CLitActor& actor, const sglMatrixf& movement, bool withPlace) {
    std::vector<std::int32_t> ids;
    if (withPlace) ids.push_back(GetPlaceId());
    for (const auto& [id, anchor] : actor.GetAnchorMap())
        ids.push_back(CLitPropAnchor::GetIDOf(id));
    for (const std::int32_t id : ids) {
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
            // The location of a camera follows from its eye and its target, that of a redline from
            // its anchor, which it would enter into the shown view as the user's own edit.
            const bool hasPlace =
                !actor->IsCameraActor() && !(IsPlacedByAnchors(*actor) && actor->FindAnchor(0));
            if (movement != sglMatrixf()) MoveAlong(map, *actor, movement, hasPlace);
        }
    }
}

CLitKAssyGroup* LitFindMovedGroup(const CLitPropertyMap& map, const CLitModifiable& object) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&object);
    return actor && IsFreeAnnotation(*actor) ? FindMovedAbove(map, *actor) : nullptr;
}
