/*
 * Keeps a tree view in step with one document. Notifications mark what is out of date in the
 * update mask and drop the branch states concerned; RequestUpdate gathers them into one posted
 * call, and Update then resets the model and moves the caret. Bits stay in the mask while the tree
 * is hidden, models load or a name is typed, so that the work is done later. SetVornic switches
 * documents and has to be called with null before the tree is destroyed.
 */
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include "engine/bom/LitColumnTreeList.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/object/LitObserve.h"
#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"
#include "gui/panels/trees/LitTreeViewState.h"

#include "platform/Timers.h"

#include <cassert>
#include <utility>

// The tree follows its document.

static constexpr int DOCUMENT_TREE_INDENT = 16; // pixels

CLitSelectionGroupsTreeCtrl::CLitSelectionGroupsTreeCtrl(QWidget* parent)
    : CLitTreeCtrl(parent), m_pModel(new LitDocumentTreeModel(*this, this)) {
    // Belongs to its window, not to those who hold it for a moment.
    CLitObject::AddRef();
    SetMultiSelect(true);
    setEditTriggers(EditKeyPressed);
    setHeaderHidden(true);
    setFrameStyle(QFrame::NoFrame);
    setIndentation(DOCUMENT_TREE_INDENT);
    setMouseTracking(true);
    setModel(m_pModel);

    // Whoever resets the model, the user finds the tree as it was.
    connect(m_pModel, &QAbstractItemModel::modelAboutToBeReset, this, [this] {
        // States are kept by address, and new rows may get the addresses of the former ones.
        m_states.ForgetVisibility();
        m_states.ForgetSelection();
        if (!m_pVornic) return;
        if (!m_viewState) m_viewState = std::make_unique<LitTreeViewState>(*this, *m_pModel, *this);
        m_viewState->Save();
    });
    // SetVornic resets the model without a document and without a view state, so nothing of the
    // former document is restored. The next reset with a document creates the state anew.
    connect(m_pModel, &QAbstractItemModel::modelReset, this, [this] {
        if (m_viewState) m_viewState->Restore();
    });
}

CLitSelectionGroupsTreeCtrl::~CLitSelectionGroupsTreeCtrl() {
    assert(!m_pVornic && "the frame takes the document from its trees first");
    // The model is a child and is deleted only by a base class destructor, when the overrides that
    // it asks for rows and texts are gone already.
    m_pModel->ForgetContent();
}

// The former document is let go before the new one is taken. The count of scene updates starts at
// zero, since the end of a load begun there won't be heard any more.
void CLitSelectionGroupsTreeCtrl::SetVornic(CLitVornic* core) {
    if (m_pVornic) Observe(*m_pVornic, false);
    m_hovered.reset();
    m_doubleClicked.reset();
    m_nSceneUpdates = 0;
    m_pVornic = nullptr;
    m_viewState.reset();
    m_otherChoices.clear();
    m_pChoosingStep = nullptr;
    m_pModel->Reset();

    m_pVornic = core;
    if (core) Observe(*core, true);
    RequestUpdate(PENDING_ROWS | PENDING_CARET);
}

void CLitSelectionGroupsTreeCtrl::Observe(CLitVornic& core, bool on) {
    LitObserve<CLitIObsCommands>(core.GetCommandManager(), this, on);
    LitObserve<CLitIObsSceneManager>(core.GetSceneManager(), this, on);
    LitObserve<CLitIObsSelection>(core.GetSelectionManager(), this, on);
    LitObserve<CLitIObsViewportManager>(core.GetViewportManager(), this, on);
    LitObserve<CLitIObsProperties>(core.GetPropertyManager(), this, on);
}

CLitKSelectionManager* CLitSelectionGroupsTreeCtrl::GetSelectionManager() const {
    return m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
}

// The bits are noted even when no call is posted, and a call already on its way finds them: three
// notifications in one event give one Update. IsSuspended is asked first, so that m_bUpdatePosted
// isn't set without a call.
void CLitSelectionGroupsTreeCtrl::RequestUpdate(std::uint32_t pending) {
    if (pending & PENDING_ROWS) {
        m_states.ForgetVisibility();
        m_states.ForgetSelection();
    }
    ModifyUpdateMask(pending, 0);
    if (IsSuspended() || std::exchange(m_bUpdatePosted, true)) return;
    platform::callLater(this, [this] {
        // Cleared before the work, or a request made during it would post nothing.
        m_bUpdatePosted = false;
        UpdateIfActive();
    });
}

void CLitSelectionGroupsTreeCtrl::closeEditor(QWidget* editor,
                                              QAbstractItemDelegate::EndEditHint hint) {
    CLitTreeCtrl::closeEditor(editor, hint);
    // Update returns early while a name is typed and leaves its bits in the mask. Zero adds none
    // and only has the call posted again.
    if (IsUpdateWanted()) RequestUpdate(0);
}

