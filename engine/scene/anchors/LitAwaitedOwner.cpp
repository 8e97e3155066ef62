#include "engine/scene/anchors/LitAwaitedOwner.h"

#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitAssyRoot.h"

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
    CLitAssyRoot* const root = object.GetAssyRoot();
    return sensor && std::ranges::any_of(sensor->GetAnchorMap(), [root](const auto& entry) {
               const LitRef<CLitHandle>& owner = entry.second->GetOwnerHandle();
               return owner && !entry.second->GetOwner() &&
                      (!root || MayCome(*root, owner->GetName()));
           });
}
