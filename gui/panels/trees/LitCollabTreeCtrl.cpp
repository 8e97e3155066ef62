/*
 * Marks the row of the active coordinate system with a suffix and bold type, and leaves the rest
 * to the selection groups tree. The displayed text is built on the text for editing, which lacks
 * the suffix.
 */
#include "gui/panels/trees/LitCollabTreeCtrl.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitKSelectionManager.h"
#include "platform/Texts.h"

static constexpr int COLLABORATION_TREE_MENU = 13031;
static constexpr int TEXT_CURRENT_CS = 14241;

CLitCollabTreeCtrl::CLitCollabTreeCtrl(QWidget* parent) : CLitSelectionGroupsTreeCtrl(parent) {
    SetContextMenu(COLLABORATION_TREE_MENU);
}

// False without a document. Rows that stand for no group are ruled out before the objects are
// compared, so a row without an object can't match a missing active system.
bool CLitCollabTreeCtrl::IsActiveCS(const LitTreeRow& row) const {
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    return scene && row.GetGroup() && row.GetObject() == scene->GetActiveCSObject();
}

QString CLitCollabTreeCtrl::GetItemText(const LitTreeRow& row) const {
    const QString name = GetEditText(row);
    return IsActiveCS(row) ? name + u' ' + platform::text(TEXT_CURRENT_CS) : name;
}

// Calls the base class directly: the overridden GetItemText would add the suffix, which would then
// be taken into the name on renaming.
QString CLitCollabTreeCtrl::GetEditText(const LitTreeRow& row) const {
    return CLitSelectionGroupsTreeCtrl::GetItemText(row);
}

bool CLitCollabTreeCtrl::IsItemBold(const LitTreeRow& row) const {
    return IsActiveCS(row) || CLitSelectionGroupsTreeCtrl::IsItemBold(row);
}

bool CLitCollabTreeCtrl::IsWorthScrollingTo(CLitKAssyGroup& group) const {
    return group.IsSpecialActor();
}
