#pragma once

#include "engine/scene/tree/LitIObsAssy.h"
#include "Fennix/object/LitIObsBOMInfo.h"
#include "Fennix/object/LitIObsBOMSort.h"
#include "Fennix/object/LitIObsTreePropSet.h"
#include "Fennix/object/LitIObsVornic.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include <optional>
#include <set>

class CLitKBOMManager;

/// The tree of the BOM pane: a row for each line of the bill of materials, with its parts below it
/// when there are several. Columns, their widths, the order and the descriptions are those of the
/// BOM manager, so that a table on the paper shows the same.
class CLitBOMTreeCtrl : public CLitSelectionGroupsTreeCtrl,
                        public CLitIObsAssy,
                        public CLitIObsBOMInfo,
                        public CLitIObsTreePropSet,
                        public CLitIObsBOMSort,
                        public CLitIObsVornic {
public:
    explicit CLitBOMTreeCtrl(QWidget* parent = nullptr);

    /// Lists the lines anew, once the tree can be seen.
    void RebuildBOM() { RequestUpdate(PENDING_ROWS); }
    void Update(std::uint32_t hint) override;

    /// A part without a line of its own belongs to that of the nearest group around it.
    QModelIndex FindFirstItem(CLitModifiable* object) const override;

    /// The selected text is that of the marked lines.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

    int GetColumnWidth(int column) const override;
    void OnColumnWidthChanged(int column, int width) override;
    void OnSortChanged(int column, bool ascending) override;

    LitTreeRows ListRows(const LitTreeRow* parent) const override;
    QString GetRowKey(const LitTreeRow& row) const override;
    QString GetItemText(const LitTreeRow& row) const override;
    QIcon GetItemIcon(const LitTreeRow& row) const override;
    bool IsItemBold(const LitTreeRow& row) const override { return !row.GetGroup(); }
    QString GetColumnCaption(const QString& key) const override;
    CLitBOMCell GetCell(const LitTreeRow& row, const QString& key) const override;
    bool CanEditLabel(const LitTreeRow& row) const override;
    bool CanClearLabel(const LitTreeRow& row) const override;
    /// A line gets another description, one of its parts another name.
    void RenameItem(const LitTreeRow& row, const QString& text) override;

    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override { CheckTable(); }
    void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                         const std::set<CLitKAssyGroup*>&) override {
        CheckTable();
    }
    void OnSelectionChanged(CLitObject* sender, CLitSelection* selection) override;
    void OnVisibilityChanged(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) override;
    void OnViewApplied(CLitObject*, const CLitView&) override { RebuildBOM(); }
    void OnModeApplied(CLitObject*, const LitVornicMode*) override { RebuildBOM(); }
    void OnAssyChanged(CLitObject*, const std::set<CLitAssyGroup*>&) override { RebuildBOM(); }
    void OnBOMInfoChanged(CLitObject*, CLitBOMInfo*) override { RebuildBOM(); }
    void OnTreeColumnsChanged(CLitObject*, CLitColumnTreeList*) override { RebuildBOM(); }
    void OnBOMSortChanged(CLitObject*, const QString&, bool) override { RebuildBOM(); }
    void OnSelectionGroupsChanged(CLitObject*, CLitFList<CLitSelection>*) override {}

protected:
    void Observe(CLitVornic& core, bool on) override;
    void OnRowsListed() override;
    bool IsItemMarked(const QModelIndex& item) const override;
    bool IsWorthScrollingTo(CLitKAssyGroup& group) const override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    /// The lines are listed anew if the manager's table has changed; a bit beside those of Pending.
    static constexpr std::uint32_t PENDING_TABLE = 32;
    void CheckTable() { RequestUpdate(PENDING_TABLE); }

    /// Null without a document.
    CLitKBOMManager* GetBOM() const;
    /// Also of the tree's own column.
    QString GetBOMKey(int column) const;
    void ShowColumns(const CLitKBOMManager& bom);
    void ShowSort(CLitKBOMManager& bom);

    /// The marked lines, for spreadsheets and texts; empty when there are none.
    QString GetMarkedText() const;

    // What the selected objects are counted as; unset until a row is drawn.
    mutable std::optional<std::set<const CLitKAssyGroup*>> m_countedSelection;
    std::uint32_t m_nListedRevision = 0;
    // Key of the column that last ordered the lines; empty until one has.
    QString m_sortedBy;
};
