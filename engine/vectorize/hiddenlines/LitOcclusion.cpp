#include "engine/vectorize/hiddenlines/LitOcclusion.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/vectorize/export/LitActorPicture.h"

#include <set>

namespace {

bool IsOcclusionCandidate(const CLitActor* actor) {
    CLitMaterial material;
    const CLitTexture* const texture = actor->GetShownTexture();
    return actor->IsMesh() && !actor->IsSpecialActor() && !actor->IsPrimitive() &&
           actor->GetVisibilityMode() == LIT_MODE_SHOWN &&
           actor->GetMaterial(material).m_diffuse.m_nAlpha == 255 &&
           !(texture && texture->IsTransparent());
}

} // namespace

std::vector<CLitActor*> CullOccludedObjects(const std::vector<CLitActor*>& objects,
                                            CLitViewport& viewport) {
    std::vector<CLitActor*> candidates;
    std::ranges::copy_if(objects, std::back_inserter(candidates), IsOcclusionCandidate);
    const std::optional<LitActorPicture> picture = LitActorPicture::Render(viewport, candidates);
    if (!picture) return objects;

    std::set<CLitActor*> occluded(candidates.begin(), candidates.end());
    for (const LitActorPicture::Region& region : picture->GetRegions())
        if (!region.m_box.isEmpty()) occluded.erase(region.m_pActor);
    std::vector<CLitActor*> kept = objects;
    std::erase_if(kept, [&](CLitActor* actor) { return occluded.contains(actor); });
    return kept;
}
