/*
 * Builds the gizmos for the selected groups and keeps track of the one that is manipulated.
 * RefreshSelection clears the old gizmos and asks the constraint server for new ones; without a
 * server the list stays empty. SetManipulator also tells the property manager whether to show the
 * gizmo or the selection.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewport.h"

// The gizmos of the selection.

CLitGizmoFactory* CLitKSelectionManager::GetConstraintServer() const {
    return m_interaction->m_constraintServer.get();
}

void CLitKSelectionManager::SetConstraintServer(CLitGizmoFactory* factory) {
    if (factory == GetConstraintServer()) return;
    m_interaction->m_constraintServer = factory;
    RefreshSelection();
    RedrawAll(LIT_REDRAW_FULL);
}

bool CLitKSelectionManager::RefreshSelection() {
    // True when a manipulator was set before the clearing, which is what the caller gets back.
    const bool wasDragging = ClearGizmos();
    if (CLitGizmoFactory* const factory = GetConstraintServer())
        for (const LitRef<CLitGizmo>& gizmo : factory->CreateForSelection(GetSeenGroups()))
            AppendGizmo(gizmo.get());
    return wasDragging;
}

std::vector<CLitGizmo*> CLitKSelectionManager::GetGizmos() const {
    std::vector<CLitGizmo*> gizmos;
    for (const LitRef<CLitGizmo>& gizmo : m_interaction->m_gizmos)
        gizmos.push_back(gizmo.get());
    return gizmos;
}

void CLitKSelectionManager::AppendGizmo(CLitGizmo* gizmo) {
    if (gizmo) m_interaction->m_gizmos.emplace_back(gizmo);
}

void CLitKSelectionManager::RemoveGizmo(CLitGizmo* gizmo) {
    std::erase(m_interaction->m_gizmos, gizmo);
}

bool CLitKSelectionManager::ClearGizmos() {
    // The hover holds a reference of its own, so without this a gizmo would stay the active sensor
    // after the list is cleared.
    if (IsGizmoSensor(GetActiveSensor())) m_interaction->m_hover = {};
    m_interaction->m_gizmos.clear();
    return SetManipulator(nullptr);
}

CLitBBox CLitKSelectionManager::GetGizmosBound(CLitDC& dc) const {
    CLitBBox bound;
    for (CLitGizmo* const gizmo : GetGizmos()) {
        gizmo->UpdateScreenScale(&dc);
        bound.Merge(gizmo->GetTransformedBound());
    }
    return bound;
}

CLitGizmo* CLitKSelectionManager::GetManipulator() const {
    return m_interaction->m_manipulator.get();
}

bool CLitKSelectionManager::SetManipulator(CLitGizmo* gizmo) {
    // The reference keeps the former gizmo alive through CancelDrag, and the member already holds
    // the new one by then. Setting the same gizmo again doesn't cancel its drag.
    const LitRef<CLitGizmo> former = std::exchange(m_interaction->m_manipulator, gizmo);
    const bool replaced = bool(former);
    if (former && former != gizmo) former->CancelDrag();
    CLitKPropertyManager* const properties = m_pVornic ? m_pVornic->GetPropertyManager() : nullptr;
    if (!properties) return replaced;
    if (gizmo) {
        const auto shown = LitMake<CLitSelection>();
        shown->Add(gizmo);
        properties->OnSelectionChanged(this, shown.get());
    } else if (replaced) {
        // With no gizmo left the properties go back to the selection, but not if there was no
        // manipulator before.
        properties->OnSelectionChanged(this, GetSelection());
    }
    return replaced;
}
