/*
 * Asks the document's visible grids, one after another, to catch a point, and switches their
 * markers. Both go through GetCandidates, which gathers the grids anew for each call, so a grid
 * that was hidden meanwhile takes no part.
 */
#include "engine/document/managers/LitSnapManager.h"

#include "engine/document/core/LitISnapGrid.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitDC.h"

static const LitManagerRegistrar<CLitSnapManager> s_snapManagerRegistrar;

std::vector<CLitISnapGrid*> CLitSnapManager::GetCandidates() const {
    std::vector<CLitISnapGrid*> grids;
    // An empty list makes Snap and ShowSnapMarkers answer false, so callers need no check of their
    // own for the mode.
    if (!m_pVornic || !m_pVornic->IsAuthoringMode() || !m_pVornic->GetSceneManager()) return grids;
    for (CLitActor* actor : m_pVornic->GetSceneManager()->GetGrids())
        if (auto* grid = dynamic_cast<CLitISnapGrid*>(actor); grid && actor->IsVisible())
            grids.push_back(grid);
    return grids;
}

bool CLitSnapManager::ShowSnapMarkers(bool on) {
    const std::vector<CLitISnapGrid*> grids = GetCandidates();
    for (CLitISnapGrid* grid : grids)
        grid->SetSnapReticule(on);
    return !grids.empty();
}

bool CLitSnapManager::Snap(const QPoint& position, const sglVec3f& reference, CLitDC* dc,
                           CLitIntersectResult& result, bool in3D) {
    // The first grid that catches the point wins, in the scene manager's order, even if a later
    // one has a nearer node.
    for (CLitISnapGrid* grid : GetCandidates()) {
        const bool snapped =
            in3D ? grid->SnapPointToNode(reference, result)
                 : grid->SnapCursorToNode(position, result, dc ? dc->GetViewport() : nullptr);
        if (!snapped) continue;
        grid->SetSnappedPoint(result.m_vNearestVertex);
        return true;
    }
    return false;
}

void CLitSnapManager::EndSnap() {
    m_bConfirmed = false;
    ShowSnapMarkers(false);
}
