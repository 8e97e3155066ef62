/*
 * Helps script calls find the objects they name and bring the document up to date after a change.
 * Lookups return null when nothing fits. Changes that can be undone go through PushChange, while
 * RefreshPropertyViews serves those made without a command.
 */
#include "Products/activex/scripting/LitScriptObjects.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "platform/Xml.h"

#include <QScopedValueRollback>

CLitActor* FindSolidOf(CLitModifiable* object) {
    // A null object or one that isn't an assembly group fails the cast and gives null.
    auto* const part = dynamic_cast<CLitKAssyGroup*>(object);
    return part ? LitNumberedParts::FindAlike(*part) : nullptr;
}

CLitModifiable* FindEntryObject(const CLitVornic& core, const platform::XmlElement& entry) {
    const CLitObjGlobalServer& server = *core.GetObjGlobalServer();
    const QString ident = entry.attribute("Ident"), name = entry.attribute("Name");
    CLitModifiable* const object = server.FindModifiable(ident);
    // The identifier goes first; the name is tried only if that finds nothing and a name is given.
    return object || name.isEmpty() ? object : server.FindByDisplayName(name);
}

void PublishMoves(const CLitVornic& core) {
    if (CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot()) root->PublishChanges();
}

void PushChange(CLitVornic& core, const LitRef<CLitCommand>& command) {
    core.GetCommandManager()->PushCommand(command);
    core.RedrawAll();
}

void RefreshPropertyViews(CLitVornic& core) {
    CLitKPropertyManager& properties = *core.GetPropertyManager();
    // The flag returns to its former value when the function ends.
    const QScopedValueRollback rebuild(properties.m_bForcedRebuild, true);
    properties.RefreshSelection();
    if (CLitKBOMManager* const bom = core.GetBOMManager()) bom->InvalidateTable();
    core.RedrawAll();
}
