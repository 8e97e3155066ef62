/*
 * Sorts the given objects into those that can be removed and those that are only hidden, and
 * gathers both in one composite command, so that a single undo brings everything back. The steps
 * go in as selection, removal, hiding; the composite is then pushed to the history and all
 * viewports are redrawn.
 */
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitRemoval.h"
#include "engine/views/LitUICommands.h"

void CLitUICommands::DeleteActors(const std::vector<CLitKAssyGroup*>& objects) {
    CLitCommandManager* const history = m_pCore ? m_pCore->GetCommandManager() : nullptr;
    CLitViewportManager* const viewports = m_pCore ? m_pCore->GetViewportManager() : nullptr;
    if (!history || !viewports || objects.empty()) return;
    const auto hide = LitMake<CLitCmdChangeVisibility>(viewports);
    std::vector<CLitAssyNode*> gone;
    const CLitSelection& selected = *m_pCore->GetSelectionManager()->GetSelection();
    LitValue<CLitSelection> selection;
    // A working copy: fixtures are taken out of it below, and its count is then compared with that
    // of the current selection.
    selection->Assign(selected);
    bool isHiding = false;
    for (CLitKAssyGroup* const object : objects) {
        if (object->AsRoot() && !object->GetParent()) continue;
        const bool isFixture = object->Is2dArea() || object->IsBomVectorImage();
        if (!isFixture && object->CanRemove()) {
            gone.push_back(object);
            continue;
        }
        // Fixtures end up here, and so do objects that CanRemove refuses. The latter stay selected
        // although they are hidden.
        hide->SetBranchVisibility(std::vector{object}, LIT_MODE_HIDDEN, !object->IsActor());
        if (isFixture) selection->Remove(object);
        isHiding = true;
    }

    const auto command = LitMake<CLitCmdComposite>();
    // The counts differ only if a selected fixture was dropped: with three objects selected, one
    // of them a 2D area, it is 2 against 3. If the area alone was selected, the copy is empty and
    // the main viewport takes its place.
    if (selection->GetCount() != selected.GetCount()) {
        // First: what is removed leaves the selection by itself.
        const auto select = LitMake<CLitCmdChangeSelection>(m_pCore->GetSelectionManager(),
                                                            m_pCore->GetObjGlobalServer());
        if (selection->IsEmpty()) selection->Add(m_pCore->GetMainViewport());
        select->SetSelection(*selection);
        command->AddCommand(select);
    }
    LitAddRemoval(*command, *m_pCore, gone);
    if (isHiding) command->AddCommand(hide);
    // Without this an empty composite would become an undo step that does nothing.
    if (command->GetCommands().empty()) return;
    history->PushCommand(command);
    viewports->RedrawAll(LIT_REDRAW_FULL);
}
