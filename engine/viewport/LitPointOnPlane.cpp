#include "engine/viewport/LitPointOnPlane.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <cmath>

float GetSlopeOfSight(const CLitViewport& viewport, const sglVec3f& point, const sglVec3f& normal) {
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera) return 1;
    const CLitFrame& eye = camera->GetFrame();
    const sglVec3f sight = camera->IsPerspective() ? point - eye.GetOrigin() : eye.GetZAxis();
    return std::abs(sight.normalized().dot(normal.normalized()));
}

sglVec3f FindPointOnPlane(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                          const sglVec3f& normal) {
    const sglVec3f up = normal.normalized();
    const float slope = up.dot(ray.GetDirection());
    // An eye in the plane sees it as a line. Rays through the pixels beside that meet it in the
    // eye.
    constexpr float IN_PLANE = 0.002f, BESIDE = 0.02f;
    const bool isEdgeOn = slope == 0 || (std::abs(slope) < BESIDE &&
                                         GetSlopeOfSight(viewport, point, normal) < IN_PLANE);
    if (!isEdgeOn)
        return ray.GetOrigin() + ray.GetDirection() * (up.dot(point - ray.GetOrigin()) / slope);
    sglVec3f beside;
    ray.ProjectPoint(point, beside);
    return beside - up * up.dot(beside - point);
}
