#include "engine/scene/anchors/LitAwaitedOwner.h"

#include "engine/scene/group/LitLostNodes.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitAssyRoot.h"

/// From the top down, without news of it.
static void Place(CLitAssyNode& node) {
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
    return owner && HasLeftTheDocument(*owner);
}

/// The way to the object ends at a group whose content is missing.
static bool MayCome(CLitAssyNode& root, const QString& identifier) {
    if (identifier.isEmpty()) return true;
    CLitAssyNode* node = &root;
    for (const QStringView name : QStringView(identifier).split(u'.')) {
        const CLitAssyGroup* const group = node->AsGroup();
        if (!group || LitLacksContent(*group)) return group;
        node = group->FindChild(name);
        if (!node) return false;
    }
    return true;
}

bool AwaitsLoadedOwner(CLitAssyNode& object) {
    const auto* const sensor = dynamic_cast<const CLitSensor*>(&object);
    return sensor && std::ranges::any_of(sensor->GetAnchorMap(), [&object](const auto& entry) {
               return AwaitsLoadedOwner(object, *entry.second);
           });
}

bool AwaitsLoadedOwner(CLitAssyNode& object, const CLitAnchor& anchor) {
    if (!LacksOwner(anchor)) return false;
    CLitAssyRoot* const root = object.GetAssyRoot();
    return !root || MayCome(*root, anchor.GetOwnerHandle()->GetName());
}
