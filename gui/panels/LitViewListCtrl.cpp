/*
 * Lists the document's views as thumbnails and plays them one after another. Each row keeps the
 * identifier of its view, through which rows and views find each other after every rebuild by
 * Fill. Choosing a row applies its view, and the viewport manager's notification then marks
 * whichever view is really shown. Playing is a loop of a single-shot timer and PlayNext, which
 * ends through StopViews; updating, renaming and deleting go through commands on the viewport
 * manager.
 */
#include "gui/panels/LitViewListCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "platform/Input.h"
#include "platform/Texts.h"

#include <QCoreApplication>
#include <QHash>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStatusBar>

#include <algorithm>

namespace {

constexpr int VIEWS_MENU = 13040, TEXT_LEFT_CHANGES = 70018;
/// Of an item: the identifier of its view, which stays when the view is renamed or updated.
constexpr int VIEW_IDENT_ROLE = Qt::UserRole + 1;

CLitViewportManager* GetViewports(const CLitVornic* core) {
    return core ? core->GetViewportManager() : nullptr;
}

} // namespace

/// Stops the playing, wherever in the player the key is pressed.
class CLitViewListCtrl::EscapeWatch : public QObject {
public:
    explicit EscapeWatch(CLitViewListCtrl& list) : m_list(list) {}

    bool eventFilter(QObject* receiver, QEvent* event) override {
        // Qt sends ShortcutOverride before KeyPress. Accepting the first keeps Escape from
        // triggering a shortcut, so that it arrives as the key press that stops the playing.
        const bool isKey =
            event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        if (!isKey || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape) return false;
        const CLitFrameWnd* const frame = CLitFrameWnd::FindAbove(&m_list);
        // Escape meant for another window is passed on, since the filter sits on the application
        // and sees the events of all its windows.
        if (frame && !platform::isInputFor(*frame, *receiver, *event)) return false;
        // The views wait for that, and go on afterwards.
        if (m_list.HasWorkInView()) return false;
        // It ends one thing: no command takes the key, which comes next.
        if (event->type() == QEvent::KeyPress)
            m_list.StopViews();
        else
            event->accept();
        return true;
    }

private:
    CLitViewListCtrl& m_list;
};

CLitViewListCtrl::CLitViewListCtrl(QWidget* parent)
    : CLitThumbnailListCtrl(parent), m_escape(std::make_unique<EscapeWatch>(*this)) {
    SetContextMenu(VIEWS_MENU);
    EnableRenaming();
    m_bChoosesByClick = false;
    m_bDragOut = m_bDropInside = m_bCopyWithCtrl = true;
    // The timer fires once per view and PlayNext starts it again, so the time taken by changing
    // the view does not shorten the rest.
    m_rest.setSingleShot(true);
    m_rest.callOnTimeout(this, [this] {
        // Whoever has gone back to the animation has seen enough.
        GetVornic()->IsAnimationMode() ? StopViews() : PlayNext();
    });
}

// Defined here because the unique_ptr needs the complete EscapeWatch to delete it.
CLitViewListCtrl::~CLitViewListCtrl() = default;

void CLitViewListCtrl::SetVornic(CLitVornic* core) {
    // The playing ends while the former document is still set, so no pending rest goes on in the
    // new one. With the list emptied, Fill carries over no selection or pictures and counts from 0
    // rows.
    StopViews();
    CLitIObsUIEvent::SetVornic(core);
    clear();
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

// Rebuilds all rows, so selection, pictures and scroll position are saved first and put back
// afterwards. The first two are kept by identifier, because row numbers shift when views come, go
// or are filtered.
void CLitViewListCtrl::Fill() {
    if (PostponeFill([this] { Fill(); })) return;
    const int formerCount = count();
    const int position = verticalScrollBar()->value();
    QStringList selected;
    for (const QListWidgetItem* const entry : selectedItems())
        selected << entry->data(VIEW_IDENT_ROLE).toString();
    // A view keeps its former picture until the next one is made.
    QHash<QString, QVariant> pictures;
    for (int row = 0; row < count(); ++row)
        pictures[item(row)->data(VIEW_IDENT_ROLE).toString()] = item(row)->data(Qt::DecorationRole);
    clear();
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports) return;

    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        // Left out views make row numbers differ from positions in the manager's list, so a row
        // must not be used as an index into it.
        if (view->m_bBuiltIn || view->m_bUsedByUpdatableCapture || viewports->IsFilteredOut(*view))
            continue;
        // The value is the count before the row is added, hence the new row's own number: the
        // first gets 0. OnRenamed and OnChosen rely on that.
        AddThumbnail(view->GetDisplayName(), view->GetThumbnail(), count());
        item(count() - 1)->setData(VIEW_IDENT_ROLE, view->GetName());
        if (!view->GetThumbnail())
            item(count() - 1)->setData(Qt::DecorationRole, pictures.value(view->GetName()));
    }

    // Whatever comes or goes beside it, the view on the screen stays the one to be updated, and the
    // one before the next.
    for (int row = 0; row < count(); ++row)
        if (selected.removeOne(item(row)->data(VIEW_IDENT_ROLE).toString()))
            setCurrentRow(row, QItemSelectionModel::Select);
    // After another document, or when the shown view has come back.
    const CLitView* const shown = GetVornic()->GetCurrentView();
    // Marks the shown view only if nothing is selected and rows were added. Going from 0 to 5 rows
    // marks it; going from 5 to 4 after a deletion does not select another one.
    if (shown && selectedItems().isEmpty() && count() > formerCount)
        return OnViewApplied(nullptr, *shown);
    // The layout has to be done before scrolling: until then the bar has the range of the emptied
    // list and would cut the saved position down.
    executeDelayedItemsLayout();
    verticalScrollBar()->setValue(position);
}

