/*
 * Picks the displayed planes that clip, up to the limit, and works out which side of a plane is
 * kept, whether a part with a face in it lies on the other side, and how much room rounding needs.
 */
#include "engine/render/renderer/LitIClipPlane.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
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

sglVec3f LitGetKeptNormal(const LitIClipPlane& plane, const CLitCamera* camera) {
    const sglVec3f normal = plane.GetClipFrame().GetZAxis().normalized();
    const bool turned =
        plane.FacesCamera() && camera && camera->GetFrame().GetZAxis().dot(normal) > 0;
    return turned ? -normal : normal;
}

// The kept normal and the Z axis have a positive product, or a negative one when the plane is
// turned. So an unturned plane cuts away a part below it (side -1), a turned one a part above it
// (side 1).
bool LitIsCutAtFace(const LitIClipPlane& plane, const CLitActor& part, const CLitCamera* camera) {
    const int side = plane.GetSide(part);
    return side &&
           LitGetKeptNormal(plane, camera).dot(plane.GetClipFrame().GetZAxis()) * float(side) < 0;
}

double LitGetClipMargin(const sglVec3f& origin, const CLitCamera* camera) {
    const sglVec3d place(origin);
    const double distance = camera ? place.distance(sglVec3d(camera->GetFrame().GetOrigin())) : 0;
    // With perspective, clip planes are applied to what the near plane has enlarged.
    const double enlargement = camera && camera->IsPerspective() ? distance / camera->GetNear() : 0;
    // At distance 100 from a plane point at the scene's origin, with the near plane at 1, this is
    // (2e-6 + 1e-5) * 100 = 0.0012; without perspective it is 0.0002.
    return (2e-6 + 1e-7 * enlargement) * distance + 4e-7 * place.length();
}
