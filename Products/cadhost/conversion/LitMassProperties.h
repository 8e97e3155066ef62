#pragma once

#include "platform/CadInterface.h"
#include "sgl/sglVec.h"

class CLitActorMesh;

/// The CAD program measures in metres, documents in millimetres.
inline constexpr double MILLIMETRES_PER_METRE = 1000;

/// Sums of what the CAD program says of bodies, in millimetres and its powers.
struct CLitMassProperties {
    void Add(const platform::cad::MassProperties& body);
    /// Gives the mesh its area, its volume and a frame at the centre of mass, as far as they are
    /// known, and has the document store them.
    void ApplyTo(CLitActorMesh& mesh) const;

    float m_fArea = 0;
    float m_fVolume = 0;
    /// At a density of 1.
    float m_fMass = 0;
    /// Of the centres, each times its body's mass.
    sglVec3f m_centreSum;
};
