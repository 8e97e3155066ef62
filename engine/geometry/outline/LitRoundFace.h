#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <optional>
#include <vector>

/// The vertices of a tessellated face, in which a cylinder or a torus is looked for. The work grows
/// with the square of their number.
struct LitRoundFace {
    std::vector<sglVec3f> m_points;
    /// Of length 1, one a point.
    std::vector<sglVec3f> m_normals;
};

struct LitCylinder {
    /// Its z axis is the cylinder's; its origin lies where the face begins.
    CLitFrame m_frame;
    float m_fRadius = 0;
    float m_fLength = 0;
};

struct LitTorus {
    /// At the centre of the ring, which lies in its xy plane.
    CLitFrame m_frame;
    float m_fRingRadius = 0;
    float m_fTubeRadius = 0;
};

/// Nothing unless all points lie on the surface, within the tolerance and within a 25th of the
/// radius.
/// @{
std::optional<LitCylinder> FitCylinder(const LitRoundFace& face, float tolerance);
std::optional<LitTorus> FitTorus(const LitRoundFace& face, float tolerance);
/// @}
