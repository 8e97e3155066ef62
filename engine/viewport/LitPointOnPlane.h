#pragma once

#include "sgl/sglVec.h"

class CLitAxis;
class CLitViewport;

/// How steeply the user looks at a plane through that point there: 0 when it is seen edge on, 1
/// from straight above.
float GetSlopeOfSight(const CLitViewport& viewport, const sglVec3f& point, const sglVec3f& normal);

/// The place in a plane that the user points at with that ray. Of a plane that is seen edge on, it
/// is as far away as the given point of the plane. All of it in the world.
sglVec3f FindPointOnPlane(const CLitViewport& viewport, const CLitAxis& ray, const sglVec3f& point,
                          const sglVec3f& normal);
