/*
 * Turns the pointer's position into a new place for the ground, or into a turned camera, while a
 * handle is dragged. The constructor freezes the ground, the vertical frame and the camera at the
 * press and takes the first Hit. GetPlace and OrbitCamera then compare a Hit for the current pixel
 * with it and apply the difference to the frozen state, so repeated calls don't add up.
 */
#include "engine/actors/ground/LitGroundDrag.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>

// Hit already runs in the initializer of m_grabbed, so the members it uses, m_lastHit included,
// have to stay declared above that one.
LitGroundDrag::LitGroundDrag(const CLitActorGround& ground, const CLitViewport& viewport,
                             const QPoint& press, LitGroundHandle handle, bool orbits)
    : m_start(ground.GetPlace()),
      m_vertical(ground.GetVerticalFrame()),
      m_camera(viewport.GetCamera()->GetFrame()),
      m_eHandle(handle),
      m_bOrbits(orbits),
      m_grabbed(Hit(viewport, press)) {
    if (orbits) m_orbit.emplace(*viewport.GetNavigator());
}

sglVec3f LitGroundDrag::Hit(const CLitViewport& viewport, const QPoint& point) {
    const CLitAxis ray = m_vertical.AxisToLocal(viewport.GetPickAxis(point));
    CLitFrame plane = m_start.m_frame;
    if (m_eHandle == LIT_GROUND_HANDLE_HEIGHT) {
        // From straight above no upright plane can be seen.
        const sglVec3f toViewer = m_vertical.VectorToLocal(m_camera.GetZAxis());
        const sglVec3f level{toViewer.x, toViewer.y, 0};
        // Within about 6 degrees of the vertical the level part is shorter than 0.1. The plane
        // then faces the camera itself, and hit.z barely changes.
        plane.SetFromOriginAndZAxis(plane.GetOrigin(), level.length() > 0.1f ? level : toViewer);
    } else if (ray.GetDirection().z >= 0) {
        return m_lastHit;
    }
    return m_lastHit = plane.IntersectAxisWithPlane(ray, 2);
}

float LitGroundDrag::GetTurn(const CLitViewport& viewport, const QPoint& point) {
    const sglVec3f center = m_start.m_frame.GetOrigin();
    return float(OrientedAngle(m_grabbed - center, Hit(viewport, point) - center, {0, 0, 1}));
}

LitGroundPlace LitGroundDrag::GetPlace(const CLitViewport& viewport, const QPoint& point) {
    LitGroundPlace place = m_start;
    const sglVec3f center = m_start.m_frame.GetOrigin(), hit = Hit(viewport, point);
    switch (m_eHandle) {
    case LIT_GROUND_HANDLE_HEIGHT:
        place.m_frame.Translate({0, 0, hit.z - m_grabbed.z});
        break;
    case LIT_GROUND_HANDLE_CENTER:
        place.m_frame.Translate({hit.x - m_grabbed.x, hit.y - m_grabbed.y, 0});
        break;
    case LIT_GROUND_HANDLE_RING:
        place.m_frame.RotateAround(center, m_start.m_frame.GetZAxis(), GetTurn(viewport, point));
        break;
    // With a diameter of 10, grabbed 5 from the centre, a pointer at 6 gives 10 + 2 * 1 = 12; at
    // the centre the sum is 0 and the lower limit of 0.1 holds.
    case LIT_GROUND_HANDLE_SIZE:
        // A ground without size would have no handles left to take hold of.
        place.m_fDiameter = std::max(
            m_start.m_fDiameter + 2 * ((hit - center).length() - (m_grabbed - center).length()),
            m_start.m_fDiameter / 100);
        break;
    case LIT_GROUND_HANDLE_NONE:
        break;
    }
    return place;
}

void LitGroundDrag::OrbitCamera(CLitViewport& viewport, const QPoint& point) {
    CLitCamera* const camera = viewport.GetCamera();
    if (!camera) return;
    // The pointer's ray is that of the camera at the press.
    camera->SetFrame(m_camera);
    CLitFrame frame = m_camera;
    // The camera turns against the pointer: when that has gone 30 degrees counter-clockwise, the
    // camera goes 30 clockwise, and the rim stays under the pointer.
    frame.RotateAround(m_vertical.PointToGlobal(m_start.m_frame.GetOrigin()), m_vertical.GetZAxis(),
                       -GetTurn(viewport, point));
    camera->SetFrame(frame);
    viewport.UpdateClipPlanes();
}
