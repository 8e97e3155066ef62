#include "engine/document/LitSceneManager.h"
#include "engine/scene/LitActor.h"

bool CLitSceneManager::IsOutlineReady() const {
    return m_root && !m_pOutlineThread && m_bSceneReady;
}

void CLitSceneManager::ClearOutlines() {
    StopOutlineThread();
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        actor->ClearRepresentation();
}

void CLitSceneManager::RebuildOutlines() {
    ClearOutlines();
    ComputeOutlines();
}

void CLitSceneManager::SetOutlineAngle(float radians) {
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh()) actor->SetOutlineAngle(radians);
}

void CLitSceneManager::SetOutlineColor(const CLitColor& color) {
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh()) actor->SetOutlineColor(color);
}
