#include "engine/selection/LitKSelectionManager.h"

#include "engine/document/LitManagerRegistrar.h"

#include <QPoint>

namespace {

const LitManagerRegistrar<CLitKSelectionManager, CLitIObsSelection> s_registrar;

} // namespace

std::optional<sglVec3f> CLitKSelectionManager::UnprojectScreenPoint(const QPoint& pixel) const {
    const CLitIViewports* const viewports = m_pVornic ? m_pVornic->GetViewports() : nullptr;
    return viewports ? viewports->ReadPointAtPixel(pixel) : std::nullopt;
}

sglVec3f CLitKSelectionManager::UnprojectOnDragPlane(const QPoint& pixel) const {
    const CLitIViewports* const viewports = m_pVornic ? m_pVornic->GetViewports() : nullptr;
    if (!viewports) return m_dragPoint;
    return viewports->GetPointOnViewPlane(pixel, m_dragPoint).value_or(m_dragPoint);
}
