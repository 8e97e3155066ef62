/*
 * Gives the visible meshes new hatch properties in bulk, with random line counts or with angles
 * that follow from mesh size. Both methods gather one change per mesh in a single command and
 * apply it once.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropNumerical.h"

#include <random>

namespace {

/// Sets a property of every visible mesh to `valueOf(mesh)`.
template <class Value>
void HatchVisibleMeshes(CLitVornic& core, QStringView key, Value valueOf) {
    const auto command = LitMake<CLitKCmdChangePropertyMap>(&core);
    for (CLitActor* const actor :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_VISIBLE)) {
        if (!actor->IsMesh()) continue;
        const auto property = LitMake<CLitPropNumerical<std::uint32_t>>(key);
        property->SetValue(valueOf(*actor));
        property->SetChanged(true);
        command->GetMap().SetProperty(actor, property);
    }
    command->Apply();
}

} // namespace

void CLitCuttingPlane::InitHatchSpacing(CLitPropAction* property) {
    if (!property || !property->GetValue() || !GetScene()) return;
    // The generator lives on between calls, so a repeated call gives other counts; it starts from
    // the default seed in each run.
    static std::mt19937 s_random;
    std::uniform_int_distribution<std::uint32_t> density(3, 300);
    HatchVisibleMeshes(*m_pVornic, u"Actor.Hatch.Plane",
                       [&](CLitActor&) { return density(s_random); });
}

void CLitCuttingPlane::InitHatchAngles(CLitPropNumerical<std::uint32_t>* property) {
    if (!property) return;
    // Stored before the checks below, so the factor is kept even where no mesh is changed.
    m_nHatchAngleFactor = property->GetValue();
    // Views and files have the angles of the meshes themselves.
    if (!GetScene() || !LitIsEditing(*m_pVornic)) return;
    const double size = m_pVornic->GetViewportManager()->ComputeSceneBox().GetDiagonal();
    // In a scene with diagonal 200, a mesh with diagonal 50 has share 90, and factor 5 gives 450 %
    // 360 = 90. A mesh as large as the scene wraps to 0.
    HatchVisibleMeshes(*m_pVornic, u"Actor.Hatch.Angle", [&](CLitActor& mesh) {
        const double share = size > 0 ? mesh.GetWorldBound().GetDiagonal() * 360.0 / size : 0;
        return std::uint32_t(std::fmod(share, 360)) * m_nHatchAngleFactor % 360;
    });
}
