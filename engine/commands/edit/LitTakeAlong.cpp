#include "engine/commands/edit/LitTakeAlong.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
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
               return anchor.second->GetOwner() && anchor.second->GetOwner() != &actor;
           });
}

bool IsInMovedGroup(const CLitPropertyMap& map, const CLitAssyNode& node) {
    for (CLitAssyGroup* above = node.GetParent(); above; above = above->GetParent())
        if (FindPlace(map, *above)) return true;
    return false;
}

/// Of the group in which the annotation lies, in the world. Groups above it may move, too.
sglMatrixf GetMovement(const CLitPropertyMap& map, const CLitActor& annotation) {
    sglMatrixf movement;
    for (CLitAssyGroup* above = annotation.GetParent(); above; above = above->GetParent()) {
        const CLitKAssyGroup* const group = above->AsKGroup();
        const CLitPropLocation* const place =
            group && !group->IsSpecialActor() ? FindPlace(map, *above) : nullptr;
        if (!place || place->GetValue().GetFrame() == group->GetLocalFrame()) continue;
        movement = group->FrameToWorld(place->GetValue().GetFrame()).GetMatrix() *
                   CLitFrame(group->GetWorldFrame()).GetInverseMatrix() * movement;
    }
    return movement;
}

void MoveAlong(CLitPropertyMap& map, CLitActor& actor, const sglMatrixf& movement) {
    // The location of a camera follows from its eye and its target.
    std::vector<std::int32_t> ids;
    if (!actor.IsCameraActor()) ids.push_back(GetPlaceId());
    for (const auto& [id, anchor] : actor.GetAnchorMap())
        ids.push_back(CLitPropAnchor::GetIDOf(id));
    for (const std::int32_t id : ids) {
        const LitRef<CLitProperty> value = actor.GetPropertyById(id);
        if (!value || !actor.MoveStoredValue(*value, movement)) continue;
        value->SetChanged(true);
        map.SetProperty(&actor, value);
    }
}

} // namespace

void LitTakeAlong(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
        if (!group || group->IsSpecialActor() || !FindPlace(map, *group) ||
            IsInMovedGroup(map, *group))
            continue;
        std::vector<CLitActor*> actors;
        group->CollectActors(actors);
        for (CLitActor* const actor : actors) {
            if (!IsFreeAnnotation(*actor) || map.FindObjectSet(actor)) continue;
            const sglMatrixf movement = GetMovement(map, *actor);
            if (movement != sglMatrixf()) MoveAlong(map, *actor, movement);
        }
    }
}

bool LitGoesAlong(const CLitPropertyMap& map, const CLitModifiable& object) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&object);
    return actor && IsFreeAnnotation(*actor) && IsInMovedGroup(map, *actor);
}
