#pragma once

#include "engine/actors/ground/LitActorGround.h"
#include "engine/views/navigation/LitNavigator.h"

#include <optional>

/// A drag of one of the ground's handles. Everything is measured from the state at the press.
class LitGroundDrag {
public:
    /// With `orbits` the ring turns the camera instead of the ground.
    LitGroundDrag(const CLitActorGround& ground, const CLitViewport& viewport, const QPoint& press,
                  LitGroundHandle handle, bool orbits);

    LitGroundHandle GetHandle() const { return m_eHandle; }
    bool Orbits() const { return m_bOrbits; }
    /// Where the ground is when the handle follows the pointer to that pixel.
    LitGroundPlace GetPlace(const CLitViewport& viewport, const QPoint& point);
    /// Turns the camera around the ground's centre, so that the rim follows the pointer.
    void OrbitCamera(CLitViewport& viewport, const QPoint& point);

private:
    /// In the vertical frame: where the pixel lies on the ground, or, for the height, on the
    /// upright plane through the centre that faces the viewer. Over the horizon there is no ground:
    /// the last place holds.
    sglVec3f Hit(const CLitViewport& viewport, const QPoint& point);
    float GetTurn(const CLitViewport& viewport, const QPoint& point);

    const LitGroundPlace m_start;
    const CLitFrame m_vertical, m_camera;
    const LitGroundHandle m_eHandle;
    const bool m_bOrbits;
    sglVec3f m_lastHit;
    const sglVec3f m_grabbed;
    /// What the camera does meanwhile is one step to undo.
    std::optional<CLitNavigator::Move> m_orbit;
};
