#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <array>

/// A placement taken apart: what stretches, slants or mirrors the object, and the rigid movement
/// that follows.
class LitPose {
public:
    explicit LitPose(const CLitFrame& frame);
    /// A mirrored placement can be taken apart in four ways, by each axis and by all three. Between
    /// it and one that isn't mirrored, the object is to turn as little as possible.
    LitPose(const CLitFrame& frame, const LitPose& neighbour);

    const sglMatrixf& GetStretch() const { return m_stretch; }
    const sglMatrixf& GetRigid() const { return m_rigid; }
    sglMatrixf GetInverseRigid() const;

private:
    sglMatrixf m_stretch;
    sglMatrixf m_rigid;
    bool m_bMirrored;
    /// About which it has been turned half round, and stretched accordingly; 3 for none.
    int m_nHalfTurn = 3;
};

/// Frames between two others. Rotations take the shorter way; `u` goes from 0 to 1.

sglMatrixf LerpStretch(const LitPose& from, const LitPose& to, float u);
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
