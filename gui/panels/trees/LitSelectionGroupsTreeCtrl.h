#pragma once

#include "engine/commands/history/LitIObsCommands.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/selection/LitIObsSelection.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "gui/controls/frame/LitSmartUpdateUI.h"
#include "gui/controls/lists/LitTreeCtrl.h"
#include "gui/panels/trees/LitBranchStates.h"
#include "gui/panels/trees/LitITreeContent.h"

#include <cstdint>
#include <memory>
#include <unordered_map>

class CLitColumnTreeList;
class CLitCommand;
class CLitKSelectionManager;
class LitDocumentTreeModel;
class LitTreeViewState;

/// Base of the trees that show a document. By itself it lists selection sets, families and hot
/// spots with their members; a derived tree lists other rows by overriding LitITreeContent.
///
/// The marks show the document's selection and the check boxes the actors' visibility; both are
/// changed through commands. Notifications only note what is out of date: the tree follows once an
/// event, and not at all while it is hidden. Its own observers hear what the pointer highlights.
class CLitSelectionGroupsTreeCtrl : public CLitTreeCtrl,
                                    public CLitDispatcher<CLitIObsSelection>,
                                    public CLitVornicHandler,
                                    public CLitIObsCommands,
                                    public CLitIObsSceneManager,
                                    public CLitIObsSelection,
                                    public CLitIObsViewportManager,
                                    public CLitIObsProperties,
                                    public CLitSmartUpdateUI,
                                    public LitITreeContent {
public:
    /// Outdated data; bits of the update mask.
    enum Pending : std::uint32_t { PENDING_ROWS = 1, PENDING_CARET = 8 };

    explicit CLitSelectionGroupsTreeCtrl(QWidget* parent = nullptr);
    ~CLitSelectionGroupsTreeCtrl() override;

    /// Shows and observes another document, or none; holds nothing of the former one afterwards.
    void SetVornic(CLitVornic* core) override;
    /// Has the work done when the present event is over and the tree can be seen, and not while a
    /// name is typed.
    void RequestUpdate(std::uint32_t pending);
    /// Does what is pending now, also in a hidden tree.
    void Update(std::uint32_t hint) override;

    /// Null for an invalid item. Valid until the rows are listed anew.
    const LitTreeRow* GetRow(const QModelIndex& item) const;
    /// Invalid when the object has none.
    virtual QModelIndex FindFirstItem(CLitModifiable* object) const;
    void ExpandAll(bool expand);

    /// Shows the list's columns beside the tree, if `allow` and there are any, or if `force`.
    void LoadColumns(const CLitColumnTreeList& list, bool allow, bool force = false);
    /// Empty for the tree's own column, 0.
    QString GetColumnKey(int column) const;

    /// The row's object is selected, or all that it stands for.
    bool IsItemSelected(const QModelIndex& item) const override;
    QColor GetRowColor(const QModelIndex& item) const override;
    /// Shows the item's actors when none of them is visible, else hides them.
    void ToggleVisibility(const QModelIndex& item);
    /// Loads what the selected groups refer to; with `headOnly` not what that refers to in turn.
    void LoadOnDemand(bool headOnly);

    LitTreeRows ListRows(const LitTreeRow* parent) const override;
    bool HasRows(const LitTreeRow& parent) const override;
    QString GetRowKey(const LitTreeRow& row) const override;
    QString GetItemText(const LitTreeRow& row) const override;
    QIcon GetItemIcon(const LitTreeRow& row) const override;
    bool IsItemBold(const LitTreeRow& row) const override;
    std::optional<Qt::CheckState> GetCheckState(const LitTreeRow& row) const override;
    QString GetColumnCaption(const QString& key) const override;
    CLitBOMCell GetCell(const LitTreeRow& row, const QString& key) const override;
    bool CanEditLabel(const LitTreeRow& row) const override;
    void RenameItem(const LitTreeRow& row, const QString& text) override;

    void OnHistoryChanging(CLitObject*) override { m_pChoosingStep = nullptr; }
    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
    void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                         const std::set<CLitKAssyGroup*>&) override {}
    void OnUpdateBegin(CLitObject*) override { ++m_nSceneUpdates; }
    void OnUpdateEnd(CLitObject* sender, const std::vector<CLitActor*>& loaded) override;
    void OnSelectionChanged(CLitObject* sender, CLitSelection* selection) override;
    void OnSelectionGroupsChanged(CLitObject* sender, CLitFList<CLitSelection>* groups) override;
    void OnFamiliesChanged(CLitObject* sender, CLitFList<CLitSelection>* groups) override;
    void OnSelectionDisplayChanged(CLitObject*, CLitModifiable*) override { Repaint(); }
    void OnVisibilityChanged(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnViewApplied(CLitObject* sender, const CLitView& view) override;
    void OnPropertiesChanged(CLitObject*, CLitPropertyMap*) override { Repaint(); }
    void OnShownPropertiesChanged(CLitObject* sender) override;

    QSize sizeHint() const override { return {252, 400}; }
    using CLitTreeCtrl::edit;

protected:
    /// Registers the tree with the managers that it observes, or takes it out.
    virtual void Observe(CLitVornic& core, bool on);

    LitDocumentTreeModel& GetModel() const { return *m_pModel; }
    /// Null without a document.
    CLitKSelectionManager* GetSelectionManager() const;
    /// Texts, icons or cells have changed.
    void Repaint() { viewport()->update(); }
    /// After the rows have been listed anew, with what was expanded before.
    virtual void OnRowsListed() {}

    /// The tree lists the groups that hold annotations and the like, not those of parts.
    virtual bool ListsAnnotationGroups() const { return false; }
    /// Of the section SETS or HOT_SPOTS, by name.
    LitTreeRows ListSelectionGroups(TreeSection section) const;
    bool IsItemMarked(const QModelIndex& item) const override { return IsItemSelected(item); }
    /// The tree scrolls to the first selected object for which this holds.
    virtual bool IsWorthScrollingTo(CLitKAssyGroup& group) const;
    /// Selecting in this tree leaves out the special actors that it doesn't list.
    virtual bool DropsUnlistedActors() const { return false; }
    /// Whether a drop takes the selected group along.
    virtual bool CanMoveGroup(const CLitKAssyGroup& group) const;
    /// When the button is released after a double-click, or with Return.
    virtual void OnItemDoubleClicked(const LitTreeRow& row);

    void OnSelectItems(const QModelIndexList& items) override;
    void OnToggleItem(const QModelIndex& item) override;
    void OnSelectForMenu(const QModelIndex& item) override;
    bool CanDrag(const QModelIndex& item) const override;
    void OnDrop(const QModelIndex& dragged, const QModelIndex& target) override;

    bool edit(const QModelIndex& item, EditTrigger trigger, QEvent* event) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    /// Up to date with what has become visible or hidden unannounced.
    LitBranchStates& GetStates() const;
    void SyncCaretFromDocument();
    /// The rows of the chosen groups are what the user has pointed at for that.
    void SelectInDocument(const CLitSelection& selection, bool exact, bool keepsUnlisted,
                          const LitBranchStates::Groups& chosen);
    /// As after a click beside the model: people see the properties of the view.
    void SelectView();
    /// The selection has changed: what was chosen before comes back with it when that is undone.
    void ExchangeChoice();
    /// The sets whose rows were chosen, without what lies in them: that is no longer selected. Null
    /// when there are none.
    LitRef<CLitCommand> DeleteChosenSets();
    void DeleteSelection();
    /// False when the row has nothing to load.
    bool LoadAndShow(const LitTreeRow& row);
    /// Highlights the row's object in the view; null ends that.
    void Highlight(const LitTreeRow* row);

    LitDocumentTreeModel* m_pModel; // a child
    std::unique_ptr<LitTreeViewState> m_viewState;
    mutable LitBranchStates m_states;
    mutable std::uint32_t m_nVisibilityVersion = 0;
    // What the pointer highlights from here.
    std::optional<LitTreeRow> m_hovered;
    // Waits for the release of the button.
    std::optional<LitTreeRow> m_doubleClicked;
    // The rows aren't listed while models are being loaded.
    int m_nSceneUpdates = 0;
    bool m_bUpdatePosted = false;
    // The tree itself is changing the selection, so its caret stays.
    bool m_bSelecting = false;
    // What was chosen on the other side of each step that has changed the selection.
    std::unordered_map<const CLitCommand*, LitBranchStates::Groups> m_otherChoices;
    // The step that has exchanged the choice last, until another one begins.
    const CLitCommand* m_pChoosingStep = nullptr;
};
