#include "engine/render/renderer/LitIClipPlane.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"

std::vector<LitIClipPlane*> LitGetClipPlanes(const CLitViewportManager& viewports) {
    std::vector<LitIClipPlane*> planes;
    for (const auto& shown : viewports.GetCuttingPlanes())
        if (auto* const plane = dynamic_cast<LitIClipPlane*>(shown.get());
            plane && plane->IsClipping() &&
            planes.size() < CLitViewportManager::MOST_CUTTING_PLANES)
            planes.push_back(plane);
    return planes;
}
