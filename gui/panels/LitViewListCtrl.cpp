#include "gui/panels/LitViewListCtrl.h"

#include "engine/document/LitVornic.h"
#include "engine/storage/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "gui/controls/LitFrameWnd.h"

namespace {

/// Shows the first view; the numbers behind it the others.
constexpr int COMMAND_FIRST_VIEW = 53033;
constexpr int CONTEXT_MENU = 13040;

CLitViewportManager* GetViewports(const CLitVornic* core) {
    return core ? core->GetViewportManager() : nullptr;
}

} // namespace

CLitViewListCtrl::CLitViewListCtrl(QWidget* parent) : CLitThumbnailListCtrl(parent) {
    SetContextMenu(CONTEXT_MENU);
}

void CLitViewListCtrl::SetVornic(CLitVornic* core) {
    CLitIObsUIEvent::SetVornic(core);
    Fill();
}

void CLitViewListCtrl::Attach(CLitVornic& core, bool on) {
    CLitDispatcher<CLitIObsViewportManager>* const viewports = GetViewports(&core);
    if (!viewports) return;
    if (on)
        viewports->AddObserver(this);
    else
        viewports->RemoveObserver(this);
}

void CLitViewListCtrl::Fill() {
    const int row = currentRow();
    clear();
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports) return;
    int command = COMMAND_FIRST_VIEW;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        const int own = command++;
        if (view->m_bBuiltIn || view->m_bUsedByUpdatableCapture) continue;
        AddThumbnail(view->GetDisplayName(), view->GetThumbnail(), own);
    }
    setCurrentRow(row);
}

void CLitViewListCtrl::Step(int way) {
    const int row = currentRow() + way;
    if (row < 0 || row >= count()) return;
    setCurrentRow(row);
    OnChosen(item(row)->data(Qt::UserRole).toInt());
}

void CLitViewListCtrl::OnChosen(int command) {
    if (auto* const frame = dynamic_cast<CLitFrameWnd*>(window()))
        frame->GetCommands().Run(command);
}

void CLitViewListCtrl::OnViewApplied(CLitObject*, const CLitView& applied) {
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports) return;
    int command = COMMAND_FIRST_VIEW;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        if (view == &applied) return MarkValue(command);
        ++command;
    }
}
