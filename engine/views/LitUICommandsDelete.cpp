#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

/// The viewports that look through one of the cameras get their own back; null when none does.
LitRef<CLitCommand> LeaveCameras(const CLitVornic& core, const std::vector<CLitAssyNode*>& gone) {
    static const std::int32_t s_camera =
        CLitPropIDServer::Instance().GetID(u"Viewport.CameraToSeeInterface");
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    for (CLitAssyNode* const node : gone) {
        const auto* const camera = dynamic_cast<const CLitCameraActor*>(node);
        if (!camera) continue;
        for (const auto& viewport : core.GetViewportManager()->GetViewports()) {
            const LitRef<CLitProperty> value = viewport->GetPropertyById(s_camera);
            auto* const used = dynamic_cast<CLitPropEnum*>(value.get());
            if (!used || std::int32_t(used->GetValue()) != camera->GetCameraId()) continue;
            used->SetValue(0);
            used->SetChanged(true);
            command->GetMap().SetProperty(viewport.get(), value);
        }
    }
    return command->GetMap().IsEmpty() ? nullptr : LitRef<CLitCommand>(command);
}

} // namespace

void CLitUICommands::DeleteActors(const std::vector<CLitActor*>& actors) {
    CLitCommandManager* const history = m_pCore ? m_pCore->GetCommandManager() : nullptr;
    CLitViewportManager* const viewports = m_pCore ? m_pCore->GetViewportManager() : nullptr;
    if (!history || !viewports || actors.empty()) return;
    const auto hide = LitMake<CLitCmdChangeVisibility>(viewports);
    std::vector<CLitAssyNode*> gone;
    const CLitSelection& selected = *m_pCore->GetSelectionManager()->GetSelection();
    LitValue<CLitSelection> selection;
    selection->Assign(selected);
    bool isHiding = false;
    for (CLitActor* const actor : actors) {
        const bool isFixture = actor->Is2dArea() || actor->IsBomVectorImage();
        if (!isFixture && actor->CanRemove()) {
            gone.push_back(actor);
            continue;
        }
        hide->SetActorVisibility(actor, LIT_MODE_HIDDEN);
        if (isFixture) selection->Remove(actor);
        isHiding = true;
    }

    const auto removal = LitMake<CLitCmdChangeActors>(m_pCore);
    removal->RemoveActors(gone);
    const auto command = LitMake<CLitCmdComposite>();
    if (selection->GetCount() != selected.GetCount()) {
        // First: what is removed leaves the selection by itself.
        const auto select = LitMake<CLitCmdChangeSelection>(m_pCore->GetSelectionManager(),
                                                            m_pCore->GetObjGlobalServer());
        select->SetSelection(*selection);
        command->AddCommand(select);
    }
    if (!removal->IsEmpty()) {
        command->AddCommand(LeaveCameras(*m_pCore, gone));
        command->AddCommand(removal);
    }
    if (isHiding) command->AddCommand(hide);
    if (command->GetCommands().empty()) return;
    history->PushCommand(command);
    viewports->RedrawAll(LIT_REDRAW_FULL);
}
