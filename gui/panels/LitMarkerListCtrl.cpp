#include "gui/panels/LitMarkerListCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitVornic.h"

#include <QKeyEvent>
#include <QScrollBar>

namespace {

constexpr int CONTEXT_MENU = 13041;

} // namespace

CLitMarkerListCtrl::CLitMarkerListCtrl(QWidget* parent) : CLitThumbnailListCtrl(parent) {
    SetContextMenu(CONTEXT_MENU);
    SetFrameStyle(FrameStyle::FilmStrip);
    setWrapping(false);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

QSize CLitMarkerListCtrl::sizeHint() const {
    return {400, GetItemSize().height() + horizontalScrollBar()->sizeHint().height() + 2};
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

void CLitMarkerListCtrl::Fill() {
    clear();
    const CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
    if (!keyframer) return;
    for (const auto& [time, marker] : keyframer->GetMarkers())
        AddThumbnail(marker->GetLabel(), marker->GetThumbnail(), time);
    Mark(keyframer->GetMarkerAtOrBefore(std::int32_t(keyframer->GetTime())));
}

void CLitMarkerListCtrl::OnChosen(int frame) {
    CLitVornic* const core = GetVornic();
    if (!core || !core->GetKeyframer() || !core->GetCommandManager()) return;
    core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const auto command = LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(core->GetKeyframer()));
    command->SetFrame(frame);
    core->GetCommandManager()->PushCommand(command);
}

void CLitMarkerListCtrl::keyReleaseEvent(QKeyEvent* event) {
    CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
    if (!keyframer || event->key() != Qt::Key_Space || event->isAutoRepeat())
        return CLitThumbnailListCtrl::keyReleaseEvent(event);
    if (keyframer->IsRunning()) return keyframer->Stop();
    GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    keyframer->Play(true);
}

void CLitMarkerListCtrl::Mark(const CLitMarker* marker) {
    MarkValue(marker ? marker->GetTime() : -1);
}
