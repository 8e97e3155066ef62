/*
 * Shows the animation's markers as a film strip whose rows carry the marker's frame as their
 * value. Changes of the markers arrive through the observer methods and lead to Fill, which either
 * refreshes pictures or rebuilds the rows; changes of the present marker or of the mode only move
 * the mark or enable the list. In the other direction, choosing and renaming go through commands,
 * while a double-click and the space bar drive the keyframer directly.
 */
#include "gui/panels/LitMarkerListCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeMarkers.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "platform/Texts.h"

#include <QHelpEvent>
#include <QKeyEvent>
#include <QScrollBar>
#include <QToolTip>

#include <algorithm>

namespace {

constexpr int CONTEXT_MENU = 13041, TEXT_VIEW_IS_SHOWN = 70049;

} // namespace

CLitMarkerListCtrl::CLitMarkerListCtrl(QWidget* parent) : CLitThumbnailListCtrl(parent) {
    // As time runs on the timeline.
    setLayoutDirection(Qt::LeftToRight);
    SetContextMenu(CONTEXT_MENU);
    SetFrameStyle(FrameStyle::FilmStrip);
    EnableRenaming();
    setWrapping(false);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

QSize CLitMarkerListCtrl::sizeHint() const {
    // The height of the horizontal scroll bar is included, so that it does not cover part of the
    // only row when it appears.
    return {400, GetItemSize().height() + horizontalScrollBar()->sizeHint().height() + 2};
}

void CLitMarkerListCtrl::SetVornic(CLitVornic* core) {
    CLitIObsUIEvent::SetVornic(core);
    // Emptied first, so that Fill cannot take the former document's rows for the new one's when
    // times and labels happen to agree.
    clear();
    Fill();
}

void CLitMarkerListCtrl::Attach(CLitVornic& core, bool on) {
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    // Without a keyframer the core isn't observed either, both when attaching and when detaching,
    // so the two calls stay in balance.
    if (!keyframer) return;
    if (on) {
        keyframer->AddObserver(this);
        // The list is an observer in several ways; the cast names the base that the core has to
        // call.
        core.AddObserver(static_cast<CLitIObsVornic*>(this));
    } else {
        keyframer->RemoveObserver(this);
        core.RemoveObserver(static_cast<CLitIObsVornic*>(this));
    }
}

CLitKKeyframer* CLitMarkerListCtrl::GetKeyframer() const {
    return GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
}

void CLitMarkerListCtrl::FollowMode() { setEnabled(GetVornic() && GetVornic()->IsAnimationMode()); }

bool CLitMarkerListCtrl::ShowsMarkers(const CLitMarkerMap& markers) const {
    int row = 0;
    // The count is compared first, which guarantees that item(row) exists for every marker in the
    // walk. The row moves on only after its label has been read.
    return std::size_t(count()) == markers.size() &&
           std::ranges::all_of(markers, [&](const auto& marker) {
               const QString shown = item(row)->text();
               return GetValue(row++) == marker.first && marker.second->GetLabel() == shown;
           });
}

void CLitMarkerListCtrl::Fill() {
    // A postponed call does nothing now; the whole of Fill runs again later and reads the markers
    // as they are then.
    if (PostponeFill([this] { Fill(); })) return;
    const CLitKKeyframer* const keyframer = GetKeyframer();
    // Pictures that arrive one by one leave the list where the user has scrolled it to, and the
    // former ones of other markers until theirs come.
    if (keyframer && count() > 0 && ShowsMarkers(keyframer->GetMarkers())) {
        int row = 0;
        for (const auto& [time, marker] : keyframer->GetMarkers()) {
            // A marker without a picture yet keeps the one its row has.
            if (marker->GetThumbnail()) SetPicture(row, marker->GetThumbnail());
            ++row;
        }
        return;
    }
    clear();
    FollowMode();
    if (!keyframer) return;
    for (const auto& [time, marker] : keyframer->GetMarkers())
        AddThumbnail(marker->GetLabel(), marker->GetThumbnail(), time);
    // Between two markers the earlier one is marked: with markers at 0, 50 and 100, time 70 marks
    // the one at 50.
    Mark(keyframer->GetMarkerAtOrBefore(std::int32_t(keyframer->GetTime())));
}

bool CLitMarkerListCtrl::viewportEvent(QEvent* event) {
    // Only a disabled list with rows explains itself; an enabled or empty one keeps the usual
    // tooltips.
    if (event->type() != QEvent::ToolTip || isEnabled() || count() == 0)
        return CLitThumbnailListCtrl::viewportEvent(event);
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                       platform::text(TEXT_VIEW_IS_SHOWN), this);
    return true;
}

void CLitMarkerListCtrl::OnChosen(int frame) {
    const CLitVornic* const core = GetVornic();
    if (!core || !core->GetKeyframer()) return;
    // What is being typed belongs to the present time.
    if (CLitITextEditing* const text = core->GetSelectionManager()->GetTextEditing())
        text->ValidateTextEdit();
    const auto command = LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(core->GetKeyframer()));
    command->SetFrame(frame);
    command->Push();
}

void CLitMarkerListCtrl::OnDoubleClicked(int row) {
    CLitKKeyframer* const keyframer = GetKeyframer();
    if (!keyframer || row < 0) return;
    keyframer->SetTimePos(float(GetValue(row)), this, true);
    keyframer->Start(true);
}

QString CLitMarkerListCtrl::OnRenamed(int frame, const QString& label) {
    CLitKKeyframer* const keyframer = GetKeyframer();
    const CLitMarker* const marker = keyframer ? keyframer->FindMarker(frame) : nullptr;
    if (!marker) return label;
    const auto command = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(keyframer));
    command->RenameMarker(marker, label);
    if (!command->IsEmpty()) GetVornic()->GetCommandManager()->PushCommand(command);
    // Returns the label that the marker has after the command, which need not be the typed one.
    // The marker is looked up by its frame again, so nothing depends on the earlier pointer
    // outliving the command.
    return keyframer->FindMarker(frame)->GetLabel();
}

void CLitMarkerListCtrl::keyPressEvent(QKeyEvent* event) {
    const int former = currentRow();
    // The base class moves the current row, so the row is compared before and after. A key that
    // leaves it where it was does not set the time again.
    CLitThumbnailListCtrl::keyPressEvent(event);
    if (currentRow() >= 0 && currentRow() != former) OnChosen(GetValue(currentRow()));
}

void CLitMarkerListCtrl::keyReleaseEvent(QKeyEvent* event) {
    CLitKKeyframer* const keyframer = GetKeyframer();
    // A held key repeats its release events, which would start and stop in turn. While a name is
    // edited, the space belongs to the text.
    if (!keyframer || event->key() != Qt::Key_Space || event->isAutoRepeat() ||
        state() == EditingState || m_bKeyInName)
        return CLitThumbnailListCtrl::keyReleaseEvent(event);
    if (keyframer->IsRunning()) return keyframer->Stop();
    // The animation mode comes first, as the document may be showing a view when the playing
    // starts.
    GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    keyframer->StartAgain(true);
}

void CLitMarkerListCtrl::Mark(const CLitMarker* marker) {
    // Rows are found by time, and -1 stands for no marker.
    MarkValue(marker ? marker->GetTime() : -1);
}
