#include "engine/bom/LitNumberedParts.h"

#include "engine/scene/actor/LitActor.h"

#include <algorithm>
#include <vector>

namespace {

/// In which the solid lies, or null.
CLitKAssyGroup* FindPart(const CLitKAssyGroup& solid) {
    constexpr std::int32_t CAD_PART = 1;
    for (CLitAssyGroup* above = solid.GetParent(); above; above = above->GetParent())
        if (CLitKAssyGroup* const group = above->AsKGroup();
            group && group->GetNodeType() == CAD_PART)
            return group;
    return nullptr;
}

bool HasOneNumber(CLitKAssyGroup& part) {
    std::vector<CLitActor*> solids;
    part.CollectActors(solids);
    // Hidden ones may have been left out.
    std::erase_if(solids, [](const CLitActor* solid) {
        return solid->IsSpecialActor() ||
               (solid->GetBomId().isEmpty() && solid->GetVisibilityAtRest() == LIT_INVISIBLE);
    });
    return solids.size() > 1 && !solids.front()->GetBomId().isEmpty() &&
           std::ranges::all_of(solids, [&solids](const CLitActor* solid) {
               return solid->GetBomId() == solids.front()->GetBomId();
           });
}

} // namespace

CLitKAssyGroup* LitNumberedParts::Find(const CLitKAssyGroup& solid) {
    CLitKAssyGroup* const part = FindPart(solid);
    return part && HasOneNumber(*part) ? part : nullptr;
}

bool LitNumberedParts::Counts(const CLitKAssyGroup& object) {
    CLitKAssyGroup* const part = FindPart(object);
    if (!part) return true;
    const auto [met, isFirst] = m_met.try_emplace(part);
    if (isFirst) met->second = HasOneNumber(*part);
    return isFirst || !met->second;
}
