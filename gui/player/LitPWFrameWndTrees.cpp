/*
 * Registers the commands of the assembly and collaboration trees, and of the window that searches
 * for actors, with the frame. A command pairs an action with an optional state callback that
 * enables or checks its entry. The callbacks read the document, the user's rights or the trees
 * when they are called, so nothing has to be pushed to them after a change. The tree actions hold
 * references into the diapo bar, which must therefore exist before AddTreeCommands runs and
 * outlive its commands.
 */
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "gui/panels/dialogs/LitDlgFindActor.h"
#include "gui/panels/dialogs/LitDlgTreeColumnsSelect.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "gui/panels/trees/LitCollabTreeCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitPWFrameWnd.h"

// The commands of the trees' context menus, and the search in the assembly tree.

void CLitPWFrameWnd::AddTreeCommands() {
    CLitAssemblyTreeCtrl& assembly = m_pDiapoBar->GetAssemblyTree();
    CLitCollabTreeCtrl& collaboration = m_pDiapoBar->GetCollabTree();
    AddCommand(COMMAND_EXPAND_ALL, [&assembly] { assembly.ExpandAll(true); });
    AddCommand(COMMAND_COLLAPSE_ALL, [&assembly] { assembly.ExpandAll(false); });
    AddCommand(COMMAND_EXPAND_COLLABORATION_TREE,
               [&collaboration] { collaboration.ExpandAll(true); });
    AddCommand(COMMAND_COLLAPSE_COLLABORATION_TREE,
               [&collaboration] { collaboration.ExpandAll(false); });

    // Makes a state callback from a getter of the display data manager. The check mark follows the
    // document's setting, not the tree, and is off while there is no document.
    const auto showSetting = [this](bool (CLitKDisplayDataManager::*isOn)() const) {
        return [this, isOn](CLitUICommand& state) {
            const auto* const layout = m_core ? m_core->GetDisplayDataManager() : nullptr;
            state.SetCheck(layout && (layout->*isOn)());
        };
    };
    AddCommand(
        COMMAND_SORT_ALPHABETICALLY, [&assembly] { assembly.ToggleAlphabeticSort(); },
        showSetting(&CLitKDisplayDataManager::GetAlphabeticSort));
    AddCommand(
        COMMAND_SORT_VIEWS, [&assembly] { assembly.ToggleViewsAlphabeticSort(); },
        showSetting(&CLitKDisplayDataManager::GetViewsAlphabeticSort));

    // Off without a document, and also when the scene reports that it has no loadable source.
    const auto canLoad = [this](CLitUICommand& state) {
        const CLitSceneManager* const scene = m_core ? m_core->GetSceneManager() : nullptr;
        state.Enable(scene && !scene->HasNoLoadableSource());
    };
    // Both load commands share one method and one condition; the flag alone tells the head product
    // from the plain one.
    AddCommand(
        COMMAND_LOAD_PRODUCT, [&assembly] { assembly.LoadOnDemand(false); }, canLoad);
    AddCommand(
        COMMAND_LOAD_HEAD_PRODUCT, [&assembly] { assembly.LoadOnDemand(true); }, canLoad);

    AddCommand(
        COMMAND_CONFIGURE_COLUMNS,
        [this, &assembly] {
            // The dialog is modal, so the rows are asked for after it has closed, whatever the
            // answer was.
            CLitDlgAssemblyTreeColumnsSelect(*m_core, this).DoModal();
            // A file of columns also says how the tree is sorted.
            assembly.RequestUpdate(CLitAssemblyTreeCtrl::PENDING_ROWS);
        },
        [this, &assembly](CLitUICommand& state) {
            state.Enable(GetRights() & LIT_RIGHT_TREES);
            state.SetCheck(assembly.IsColumnMode());
        });
    AddCommand(
        COMMAND_SHOW_VISIBLE_ACTORS_ONLY,
        [this] {
            // The flag is flipped directly in the BOM manager, so marking the document as modified
            // and redrawing it are done here.
            m_core->GetBOMManager()->ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY);
            m_core->GetCommandManager()->SetModified(); // of the table on the sheet, too
            m_core->RedrawAll();
        },
        [this](CLitUICommand& state) {
            state.Enable(GetRights() & LIT_RIGHT_BOM);
            state.SetCheck(m_core && m_core->GetBOMManager()->HasFilterFlag(LIT_BOM_VISIBLE_ONLY));
        });
}

void CLitPWFrameWnd::AddSearchCommands() {
    // The callbacks below go through this member when they run, so it is set before they are
    // registered.
    m_pFindActor = new CLitDlgFindActor(this);
    AddObserver(m_pFindActor);
    AddCommand(
        COMMAND_SEARCH_ACTORS, [this] { ToggleWindow(*m_pFindActor); },
        [this](CLitUICommand& state) {
            state.Enable(GetRights() & LIT_RIGHT_TREES);
            // The toolkit no longer calls it hidden once a host has shown the frame again.
            state.SetCheck(m_pFindActor->isVisible());
        });
    // The bit test binds tighter than the logical and: the right to the trees and a search that
    // can go on are both needed.
    const auto canSearch = [this](CLitUICommand& state) {
        state.Enable(GetRights() & LIT_RIGHT_TREES && m_pFindActor->CanSearch());
    };
    AddCommand(
        COMMAND_SEARCH_NEXT_ACTOR, [this] { m_pFindActor->Search(LitActorSearch::Way::NEXT); },
        canSearch);
    AddCommand(
        COMMAND_SEARCH_PREVIOUS_ACTOR,
        [this] { m_pFindActor->Search(LitActorSearch::Way::PREVIOUS); }, canSearch);
}
