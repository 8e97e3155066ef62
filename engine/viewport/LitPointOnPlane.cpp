/*
 * Turns a pointing ray into a place on a plane, an axis or a circle, in world coordinates. The
 * axis and the circle build on the plane: one measures the pointer's way in a plane facing the
 * viewer, the other uses the circle's own plane while that is seen openly enough. Each has another
 * way for directions in which the plain intersection would jump or divide by almost nothing.
 */
#include "engine/viewport/LitPointOnPlane.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <cmath>

bool IsSeenEdgeOn(const CLitViewport& viewport, const sglVec3f& point, const sglVec3f& normal,
                  float limit) {
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera) return false;
    const CLitFrame& eye = camera->GetFrame();
    const sglVec3f sight = camera->IsPerspective() ? point - eye.GetOrigin() : eye.GetZAxis();
    // The cosine to the normal is the sine to the plane; 0.02 is a little over one degree.
    return std::abs(sight.normalized().dot(normal.normalized())) < limit;
}

sglVec3f FindPointOnPlane(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                          const sglVec3f& normal) {
    const sglVec3f up = normal.normalized();
    const float slope = up.dot(ray.GetDirection());
    // A ray may run along the plane even where the point isn't seen edge on, so the slope is
    // checked by itself. With the normal (0,0,1), a point at 0 and a ray from (1,2,10) along
    // (0,0,-1), it is -10 / -1 = 10 along the ray, at (1,2,0).
    if (slope != 0 && !IsSeenEdgeOn(viewport, point, normal))
        return ray.GetOrigin() + ray.GetDirection() * (up.dot(point - ray.GetOrigin()) / slope);
    sglVec3f beside;
    ray.ProjectPoint(point, beside);
    return beside - up * up.dot(beside - point);
}

sglVec3f FindPointOnAxis(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                         const sglVec3f& direction, float limit) {
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera) return point;
    const CLitFrame& eye = camera->GetFrame();
    const sglVec3f toViewer = eye.GetZAxis(), along = direction.normalized();
    const sglVec3f sight = camera->IsPerspective() ? point - eye.GetOrigin() : -toViewer;
    const float depth = -sight.dot(toViewer);
    if (depth <= 0) return point;
    const sglVec3f way = FindPointOnPlane(viewport, ray, point, toViewer) - point;
    const float nearer = along.dot(toViewer);
    // How a short way along the axis looks at the depth of the point.
    const sglVec3f seen = along + sight * (nearer / depth);
    // Moving the pointer 2 down brings the point 2 nearer, whichever way the axis points. This
    // also keeps the division below away from a tiny length.
    if (seen.length() < limit)
        return point - along * (std::copysign(1.0f, nearer) * way.dot(eye.GetYAxis()));
    // With the point 10 ahead of the eye, an axis (0.8,0,0.6) and a way of (4,0,0), `seen` is
    // (0.8,0,0), the step 5 and the growth 1.3, so the point moves by 3.85.
    const float step = way.dot(seen) / seen.dot(seen);
    // What comes nearer looks faster, and nothing is seen beyond the vanishing point.
    const float growth = camera->IsPerspective() ? 1 + step * nearer / depth : 1;
    return point + along * (step / std::max(growth, 0.01f));
}

sglVec3f FindPointOnCircle(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                           const CLitAxis& axis) {
    // The cosine of the angle to the line of sight below which an axis lies across it.
    constexpr float ACROSS = 0.5f;
    const sglVec3f& along = axis.GetDirection();
    if (along != sglVec3f() && !IsSeenEdgeOn(viewport, point, along, ACROSS))
        return FindPointOnPlane(viewport, ray, point, along);
    // The ray goes through a cylinder around the axis, or a ball.
    const auto getAcross = [&along](const sglVec3f& way) { return way - along * along.dot(way); };
    // The foot of the point on the axis. With a null direction getAcross changes nothing, and it
    // is the axis origin: the center of the ball.
    const sglVec3f center = point - getAcross(point - axis.GetOrigin());
    const sglVec3f arm = point - center, sight = getAcross(ray.GetDirection());
    const float slope = sight.dot(sight), start = sight.dot(getAcross(ray.GetOrigin() - center));
    const sglVec3f middle = ray.GetOrigin() - ray.GetDirection() * (start / slope);
    const sglVec3f beside = getAcross(middle - center);
    // Half the chord: with radius 5 and a ray passing at 3, it is 4. A ray that misses gives 0,
    // and the result is where it passes nearest.
    const float depth = std::sqrt(std::max(arm.dot(arm) - beside.dot(beside), 0.0f) / slope);
    // The margin lets a point about level with the axis count as the nearer one.
    const bool isBeyond = arm.dot(sight) > 0.05f * arm.length();
    return center + getAcross(middle + ray.GetDirection() * (isBeyond ? depth : -depth) - center);
}
