#include "Products/activex/scripting/LitScriptObjects.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"

void PublishMoves(const CLitVornic& core) {
    if (CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot()) root->PublishChanges();
}

void PushChange(CLitVornic& core, const LitRef<CLitCommand>& command) {
    core.GetCommandManager()->PushCommand(command);
    core.RedrawAll();
}
