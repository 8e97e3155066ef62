#pragma once

#include "sgl/sglVec.h"

class CLitAxis;
class CLitViewport;

/// Whether a plane through that point looks like a line there: the sine of the angle at which the
/// user sees it is below the limit.
bool IsSeenEdgeOn(const CLitViewport& viewport, const sglVec3f& point, const sglVec3f& normal,
                  float limit = 0.02f);

/// The place in a plane that the user points at with that ray. Of a plane that is seen edge on, it
/// is as far away as the given point of the plane. All of it in the world.
sglVec3f FindPointOnPlane(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                          const sglVec3f& normal);

/// The place on the axis through a point that the user points at with that ray. An axis that points
/// at the user, the sine of the angle to the line of sight being below the limit, is followed by
/// the height in the picture instead: lower is nearer. All of it in the world.
sglVec3f FindPointOnAxis(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                         const sglVec3f& direction, float limit);

/// The place to which the user turns a point about an axis, by pointing with that ray. Where the
/// axis lies across the line of sight, it is the one of the two places behind the pointer that is
/// nearer to the user, unless the point starts beyond the axis. A null direction stands for an axis
/// that turns along. All of it in the world.
sglVec3f FindPointOnCircle(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                           const CLitAxis& axis);
