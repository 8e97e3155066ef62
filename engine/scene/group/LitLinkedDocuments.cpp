/*
 * Tells groups that stand for other documents by their non-empty instance path, looking upward
 * from a node or downward from a group.
 */
#include "engine/scene/group/LitLinkedDocuments.h"

#include "engine/scene/group/LitKAssyGroup.h"

// The walk starts at the parent, so a linked group counts as inside when another one lies above
// it.
bool LitIsInLinkedDocument(const CLitAssyNode& node) {
    const CLitAssyGroup* above = node.GetParent();
    while (above && above->GetInstanceOfPath().isEmpty())
        above = above->GetParent();
    return above;
}

static void CollectLinkedDocuments(const CLitAssyGroup& top, std::vector<CLitKAssyGroup*>& groups) {
    for (CLitAssyNode& child : top.GetChildren()) {
        CLitKAssyGroup* const group = child.AsKGroup();
        if (group && !group->GetInstanceOfPath().isEmpty())
            groups.push_back(group);
        else if (group)
            CollectLinkedDocuments(*group, groups);
    }
}

std::vector<CLitKAssyGroup*> LitListLinkedDocuments(const CLitAssyGroup& top) {
    std::vector<CLitKAssyGroup*> groups;
    CollectLinkedDocuments(top, groups);
    return groups;
}
