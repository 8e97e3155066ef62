#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/panels/trees/LitCollabTreeCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitPWFrameWnd.h"

// The commands of the trees' context menus.

void CLitPWFrameWnd::AddTreeCommands() {
    CLitAssemblyTreeCtrl& assembly = m_pDiapoBar->GetAssemblyTree();
    CLitCollabTreeCtrl& collaboration = m_pDiapoBar->GetCollabTree();
    AddCommand(COMMAND_EXPAND_ALL, [&assembly] { assembly.ExpandAll(true); });
    AddCommand(COMMAND_COLLAPSE_ALL, [&assembly] { assembly.ExpandAll(false); });
    AddCommand(COMMAND_EXPAND_ALL_2, [&collaboration] { collaboration.ExpandAll(true); });
    AddCommand(COMMAND_COLLAPSE_ALL_2, [&collaboration] { collaboration.ExpandAll(false); });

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

    const auto canLoad = [this](CLitUICommand& state) {
        const CLitSceneManager* const scene = m_core ? m_core->GetSceneManager() : nullptr;
        state.Enable(scene && !scene->HasNoLoadableSource());
    };
    AddCommand(
        COMMAND_LOAD_PRODUCT, [&assembly] { assembly.LoadOnDemand(false); }, canLoad);
    AddCommand(
        COMMAND_LOAD_HEAD_PRODUCT, [&assembly] { assembly.LoadOnDemand(true); }, canLoad);
}