void CLitViewListCtrl::OnViewThumbnailChanged(CLitObject*, const CLitView& view) {
    // A view that is filtered out has no row and needs no picture.
    if (const int row = FindRow(view.GetName()); row >= 0) SetPicture(row, view.GetThumbnail());
}

int CLitViewListCtrl::GetFirstSelectedRow() const {
    const QModelIndexList selected = selectedIndexes();
    // Selected indexes come in no set order; model indexes compare by row first, so the smallest
    // is the topmost.
    return selected.isEmpty() ? -1 : std::min_element(selected.begin(), selected.end())->row();
}

CLitView* CLitViewListCtrl::GetRowView(int row) const {
    // Goes back to the manager's list each time, so no row holds a pointer to a view that has
    // since been deleted.
    const CLitViewportManager* const viewports = GetViewports(GetVornic());
    if (!viewports || row < 0 || row >= count()) return nullptr;
    const QString ident = item(row)->data(VIEW_IDENT_ROLE).toString();
    for (const LitRef<CLitView>& view : viewports->GetViews())
        if (view->GetName() == ident) return view.get();
    return nullptr;
}

int CLitViewListCtrl::FindRow(const QString& ident) const {
    for (int row = 0; row < count(); ++row)
        if (item(row)->data(VIEW_IDENT_ROLE).toString() == ident) return row;
    return -1;
}

void CLitViewListCtrl::MarkView(const QString& ident) {
    // Its row may be another one by then.
    if (!PostponeMark([this, ident] { MarkView(ident); })) MarkValue(FindRow(ident));
}

bool CLitViewListCtrl::Step(int way) {
    if (count() < 2) return false;
    // With 5 rows and row 4 selected, a step of 1 gives 5, which does not exist: row 0 is shown
    // and the result is false. With none selected, first is -1, and the same step shows row 0,
    // again with false. A step of -1 from row 0 shows row 4.
    const int first = GetFirstSelectedRow(), row = first + way;
    const bool follows = first >= 0 && row >= 0 && row < count();
    OnChosen(follows ? row : way > 0 ? 0 : count() - 1);
    return follows;
}

void CLitViewListCtrl::PlayViews(int rest) {
    // The count is tested first, so a list too short to play does not set the flag. A second call
    // while playing finds it set and changes nothing.
    if (count() < 2 || std::exchange(m_bPlaying, true)) return;
    // The next view would wait for them.
    GetVornic()->GetQueryManager()->EndActiveQuery();
    GetVornic()->GetSelectionManager()->SetRedlineMode(false);
    // Installed on the application because the key may go to a widget other than this list;
    // StopViews takes it off again.
    qApp->installEventFilter(m_escape.get());
    // After the last view, and when none is chosen, it begins with the first.
    GoToNextView();
    // Showing the first view can fail and end the playing through OnChosen, and then no rest may
    // begin. The duration given here stays with the timer for the later starts without one.
    if (m_bPlaying) m_rest.start(rest);
}

// Needs a document. A running query, the redline mode or a text being edited would be disturbed by
// a change of view.
bool CLitViewListCtrl::HasWorkInView() const {
    const CLitKSelectionManager& selections = *GetVornic()->GetSelectionManager();
    return GetVornic()->GetQueryManager()->HasActiveQuery() || selections.IsRedlineMode() ||
           selections.GetTextEditing();
}

void CLitViewListCtrl::PlayNext() {
    const bool isUserBusy = GetVornic()->GetKeyframer()->IsUserBusy() || HasWorkInView();
    // While the user is busy the view stays and another full rest is waited. Otherwise m_bPlaying
    // is read after GoToNextView, because applying the view may have stopped the playing
    // meanwhile.
    if (isUserBusy || (GoToNextView() && m_bPlaying))
        m_rest.start();
    else
        StopViews();
}

// May be called when nothing plays: stopping an idle timer and removing a filter that isn't
// installed have no effect.
void CLitViewListCtrl::StopViews() {
    m_bPlaying = false;
    m_rest.stop();
    qApp->removeEventFilter(m_escape.get());
}

