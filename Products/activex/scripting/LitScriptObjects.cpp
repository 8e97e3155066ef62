#include "Products/activex/scripting/LitScriptObjects.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"

#include <QScopedValueRollback>

void PublishMoves(const CLitVornic& core) {
    if (CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot()) root->PublishChanges();
}

void PushChange(CLitVornic& core, const LitRef<CLitCommand>& command) {
    core.GetCommandManager()->PushCommand(command);
    core.RedrawAll();
}

void RefreshPropertyViews(CLitVornic& core) {
    CLitKPropertyManager& properties = *core.GetPropertyManager();
    const QScopedValueRollback rebuild(properties.m_bForcedRebuild, true);
    properties.RefreshSelection();
    if (CLitKBOMManager* const bom = core.GetBOMManager()) bom->InvalidateTable();
    core.RedrawAll();
}
