#pragma once

#include "sgl/sglVec.h"

#include <optional>
#include <span>

struct LitCircle {
    sglVec3f m_center;
    /// Of length 1.
    sglVec3f m_normal;
    float m_fRadius = 0;
};

/// The circle that the points lie on, as nearly as they do. Nothing for fewer than three points and
/// for points on a line.
std::optional<LitCircle> FitCircle(std::span<const sglVec3f> points);
