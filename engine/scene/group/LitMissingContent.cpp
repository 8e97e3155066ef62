/*
 * Finds groups that have an instance path but nothing below them, and makes the handle that names
 * such a group.
 */
#include "engine/scene/group/LitMissingContent.h"

#include "engine/scene/tree/LitAssyGroup.h"

#include <algorithm>

// One child is enough to say no, whatever the path and the loaded state are.
bool LitLacksContent(const CLitAssyGroup& group) {
    return !group.HasChildren() && !group.GetInstanceOfPath().isEmpty() &&
           (!group.IsInstanceLoaded() || group.GetAbsoluteInstanceOfPath().isEmpty());
}

bool LitHasMissingContent(CLitAssyGroup& top) {
    // Answers early, without collecting the whole tree.
    if (top.HasUnloadedContent()) return true;
    std::vector<CLitAssyNode*> nodes;
    top.CollectNodes(nodes);
    return std::ranges::any_of(nodes, [](CLitAssyNode* node) {
        const CLitAssyGroup* const group = node->AsGroup();
        return group && LitLacksContent(*group);
    });
}

LitRef<CLitHandle> LitMakeContentHandle(CLitAssyGroup& group) {
    const auto handle = LitMake<CLitHandle>(&group);
    handle->SetName(group.GetIdent());
    return handle;
}
