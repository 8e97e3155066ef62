/*
 * Applies the property changes of a drag, then asks the kinematics for a rebuild and refreshes the
 * selection, each only where the core has such a manager.
 */
#include "engine/commands/edit/LitKCmdKineUpdate.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"

CLitKCmdKineUpdate::CLitKCmdKineUpdate(CLitVornic* core)
    : CLitKCmdChangePropertyMap(core), m_pVornic(core) {}

bool CLitKCmdKineUpdate::Apply() {
    // A failed change leaves both managers alone.
    if (!CLitKCmdChangePropertyMap::Apply()) return false;
    if (CLitKinematicManager* manager = m_pVornic->GetKinematicManager()) manager->RequestRebuild();
    if (CLitKSelectionManager* selection = m_pVornic->GetSelectionManager())
        selection->RefreshSelection();
    return true;
}
