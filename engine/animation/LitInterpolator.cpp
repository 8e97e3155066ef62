/*
 * Turns a frame between two keys into the share of the way covered, evenly or eased towards those
 * keys where the movement rests.
 */
#include "engine/animation/LitInterpolator.h"

#include "engine/geometry/math/LitPropFrame.h"

#include <cmath>
#include <numbers>

CLitInterpolator::CLitInterpolator() = default;

CLitInterpolator::CLitInterpolator(const CLitInterpolator& other)
    : CLitObject(other), m_keys(other.m_keys) {}

CLitInterpolator::~CLitInterpolator() = default;

float CLitInterpolator::GetParam(float time, float t0, float t1) const {
    // The two keys must lie apart, as their distance is the divisor.
    const float u = (time - t0) / (t1 - t0);
    if (m_nMode != 1) return u;
    // A long turn has keys on its way. It doesn't rest there.
    const auto isOnWay = [this](float key) {
        const CLitProperty* const value = m_keys ? m_keys->GetValueAt(std::int32_t(key)) : nullptr;
        const auto* const place = dynamic_cast<const CLitPropLocation*>(value);
        return place && place->m_bOnWay;
    };
    // From rest to the speed of an even movement.
    const auto start = [](float part) { return part * part * (2 - part); };
    const bool isMoving = isOnWay(t0), goesOn = isOnWay(t1);
    if (isMoving && goesOn) return u;
    // Halfway, start(0.5) = 0.25 * 1.5 = 0.375, so the movement lags behind an even one; where it
    // comes to rest, the mirrored curve gives 0.625.
    if (goesOn) return start(u);
    if (isMoving) return 1 - start(1 - u);
    return (std::sin((u - 0.5f) * std::numbers::pi_v<float>) + 1) * 0.5f;
}
