#include "gui/panels/LitMarkerListCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCmdChangeTimePos.h"
#include "engine/commands/LitCommandManager.h"
#include "engine/document/LitVornic.h"

CLitMarkerListCtrl::CLitMarkerListCtrl(QWidget* parent) : QListWidget(parent) {
    setFrameShape(QFrame::NoFrame);
    const auto show = [this](const QListWidgetItem* item) {
        GoTo(item->data(Qt::UserRole).toInt());
    };
    connect(this, &QListWidget::itemClicked, this, show);
    connect(this, &QListWidget::itemActivated, this, show);
}

void CLitMarkerListCtrl::SetVornic(CLitVornic* core) {
    CLitIObsUIEvent::SetVornic(core);
    Fill();
}

void CLitMarkerListCtrl::Attach(CLitVornic& core, bool on) {
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer) return;
    if (on)
        keyframer->AddObserver(this);
    else
        keyframer->RemoveObserver(this);
}

void CLitMarkerListCtrl::OnMarkersChanged(CLitObject*, const CLitMarkerMap&) { Fill(); }

void CLitMarkerListCtrl::OnMarkerChanged(CLitObject*, const CLitMarker* marker) {
    Highlight(marker);
}

void CLitMarkerListCtrl::OnPlayMarkerChanged(CLitObject*, const CLitMarker* marker) {
    Highlight(marker);
}

void CLitMarkerListCtrl::Fill() {
    clear();
    const CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
    if (!keyframer) return;
    for (const auto& [time, marker] : keyframer->GetMarkers()) {
        auto* const item = new QListWidgetItem(marker->GetLabel(), this);
        item->setData(Qt::UserRole, time);
    }
}

void CLitMarkerListCtrl::GoTo(int time) {
    CLitVornic* const core = GetVornic();
    if (!core || !core->GetKeyframer() || !core->GetCommandManager()) return;
    core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const auto command = LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(core->GetKeyframer()));
    command->SetFrame(time);
    core->GetCommandManager()->PushCommand(command);
}

void CLitMarkerListCtrl::Highlight(const CLitMarker* marker) {
    for (int row = 0; row < count(); ++row)
        if (marker && item(row)->data(Qt::UserRole).toInt() == marker->GetTime())
            return setCurrentRow(row);
    setCurrentRow(-1);
}
