#include "gui/panels/LitViewListCtrl.h"

#include "engine/document/LitVornic.h"
#include "engine/storage/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"

namespace {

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
    int place = 0;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        const int own = place++;
        if (view->m_bBuiltIn || view->m_bUsedByUpdatableCapture) continue;
        AddThumbnail(view->GetDisplayName(), view->GetThumbnail(), own);
    }
    setCurrentRow(row);
}

void CLitViewListCtrl::Step(int way) {
    if (count() < 2) return;
    const int from = currentRow() < 0 && way < 0 ? 0 : currentRow();
    OnChosen(item((from + way + count()) % count())->data(Qt::UserRole).toInt());
}

void CLitViewListCtrl::OnChosen(int place) {
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports || std::size_t(place) >= viewports->GetViews().GetCount()) return;
    // The mark doesn't wait for the camera.
    MarkValue(place);
    viewport()->repaint();
    CLitUICommands(viewports->GetCurrentViewport(), GetVornic())
        .ApplyView(*viewports->GetViews()[std::size_t(place)]);
}

void CLitViewListCtrl::OnViewApplied(CLitObject*, const CLitView& applied) {
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports) return;
    int place = 0;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        if (view == &applied) break;
        ++place;
    }
    MarkValue(place);
}
