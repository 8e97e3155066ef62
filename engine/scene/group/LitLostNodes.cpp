#include "engine/scene/group/LitLostNodes.h"

#include "engine/scene/group/LitKAssyGroup.h"

// A node without an assembly root counts as gone, unless it is a group of a kind that has none.
bool HasLeftTheDocument(CLitAssyNode& node) {
    constexpr std::uint32_t IN_NO_TREE =
        LIT_KIND_GROUND | LIT_KIND_COMPASS | LIT_KIND_BOM_VECTOR_IMAGE;
    const CLitKAssyGroup* const group = node.AsKGroup();
    return !node.GetAssyRoot() && !(group && group->HasKind(IN_NO_TREE));
}