void CLitSelectionGroupsTreeCtrl::Update(std::uint32_t) {
    // A field goes with its row.
    if (m_nSceneUpdates > 0 || state() == EditingState) return;
    const std::uint32_t pending = GetUpdateMask();
    // Emptied before the work, so that bits set during it stay for the next call. Rows come before
    // the caret, which is looked up among them.
    SetUpdateMask(0);
    if (pending & PENDING_ROWS) {
        m_pModel->Reset();
        OnRowsListed();
    }
    if (pending & PENDING_CARET) SyncCaretFromDocument();
}

void CLitSelectionGroupsTreeCtrl::showEvent(QShowEvent* event) {
    CLitTreeCtrl::showEvent(event);
    OnWindowShown(this, true);
}

void CLitSelectionGroupsTreeCtrl::hideEvent(QHideEvent* event) {
    CLitTreeCtrl::hideEvent(event);
    OnWindowShown(this, false);
}

const LitTreeRow* CLitSelectionGroupsTreeCtrl::GetRow(const QModelIndex& item) const {
    return m_pModel->GetRow(item);
}

void CLitSelectionGroupsTreeCtrl::ExpandAll(bool expand) {
    Update(0);
    expand ? expandAll() : collapseAll();
}

void CLitSelectionGroupsTreeCtrl::LoadColumns(const CLitColumnTreeList& list, bool allow,
                                              bool force) {
    CLitColumnTreeWnd* const window = GetColumnTreeWnd();
    if (!window) return;
    QStringList keys;
    if (allow || force)
        for (const CLitColumnTreePropSet* const column : list.GetColumns())
            // A column without a caption shows a property that this document doesn't have.
            if (const QString key = column->GetName();
                !key.isEmpty() && !GetColumnCaption(key).isEmpty())
                keys.append(key);
    // Read while the model still has the former keys. With A, B and C sorted by column 2, B, the
    // order moves to column 1 when only B and C are left, and to -1, none, when B is gone.
    const QString sortedBy = GetColumnKey(window->GetSortColumn());
    if (keys != m_pModel->GetColumnKeys()) m_pModel->SetColumnKeys(keys);
    window->SetColumnMode(force || !keys.isEmpty());
    // An order belongs to its caption.
    int sort = window->GetSortColumn();
    if (!sortedBy.isEmpty()) sort = keys.contains(sortedBy) ? int(keys.indexOf(sortedBy)) + 1 : -1;
    if (!window->IsColumnMode()) sort = -1;
    if (sort != window->GetSortColumn()) window->SetSort(sort, window->IsSortAscending());
}

QString CLitSelectionGroupsTreeCtrl::GetColumnKey(int column) const {
    return m_pModel->GetColumnKeys().value(column - 1);
}

LitBranchStates& CLitSelectionGroupsTreeCtrl::GetStates() const {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    // The exchange stores the present version while the former one is compared, so a change drops
    // the states once and not at each later call.
    if (viewports && std::exchange(m_nVisibilityVersion, viewports->GetVisibilityVersion()) !=
                         viewports->GetVisibilityVersion())
        m_states.ForgetVisibility();
    return m_states;
}

void CLitSelectionGroupsTreeCtrl::OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>&) {
    // After two begins the first end leaves 1, and Update does nothing until the second. The check
    // is for an end whose begin came before SetVornic cleared the count.
    if (m_nSceneUpdates > 0) --m_nSceneUpdates;
    RequestUpdate(PENDING_ROWS);
}

void CLitSelectionGroupsTreeCtrl::OnSelectionChanged(CLitObject*, CLitSelection*) {
    m_states.ForgetSelection();
    Repaint();
    ExchangeChoice();
    if (!m_bSelecting) RequestUpdate(PENDING_CARET);
}

void CLitSelectionGroupsTreeCtrl::OnSelectionGroupsChanged(CLitObject*, CLitFList<CLitSelection>*) {
    RequestUpdate(PENDING_ROWS);
}

void CLitSelectionGroupsTreeCtrl::OnFamiliesChanged(CLitObject*, CLitFList<CLitSelection>*) {
    if (ListsAnnotationGroups()) RequestUpdate(PENDING_ROWS);
}

void CLitSelectionGroupsTreeCtrl::OnVisibilityChanged(CLitObject*,
                                                      const std::vector<CLitActor*>& actors) {
    // A hidden tree counts anew when it is shown, since the version differs then.
    if (IsSuspended()) return;
    m_states.OnVisibilityChanged(actors);
    // Without this, GetStates would find a new version at its next call and forget the states just
    // adjusted.
    m_nVisibilityVersion = m_pVornic->GetViewportManager()->GetVisibilityVersion();
    Repaint();
}

void CLitSelectionGroupsTreeCtrl::OnViewApplied(CLitObject*, const CLitView&) {
    m_states.ForgetVisibility();
    Repaint();
}

// The time or the units have changed.
void CLitSelectionGroupsTreeCtrl::OnShownPropertiesChanged(CLitObject*) {
    if (IsColumnMode()) GetColumnTreeWnd()->UpdateCells();
}
