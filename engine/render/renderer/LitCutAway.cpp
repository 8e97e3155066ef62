#include "engine/render/renderer/LitCutAway.h"

#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"

#include <cassert>

#include <GL/gl.h>

std::vector<const LitIClipPlane*> LitCutAway::FindPlanes(const CLitRenderer& renderer) {
    std::vector<const LitIClipPlane*> planes;
    if (!renderer.GetViewportManager()) return planes;
    for (const auto& actor : renderer.GetViewportManager()->GetCuttingPlanes()) {
        const auto* const plane = dynamic_cast<const LitIClipPlane*>(actor.get());
        if (plane && plane->IsCutting()) planes.push_back(plane);
    }
    assert(planes.size() <= SPARE_PLANE);
    return planes;
}

LitCutAway::LitCutAway(const CLitRenderer& renderer) : m_planes(FindPlanes(renderer)) {
    CLitRenderer::DisableClipPlanes();
    glPushAttrib(GL_POLYGON_BIT);
    for (unsigned i = 0; i < m_planes.size(); ++i)
        renderer.EnableClipPlaneFromFrame(m_planes[i]->GetClipFrame(), m_planes[i]->FacesCamera(),
                                          i, m_planes[i]->KeepsFront());
    glPopAttrib();
}

LitCutAway::~LitCutAway() { ClipAs(nullptr); }

void LitCutAway::ClipAs(const CLitActor* actor) const {
    for (unsigned i = 0; i < m_planes.size(); ++i)
        (actor && m_planes[i]->Cuts(*actor) ? glEnable : glDisable)(GL_CLIP_PLANE0 + i);
}
