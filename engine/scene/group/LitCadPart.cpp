/*
 * Finds the CAD part around a solid by walking up its parents, and merges the part's user
 * properties into those of the solid.
 */
#include "engine/scene/group/LitCadPart.h"

#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitProperty.h"

bool LitIsCadPart(const CLitKAssyGroup& group) {
    constexpr std::int32_t CAD_PART = 1;
    return group.GetNodeType() == CAD_PART;
}

CLitKAssyGroup* LitFindCadPart(const CLitKAssyGroup& solid) {
    // The nearest group with a nonzero node type decides: if it is no CAD part, the result is
    // null, even when a part lies further up.
    for (CLitAssyGroup* above = solid.GetParent(); above; above = above->GetParent())
        if (CLitKAssyGroup* const group = above->AsKGroup(); group && group->GetNodeType() != 0)
            return LitIsCadPart(*group) ? group : nullptr;
    return nullptr;
}

CLitKAssyGroup* LitFindPartOfSolid(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && group->IsActor() && !group->IsSpecialActor() ? LitFindCadPart(*group) : nullptr;
}

CLitPropertyIdMap LitGetMetaProperties(const CLitModifiable& object) {
    CLitPropertyIdMap properties = object.GetMetaProperties();
    // Inserting keeps entries that exist, so the solid's own value wins over its part's.
    if (const CLitKAssyGroup* const part = LitFindPartOfSolid(object))
        properties.insert(part->GetMetaProperties().begin(), part->GetMetaProperties().end());
    return properties;
}
