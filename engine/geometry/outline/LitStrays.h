#pragma once

#include "engine/geometry/math/LitCurve.h"

#include <span>
#include <vector>

/// How far points lie from a circle.
class LitStrays {
public:
    LitStrays(const CLitArc& circle, std::span<const sglVec3f> points);

    double GetLargest() const { return m_dLargest; }
    /// Root of the mean square, in the plane of the circle.
    double GetMean() const;
    /// Of their mean, beside the circle or over its plane.
    double GetOffset() const;
    /// Whether they swing in and out as those of an ellipse do, not at random like rounded points.
    bool FollowAnEllipse() const;

private:
    /// One a point, in the frame of the circle.
    std::vector<double> m_angles;
    /// Likewise; negative inside.
    std::vector<double> m_outward;
    double m_dHeight = 0;
    double m_dLargest = 0;
};
