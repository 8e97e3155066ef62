#include "gui/panels/LitViewListCtrl.h"

#include "engine/document/LitVornic.h"
#include "engine/storage/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "gui/controls/LitFrameWnd.h"

namespace {

/// Shows the first view; the numbers behind it the others.
constexpr int COMMAND_FIRST_VIEW = 53033;

} // namespace

CLitViewListCtrl::CLitViewListCtrl(QWidget* parent) : QListWidget(parent) {
    setFrameShape(QFrame::NoFrame);
    setUniformItemSizes(true);
    const auto show = [this](const QListWidgetItem* item) {
        if (auto* const frame = dynamic_cast<CLitFrameWnd*>(window()))
            frame->GetCommands().Run(item->data(Qt::UserRole).toInt());
    };
    connect(this, &QListWidget::itemClicked, this, show);
    connect(this, &QListWidget::itemActivated, this, show);
}

void CLitViewListCtrl::SetVornic(CLitVornic* core) {
    CLitIObsUIEvent::SetVornic(core);
    Fill();
}

void CLitViewListCtrl::Attach(CLitVornic& core, bool on) {
    CLitViewportManager* const viewports = core.GetViewportManager();
    if (!viewports) return;
    if (on)
        viewports->CLitDispatcher<CLitIObsViewportManager>::AddObserver(this);
    else
        viewports->CLitDispatcher<CLitIObsViewportManager>::RemoveObserver(this);
}

void CLitViewListCtrl::OnViewsChanged(CLitObject*, const CLitFList<CLitView>&, bool) { Fill(); }

void CLitViewListCtrl::OnViewChanged(CLitObject*, const CLitView&) { Fill(); }

void CLitViewListCtrl::Fill() {
    clear();
    const CLitViewportManager* const viewports =
        GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
    if (!viewports) return;
    int command = COMMAND_FIRST_VIEW;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        const int own = command++;
        if (view->m_bBuiltIn || view->m_bUsedByUpdatableCapture) continue;
        auto* const item = new QListWidgetItem(view->GetDisplayName(), this);
        item->setData(Qt::UserRole, own);
    }
}
