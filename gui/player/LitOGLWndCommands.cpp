#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCommandManager.h"
#include "engine/document/LitVornic.h"
#include "engine/storage/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "gui/controls/LitMenu.h"
#include "gui/player/LitOGLWnd.h"

// Commands of the view.

void CLitOGLWnd::AddViewCommands() {
    AddCommand(
        57643, [this] { GetVornic()->GetCommandManager()->Undo(); },
        [this](CLitUICommand& state) {
            state.Enable(GetVornic() && GetVornic()->GetCommandManager()->CanUndo());
        });
    AddCommand(
        57644, [this] { GetVornic()->GetCommandManager()->Redo(); },
        [this](CLitUICommand& state) {
            state.Enable(GetVornic() && GetVornic()->GetCommandManager()->CanRedo());
        });
}

bool CLitOGLWnd::FillViewsMenu(CLitMenu& menu) const {
    const CLitViewportManager* const viewports =
        GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
    if (!viewports) return false;
    LitMenuItems items;
    int command = 53033;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        if (!view->m_bBuiltIn) items.push_back({command, {}});
        ++command;
    }
    menu.AddItems(items);
    return !items.empty();
}
