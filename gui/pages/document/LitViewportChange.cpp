/*
 * Collects property values and hands them to the command manager as one property-map command,
 * either for the viewports or for the ground. A page calls Set for each value and then Push, which
 * does nothing if no value was set. The ground's values first pass through its settings object,
 * which serves as a converter. Rebuilding the outlines is separate and pushes no command.
 */
#include "gui/pages/document/LitViewportChange.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/controls/sheets/LitPropertyValue.h"

void LitViewportChange::Push(CLitVornic& core) const {
    if (!m_values->GetCount()) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    // Each viewport gets its own clone, so no two entries of the map share one set.
    for (const auto& viewport : core.GetViewportManager()->GetViewports())
        command->GetMap().SetObjectSet(viewport.get(), LitClone(*m_values));
    core.GetCommandManager()->PushCommand(command);
}

void LitGroundChange::Set(QStringView key, const CLitPropertySet& from) {
    CLitActorGround* const ground = m_core.GetSceneManager()->GetEnvironmentActor();
    if (!ground) return;
    // Some of the properties count in other units than the settings: the ground converts them.
    CLitGroundPropertySet& settings = ground->GetSettings();
    CLitProperty* const setting = settings.FindPropertyByName(key);
    // The wanted value stands in the settings only while the ground derives its own property from
    // them. The former value has to be read before that and put back after, so that the change is
    // left to the command.
    const QVariant former = GetPageValue(setting);
    const QVariant wanted = GetPageValue(from.FindPropertyByName(key));
    SetPageValue(setting, wanted);
    const LitRef<CLitProperty> value =
        ground->GetPropertyById(CLitPropIDServer::Instance().GetID(key));
    SetPageValue(setting, former);
    // The automatic fit reads as off while it has nothing to fit, and hides a given size.
    if (wanted.typeId() == QMetaType::Bool || key == u"Ground.Diameter")
        SetPageValue(value.get(), wanted);
    value->SetChanged(true);
    m_values->SetProperty(value);
}

void LitGroundChange::Push() const {
    if (!m_values->GetCount()) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
    command->GetMap().SetObjectSet(m_core.GetSceneManager()->GetEnvironmentActor(), m_values);
    m_core.GetCommandManager()->PushCommand(command);
}

void RebuildOutlines(const CLitVornic& core) {
    CLitViewport* const viewport = core.GetCurrentViewport();
    const bool shown = core.GetViewportManager()->AreMeshOutlinesShown();
    // The renderer has its outlines off while they are rebuilt. If they weren't shown, it isn't
    // touched at all.
    if (shown) viewport->GetRenderer().SetMeshOutlines(false);
    core.GetSceneManager()->RebuildOutlines();
    if (shown) viewport->GetRenderer().SetMeshOutlines(true);
}
