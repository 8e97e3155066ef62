/*
 * Turns each point into an angle, a distance from the circle in its plane and a height over that
 * plane, and answers later questions from what it keeps of them. GetMean and GetOffset divide by
 * the number of points, so they need at least one. FollowAnEllipse takes the slow waves out of the
 * distances and compares what is left with GetMean.
 */
#include "engine/geometry/outline/LitStrays.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

double GetRootMeanSquare(const std::vector<double>& values) {
    const double squares = std::inner_product(values.begin(), values.end(), values.begin(), 0.0);
    return std::sqrt(squares / double(values.size()));
}

/// The root mean square of the wave is 1.
void TakeOut(const std::vector<double>& wave, std::vector<double>& values) {
    // As the mean square of the wave is 1, the mean product is the factor with which the wave
    // occurs in the values.
    const double share =
        std::inner_product(wave.begin(), wave.end(), values.begin(), 0.0) / double(wave.size());
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] -= share * wave[i];
}

} // namespace

LitStrays::LitStrays(const CLitArc& circle, std::span<const sglVec3f> points) {
    const CLitFrame& frame = circle.GetFrame();
    for (const sglVec3f& point : points) {
        const sglVec3d offset = sglVec3d(point) - sglVec3d(frame.GetOrigin());
        const double x = offset.dot(sglVec3d(frame.GetXAxis()));
        const double y = offset.dot(sglVec3d(frame.GetYAxis()));
        const double z = offset.dot(sglVec3d(frame.GetZAxis()));
        m_angles.push_back(std::atan2(y, x));
        m_outward.push_back(std::hypot(x, y) - circle.GetRadius());
        m_dLargest = std::max(m_dLargest, std::hypot(m_outward.back(), z));
        m_dHeight += z / double(points.size());
    }
}

double LitStrays::GetMean() const { return GetRootMeanSquare(m_outward); }

double LitStrays::GetOffset() const {
    const double outward = std::accumulate(m_outward.begin(), m_outward.end(), 0.0);
    return std::hypot(outward / double(m_outward.size()), m_dHeight);
}

bool LitStrays::FollowAnEllipse() const {
    // Of fewer, chance explains as much.
    constexpr std::size_t FEWEST_POINTS = 8;
    if (m_outward.size() < FEWEST_POINTS) return false;
    // A circle of another size or place strays with the first three waves, an ellipse with all.
    constexpr struct {
        int m_nTimes;
        double m_dPhase;
    } WAVES[] = {{0, 1}, {1, 0}, {1, 1}, {2, 0}, {2, 1}};
    std::vector<double> rest = m_outward;
    std::vector<std::vector<double>> known;
    for (const auto& [times, phase] : WAVES) {
        std::vector<double> wave;
        for (const double angle : m_angles)
            wave.push_back(std::cos(times * angle - phase));
        // At unevenly spread angles the waves overlap. Each is freed of the former ones first, or
        // their common part would be taken out twice.
        for (const std::vector<double>& other : known)
            TakeOut(other, wave);
        const double height = GetRootMeanSquare(wave);
        // Such a wave is a mixture of the former ones: with angles of 0 and pi only, cos(a - 1) is
        // just 0.54 times cos(a). Dividing by its height would blow up rounding errors.
        if (height < 1e-6) continue;
        for (double& value : wave)
            value /= height;
        TakeOut(wave, rest);
        known.push_back(std::move(wave));
    }
    // A mean of 0.3 has to shrink below 0.1.
    return GetRootMeanSquare(rest) < GetMean() / 3;
}
