#include "samples/sample/Gears.h"

#include <cmath>
#include <numbers>

namespace {

constexpr float PRESSURE_ANGLE = 20 * PI / 180;

float Involute(float angle) { return std::tan(angle) - angle; }

} // namespace

float Gear::GetPitchAngle() const { return 2 * PI / float(m_nTeeth); }

Outline Gear::MakeOutline(bool inside) const {
    constexpr int steps = 7;
    const float pitch = GetPitchRadius();
    const float base = pitch * std::cos(PRESSURE_ANGLE);
    // An inner tooth is the gap of an outer one: its foot lies outside.
    const float foot = pitch - m_fModule * (inside ? 0.95f : 1.2f);
    const float tip = pitch + m_fModule * (inside ? 1.2f : 1.0f);
    // Teeth that touch would be drawn in each other.
    const float play = 0.02f * m_fModule * (inside ? 1 : -1);
    const float halfTooth = (PI * m_fModule / 2 + play) / 2 / pitch;
    const auto halfWidth = [&](float radius) {
        const float angle = radius > base ? std::acos(base / radius) : 0;
        return halfTooth + Involute(PRESSURE_ANGLE) - Involute(angle);
    };

    Outline outline;
    const auto add = [&outline](float radius, float angle) {
        outline.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    };
    const float start = std::max(foot, base);
    for (int tooth = 0; tooth < m_nTeeth; ++tooth) {
        // The hole of a ring has its gap, not its tooth, on the x axis, unless turned.
        const float center = GetPitchAngle() * (float(tooth) + (inside ? 0.5f : 0.0f));
        if (foot < start) add(foot, center - halfWidth(start));
        for (int i = 0; i <= steps; ++i) {
            const float radius = start + (tip - start) * float(i) / steps;
            add(radius, center - halfWidth(radius));
        }
        for (int i = steps; i >= 0; --i) {
            const float radius = start + (tip - start) * float(i) / steps;
            add(radius, center + halfWidth(radius));
        }
        if (foot < start) add(foot, center + halfWidth(start));
    }
    return outline;
}

float GetPlanetAngle(const Gear& sun, const Gear& planet, float direction) {
    // Where the line between the centres meets the teeth of the sun, in pitches; the planet has a
    // gap there, and counts the other way round.
    const float place = direction / sun.GetPitchAngle();
    return direction + PI + (place + 0.5f) * planet.GetPitchAngle();
}

float GetRingAngle(const Gear& sun, const Gear& planet, const Gear& ring) {
    // On the side that looks away from the sun.
    const float place = -GetPlanetAngle(sun, planet, 0) / planet.GetPitchAngle();
    return -(place - 0.5f) * ring.GetPitchAngle();
}
