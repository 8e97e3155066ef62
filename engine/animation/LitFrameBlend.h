#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <array>

/// Frames between two others. Rotations take the shorter way; `u` goes from 0 to 1.

/// Positions, and scales unless they aren't asked for, go in a straight line.
CLitFrame LerpFrame(const CLitFrame& from, const CLitFrame& to, float u, bool withScale = true);
/// The position follows the control points, if both frames have theirs: the one after `from` and
/// the one before `to`.
CLitFrame BezierFrame(const CLitFrame& from, const CLitFrame& to, float u);

/// Four keys of a smooth path; the frame lies between the second and the third.
struct LitFramePath {
    std::array<const CLitFrame*, 4> m_frames;
    /// Of the keys, ascending.
    std::array<float, 4> m_times;
};
CLitFrame CubicFrame(const LitFramePath& path, float u);
