#pragma once

#include "samples/sample/Mesh.h"

/// Involute teeth with a pressure angle of 20 degrees. A tooth stands on the x axis.
struct Gear {
    int m_nTeeth;
    float m_fModule;

    float GetPitchRadius() const { return m_fModule * float(m_nTeeth) / 2; }
    /// Between two teeth, in radians.
    float GetPitchAngle() const;
    /// The outline of a gear with teeth outside, or of the hole of one with teeth inside.
    Outline MakeOutline(bool inside = false) const;
};

/// How far a planet is turned in its place so that its teeth fit into those of the sun.
float GetPlanetAngle(const Gear& sun, const Gear& planet, float direction);
/// How far the ring is turned so that it fits around the planets.
float GetRingAngle(const Gear& sun, const Gear& planet, const Gear& ring);
