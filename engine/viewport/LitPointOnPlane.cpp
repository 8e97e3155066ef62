#include "engine/viewport/LitPointOnPlane.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <cmath>

bool IsSeenEdgeOn(const CLitViewport& viewport, const sglVec3f& point, const sglVec3f& normal,
                  float limit) {
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera) return false;
    const CLitFrame& eye = camera->GetFrame();
    const sglVec3f sight = camera->IsPerspective() ? point - eye.GetOrigin() : eye.GetZAxis();
    return std::abs(sight.normalized().dot(normal.normalized())) < limit;
}

sglVec3f FindPointOnPlane(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                          const sglVec3f& normal) {
    const sglVec3f up = normal.normalized();
    const float slope = up.dot(ray.GetDirection());
    if (slope != 0 && !IsSeenEdgeOn(viewport, point, normal))
        return ray.GetOrigin() + ray.GetDirection() * (up.dot(point - ray.GetOrigin()) / slope);
    sglVec3f beside;
    ray.ProjectPoint(point, beside);
    return beside - up * up.dot(beside - point);
}