void CLitViewListCtrl::UpdateSelectedViews() {
    CLitVornic* const core = GetVornic();
    if (!core || !core->GetCurrentViewport() || selectedItems().isEmpty()) return;
    // All selected views are replaced in one command, which is pushed once, so they are undone
    // together.
    const auto command = LitMake<CLitCmdChangeListViews>(core->GetViewportManager());
    for (const QModelIndex& chosen : selectedIndexes()) {
        // Null if the view has left the manager's list since the row was made.
        CLitView* const former = GetRowView(chosen.row());
        if (!former) continue;
        const LitRef<CLitView> updated =
            core->GetViewManager()->RecaptureView(*former, *core->GetCurrentViewport());
        command->ReplaceView(former, updated.get());
        // The view has annotations that are only switched off in the window.
        if (updated && !core->m_toggledActors.empty()) updated->SetThumbnail(nullptr, false);
    }
    core->GetCommandManager()->PushCommand(command);
}

void CLitViewListCtrl::DeleteSelection() {
    if (!GetVornic() || selectedItems().isEmpty()) return;
    // One command collects every removal, so a single undo brings all of them back.
    const auto command = LitMake<CLitCmdChangeListViews>(GetVornic()->GetViewportManager());
    for (const QModelIndex& chosen : selectedIndexes())
        command->RemoveView(GetRowView(chosen.row()));
    GetVornic()->GetCommandManager()->PushCommand(command);
}

void CLitViewListCtrl::keyReleaseEvent(QKeyEvent* event) {
    // During a drag a release goes no further, so letting go of a key neither clears the prompt
    // nor changes the view.
    if (IsDragging()) return;
    if (event->key() == Qt::Key_Space && !event->isAutoRepeat() && state() != EditingState &&
        !m_bKeyInName) {
        GoToNextView();
        return;
    }
    if (GetVornic()) GetVornic()->GetIOManager()->ShowPrompt({});
    CLitThumbnailListCtrl::keyReleaseEvent(event);
}

void CLitViewListCtrl::OnDoubleClicked(int row) {
    // A double-click beside the rows has a negative row and switches the document to its view
    // mode.
    if (row >= 0)
        OnChosen(row);
    else if (GetVornic())
        GetVornic()->SetMode(LitVornicMode::LIT_VIEW_MODE);
}

QString CLitViewListCtrl::OnRenamed(int row, const QString& name) {
    CLitView* const view = GetRowView(row);
    if (!view) return name;
    const auto command = LitMake<CLitCmdChangeListViews>(GetVornic()->GetViewportManager());
    command->RenameView(view, name);
    GetVornic()->GetCommandManager()->PushCommand(command);
    return name;
}

void CLitViewListCtrl::OnChosen(int row) {
    CLitView* const view = GetRowView(row);
    if (!view) return;
    // The mark doesn't wait for the camera.
    MarkValue(row);
    // Paints immediately. An update() would wait for the event loop, which may not run until the
    // view has been applied.
    viewport()->repaint();
    if (!CLitUICommands(GetVornic()->GetCurrentViewport(), GetVornic()).ApplyView(*view))
        StopViews();
}

// Both arguments are ignored and the document is asked instead, which is why Fill can call this
// with a null sender.
void CLitViewListCtrl::OnViewApplied(CLitObject*, const CLitView&) {
    // Whoever heard of it before may have shown another one already.
    const CLitView* const shown = GetVornic()->GetCurrentView();
    MarkView(shown ? shown->GetName() : QString());
    TellOfLeftChanges();
}

void CLitViewListCtrl::TellOfLeftChanges() const {
    constexpr int DURATION = 15'000;
    const CLitFrameWnd* const frame = CLitFrameWnd::FindAbove(this);
    // Taking the name also clears it, so each loss is told once. This happens before the frame is
    // looked at, and so even when there is no status bar to show it.
    const QString left = std::exchange(GetVornic()->GetViewManager()->m_leftWithChanges, {});
    if (!frame) return;
    if (!left.isEmpty())
        frame->statusBar()->showMessage(platform::text(TEXT_LEFT_CHANGES, {left}), DURATION);
    else if (GetVornic()->GetCommandManager()->IsUndoing())
        frame->statusBar()->clearMessage();
}

void CLitViewListCtrl::OnSelectViews(CLitObject*, const CLitFList<CLitView>& views) {
    clearSelection();
    // A view without a row gives -1, for which item() returns null, so it is passed over.
    for (const LitRef<CLitView>& view : views)
        if (QListWidgetItem* const entry = item(FindRow(view->GetName()))) entry->setSelected(true);
}

void CLitViewListCtrl::OnScrollToView(CLitObject*, const CLitView& view) {
    if (const QListWidgetItem* const entry = item(FindRow(view.GetName())))
        scrollToItem(entry, QAbstractItemView::PositionAtTop);
}
