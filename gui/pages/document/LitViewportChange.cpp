#include "gui/pages/document/LitViewportChange.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"

void LitViewportChange::Push(CLitVornic& core) const {
    if (!m_values->GetCount()) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    for (const auto& viewport : core.GetViewportManager()->GetViewports())
        command->GetMap().SetObjectSet(viewport.get(), LitClone(*m_values));
    core.GetCommandManager()->PushCommand(command);
}

void KeepGroundSetting(const CLitVornic& core, QStringView key) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    CLitActorGround* const ground = core.GetSceneManager()->GetEnvironmentActor();
    if (!ground) return;
    ground->AddNeutralProperty(id);
    if (!ground->GetTrack(id)) return;
    // Its keys would bring back the former value.
    const LitRef<CLitProperty> value = ground->GetPropertyById(id);
    value->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    command->GetMap().SetProperty(ground, value);
    core.GetCommandManager()->PushCommand(command);
}
