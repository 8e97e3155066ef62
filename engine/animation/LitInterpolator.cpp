#include "engine/animation/LitInterpolator.h"

#include <cmath>
#include <numbers>

CLitInterpolator::CLitInterpolator() = default;

CLitInterpolator::CLitInterpolator(const CLitInterpolator& other)
    : CLitObject(other), m_keys(other.m_keys) {}

CLitInterpolator::~CLitInterpolator() = default;

float CLitInterpolator::GetParam(float time, float t0, float t1) const {
    const float u = (time - t0) / (t1 - t0);
    return m_nMode == 1 ? (std::sin((u - 0.5f) * std::numbers::pi_v<float>) + 1) * 0.5f : u;
}
