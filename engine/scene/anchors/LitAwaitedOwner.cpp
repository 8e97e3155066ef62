/*
 * Tells whether the owners of an object's anchors are there, deleted or still to come, and
 * refreshes the world locations of owners that are marked as out of date.
 */
#include "engine/scene/anchors/LitAwaitedOwner.h"

#include "engine/scene/group/LitLostNodes.h"
#include "engine/scene/tree/LitAssyRoot.h"

/// From the top down, without news of it.
static void Place(CLitAssyNode& node) {
    // A node without the mark ends the climb, so its ancestors aren't looked at.
    if (!(node.GetMarks() & LIT_NODE_LOCATION)) return;
    if (node.GetParent()) Place(*node.GetParent());
    node.RefreshWorldLocation();
}

void PlaceAnchorOwners(const CLitSensor& object) {
    for (const auto& [id, anchor] : object.GetAnchorMap())
        if (auto* const owner = dynamic_cast<CLitAssyNode*>(anchor->GetOwner());
            owner && owner != dynamic_cast<const CLitAssyNode*>(&object))
            Place(*owner);
}

bool IsFree(const CLitAnchor& anchor) {
    if (!anchor.GetOwnerHandle()) return true;
    auto* const owner = dynamic_cast<CLitAssyNode*>(anchor.GetOwner());
    // A missing owner, or one that is no CLitAssyNode, means not free.
    return owner && HasLeftTheDocument(*owner);
}

bool AwaitsLoadedOwner(CLitAssyNode& object) {
    const auto* const sensor = dynamic_cast<const CLitSensor*>(&object);
    return sensor && std::ranges::any_of(sensor->GetAnchorMap(), [&object](const auto& entry) {
               return AwaitsLoadedOwner(object, *entry.second);
           });
}

bool AwaitsLoadedOwner(CLitAssyNode& object, const CLitAnchor& anchor) {
    if (!LacksOwner(anchor)) return false;
    const CLitAssyRoot* const root = object.GetAssyRoot();
    const QString owner = anchor.GetOwnerHandle()->GetName();
    // Without a root or a name nothing can be looked up, so the owner counts as awaited.
    return !root || owner.isEmpty() || root->FindOrAwait(owner);
}
