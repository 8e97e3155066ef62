#include "engine/selection/LitKSelectionManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"

#include <QPoint>

namespace {

const LitManagerRegistrar<CLitKSelectionManager, CLitIObsSelection> s_selectionManagerRegistrar;

} // namespace

std::optional<sglVec3f> CLitKSelectionManager::UnprojectScreenPoint(const QPoint& pixel) const {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    return viewports ? viewports->ReadPointAtPixel(pixel) : std::nullopt;
}

sglVec3f CLitKSelectionManager::UnprojectOnDragPlane(const QPoint& pixel) const {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    if (!viewports) return m_dragPoint;
    return viewports->GetPointOnViewPlane(pixel, m_dragPoint).value_or(m_dragPoint);
}

void CLitKSelectionManager::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                            const std::set<CLitKAssyGroup*>& groups) {
    if (m_pulsingActors.GetPeriod())
        for (const CLitActor* const actor : actors)
            m_pulsingActors.Remove(actor);
    CLitSelection::ObjectList gone;
    for (const LitRef<CLitModifiable>& object : GetSelection()->GetObjects())
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
            group && groups.contains(group))
            gone.push_back(object.get());
    if (gone.empty()) return;
    LitValue<CLitSelection> rest;
    rest->Assign(*GetSelection());
    *rest -= gone;
    SetSelection(*rest);
}
