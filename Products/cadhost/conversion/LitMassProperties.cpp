/*
 * Sums up area, volume, mass and centre over the bodies of a mesh, one Add for each body, and then
 * writes the totals to the mesh with ApplyTo.
 */
#include "Products/cadhost/conversion/LitMassProperties.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "Fennix/property/LitPropIDServer.h"

void CLitMassProperties::Add(const platform::cad::MassProperties& body) {
    constexpr double SCALE = MILLIMETRES_PER_METRE;
    // Areas grow with the square of the scale and volumes with its cube: 1 square metre is
    // 1,000,000 square millimetres.
    m_fArea += float(body.area * SCALE * SCALE);
    m_fVolume += float(body.volume * SCALE * SCALE * SCALE);
    m_fMass += float(body.mass);
    const auto& [x, y, z] = body.centre;
    m_centreSum += sglVec3f(sglVec3d{x, y, z} * (SCALE * body.mass));
}

void CLitMassProperties::ApplyTo(CLitActorMesh& mesh) const {
    const auto store = [&](QStringView name) {
        mesh.AddNeutralProperty(CLitPropIDServer::Instance().GetID(name));
    };
    if (m_fArea > 0) {
        mesh.StoreArea(m_fArea);
        store(u"Actor.Prop.Area");
    }
    if (m_fVolume > 0) {
        mesh.StoreVolume(m_fVolume);
        store(u"Actor.Prop.Volume");
    }
    if (m_fMass > 0) {
        CLitFrame frame;
        // The weighted sum becomes the common centre: masses 1 at x = 0 and 3 at x = 0.1 m give
        // 300 / 4 = 75 mm. The test above keeps the division from zero.
        frame.SetOrigin(m_centreSum / m_fMass);
        const auto axes = LitMake<CLitPropFrame>(u"Actor.InertiaAxes");
        axes->SetValue(frame);
        mesh.SetInertiaAxes(axes.get());
        store(u"Actor.InertiaAxes");
    }
}
