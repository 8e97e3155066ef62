/*
 * Shows the document's bill of materials as a tree of lines with their parts, and passes renaming,
 * sorting and column widths on to the BOM manager. Update rebuilds the table if its revision isn't
 * the listed one, then the base class lists the rows, and OnRowsListed takes over the manager's
 * columns and order and notes the new revision. A line with several parts is a row of its own with
 * the parts below it, whereas a line of one part is shown by that part, marked with a tag. Many
 * methods depend on telling these apart through IsMember.
 */
#include "gui/panels/trees/LitBOMTreeCtrl.h"

#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/object/LitObserve.h"
#include "Fennix/services/LitClipboard.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"
#include "gui/panels/trees/LitTreeIcons.h"
#include "platform/Texts.h"

#include <QKeyEvent>

namespace {

constexpr int BOM_TREE_MENU = 14170;
constexpr int TEXT_BOM_DESCRIPTION = 11445;
/// Tag of the row of a part that is a whole line.
constexpr int SINGLE_PART_LINE = 1;

QString GetBomIdOfRow(const LitTreeRow& row) {
    return row.GetGroup() ? row.GetGroup()->GetBomId()
                          : CLitKBOMManager::GetItemBomId(row.As<CLitBOMItem>());
}

/// The object or the nearest group around it that has an identifier; null if there is none.
CLitKAssyGroup* FindCounted(CLitModifiable* object) {
    auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
    // A special actor counts for nothing, even if a group around it has an identifier.
    if (!group || group->IsSpecialActor()) return nullptr;
    for (CLitAssyGroup* above = group; above; above = above->GetParent())
        if (above->AsKGroup() && !above->AsKGroup()->GetBomId().isEmpty()) return above->AsKGroup();
    return nullptr;
}

/// One of several parts of a line, below the row of that line.
bool IsMember(const LitTreeRow& row) { return row.GetGroup() && row.GetTag() != SINGLE_PART_LINE; }

} // namespace

CLitBOMTreeCtrl::CLitBOMTreeCtrl(QWidget* parent) : CLitSelectionGroupsTreeCtrl(parent) {
    SetContextMenu(BOM_TREE_MENU);
}

CLitKBOMManager* CLitBOMTreeCtrl::GetBOM() const {
    return m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
}

// Following the document

void CLitBOMTreeCtrl::Observe(CLitVornic& core, bool on) {
    CLitSelectionGroupsTreeCtrl::Observe(core, on);
    LitObserve<CLitIObsVornic>(&core, this, on);
    // The remembered column belongs to one document. Kept for the next, it could make ShowSort
    // take that document's own order for a column that was removed, and replace it.
    m_sortedBy.clear();
    if (const CLitSceneManager* const scene = core.GetSceneManager())
        LitObserve<CLitIObsAssy>(scene->GetAssyRoot(), this, on);
    if (CLitKBOMManager* const bom = core.GetBOMManager()) {
        LitObserve<CLitIObsBOMInfo>(&bom->GetBOMInfo(), this, on);
        LitObserve<CLitIObsTreePropSet>(bom, this, on);
        LitObserve<CLitIObsBOMSort>(bom, this, on);
    }
}

void CLitBOMTreeCtrl::OnSelectionChanged(CLitObject* sender, CLitSelection* selection) {
    // Dropped before the base class reacts, so that marks asked for from there are worked out from
    // the new selection.
    m_countedSelection.reset();
    CLitSelectionGroupsTreeCtrl::OnSelectionChanged(sender, selection);
}

void CLitBOMTreeCtrl::OnVisibilityChanged(CLitObject* sender,
                                          const std::vector<CLitActor*>& actors) {
    CLitSelectionGroupsTreeCtrl::OnVisibilityChanged(sender, actors);
    // Hiding or showing parts changes the table only while it is limited to visible ones.
    if (GetBOM() && GetBOM()->HasFilterFlag(LIT_BOM_VISIBLE_ONLY)) CheckTable();
}

void CLitBOMTreeCtrl::OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) {
    CLitSelectionGroupsTreeCtrl::OnPropertiesChanged(sender, changes);
    CheckTable();
}

void CLitBOMTreeCtrl::Update(std::uint32_t hint) {
    // This must come before the base class lists the rows, or they would be taken from the
    // outdated table.
    if (IsUpdateWanted(PENDING_TABLE) && GetBOM() &&
        GetBOM()->GetTableRevision() != m_nListedRevision)
        RebuildBOM();
    CLitSelectionGroupsTreeCtrl::Update(hint);
}

void CLitBOMTreeCtrl::OnRowsListed() {
    // New rows can come with new identifiers, so the nearest counted group of a selected object
    // may be another one.
    m_countedSelection.reset();
    CLitKBOMManager* const bom = GetBOM();
    if (!bom) return;
    // The columns come first, because ShowSort looks for the sorted one among the model's column
    // keys.
    ShowColumns(*bom);
    ShowSort(*bom);
    // Noted last: from here on Update leaves the table alone until its revision changes.
    m_nListedRevision = bom->GetTableRevision();
}

// Rows

LitTreeRows CLitBOMTreeCtrl::ListRows(const LitTreeRow* parent) const {
    if (parent) return CLitSelectionGroupsTreeCtrl::ListRows(parent);
    LitTreeRows rows;
    const auto add = [&rows](const LitRef<CLitBOMItem>& line) {
        // A line of three equal parts becomes one row with three below it. A line of one part
        // becomes the part's own row, which spares a level with a single child.
        if (line->GetCount() > 1)
            rows.emplace_back(TreeSection::BOM, line.get());
        else
            rows.emplace_back(TreeSection::BOM, line->GetList().front(), SINGLE_PART_LINE);
    };
    if (!GetBOM()) return rows;
    // With no sort column the manager's own order counts, so its sorted items are taken as they
    // come.
    if (GetColumnTreeWnd() && GetColumnTreeWnd()->GetSortColumn() < 0) {
        std::ranges::for_each(GetBOM()->GetSortedItems(), add);
        return rows;
    }
    // A column sorts them.
    CLitBOMManager::ItemMap lines;
    GetBOM()->CollectItems(lines);
    // The entry without an identifier makes no row.
    lines.erase(QString());
    for (const auto& [id, line] : lines)
        add(line);
    return rows;
}

QString CLitBOMTreeCtrl::GetRowKey(const LitTreeRow& row) const {
    // A member needs its own identifier as the key, because its BOM identifier stands for the
    // whole line.
    return IsMember(row) ? row.GetGroup()->GetIdent() : GetBomIdOfRow(row);
}

QString CLitBOMTreeCtrl::GetItemText(const LitTreeRow& row) const {
    const CLitKBOMManager* const bom = GetBOM();
    if (!bom) return {};
    if (!row.GetGroup()) return bom->GetItemDescription(row.As<CLitBOMItem>());
    return row.GetTag() == SINGLE_PART_LINE ? bom->GetLineDescription(*row.GetGroup())
                                            : row.GetGroup()->GetDisplayName();
}

QIcon CLitBOMTreeCtrl::GetItemIcon(const LitTreeRow& row) const {
    return row.GetGroup() ? GetObjectIcon(*row.GetGroup()) : GetTreeIcon("parts");
}

// The manager answers for rows of lines. For rows of parts it gives just the quantity, with a null
// item, and the base class reads the other cells from the part.
CLitBOMCell CLitBOMTreeCtrl::GetCell(const LitTreeRow& row, const QString& key) const {
    const CLitKBOMManager* const bom = GetBOM();
    // For no line the manager counts one.
    if (bom && (!row.GetGroup() || key == LIT_BOM_QUANTITY))
        return bom->GetCell(row.As<CLitBOMItem>(), key, bom->GetColumnCommonRoot(key));
    return CLitSelectionGroupsTreeCtrl::GetCell(row, key);
}

// The description of a line can be edited whatever the part itself allows; a member follows the
// rules of the base class.
bool CLitBOMTreeCtrl::CanEditLabel(const LitTreeRow& row) const {
    return !IsMember(row) || CLitSelectionGroupsTreeCtrl::CanEditLabel(row);
}

bool CLitBOMTreeCtrl::CanClearLabel(const LitTreeRow& row) const { return !IsMember(row); }

void CLitBOMTreeCtrl::RenameItem(const LitTreeRow& row, const QString& text) {
    if (IsMember(row))
        CLitSelectionGroupsTreeCtrl::RenameItem(row, text);
    else if (GetBOM() && GetBOM()->RenameItem(GetBomIdOfRow(row), text))
        m_pVornic->RedrawAll();
}

// Selection

QModelIndex CLitBOMTreeCtrl::FindFirstItem(CLitModifiable* object) const {
    CLitKAssyGroup* const counted = FindCounted(object);
    // Something selected deep inside a counted assembly leads to the row of that assembly. Objects
    // without a counted group are looked for as they are.
    return CLitSelectionGroupsTreeCtrl::FindFirstItem(counted ? counted : object);
}

bool CLitBOMTreeCtrl::IsWorthScrollingTo(CLitKAssyGroup& group) const {
    return FindCounted(&group);
}

bool CLitBOMTreeCtrl::IsItemMarked(const QModelIndex& item) const {
    if (IsItemSelected(item)) return true;
    // Gathered on first use and kept until the selection or the rows change, since this is asked
    // item by item.
    if (!m_countedSelection) {
        m_countedSelection.emplace();
        for (const auto& object : GetSelectionManager()->GetSelection()->GetObjects())
            m_countedSelection->insert(FindCounted(object.get()));
    }
    const CLitKAssyGroup* const group = GetRow(item)->GetGroup();
    // The set can contain null, from selected objects without a counted group. The row of a line
    // with several parts has no group either, and without the first test it would then appear
    // marked.
    return group && m_countedSelection->contains(group);
}

QString CLitBOMTreeCtrl::GetMarkedText() const {
    QStringList lines;
    const auto add = [&](const QModelIndex& line) {
        // The result tells the caller whether the row was written, and so whether the parts below
        // it still have to be looked at.
        if (!IsItemMarked(line)) return false;
        QStringList cells{line.data().toString()};
        for (int column = 1; column < model()->columnCount(); ++column) {
            const CLitBOMCell cell = GetCell(*GetRow(line), GetColumnKey(column));
            // A cell with a rank holds a number, which is converted for copying; other text is
            // taken as it is.
            cells << (cell.m_rank ? GetCopiedNumber(cell.m_Text) : cell.m_Text);
        }
        // Line breaks would end the row.
        for (QString& cell : cells)
            cell = cell.simplified();
        lines << cells.join(u'\t');
        return true;
    };
    for (int row = 0; row < model()->rowCount(); ++row) {
        const QModelIndex line = model()->index(row, 0);
        // A marked line stands for its parts. With two of its three parts marked instead, the text
        // gets two rows.
        if (add(line)) continue;
        for (int part = 0; part < model()->rowCount(line); ++part)
            add(model()->index(part, 0, line));
    }
    return lines.join(u'\n');
}

QVariant CLitBOMTreeCtrl::inputMethodQuery(Qt::InputMethodQuery query) const {
    // Gives the same text that the copy key puts on the clipboard.
    if (query == Qt::ImCurrentSelection) return GetMarkedText();
    return CLitSelectionGroupsTreeCtrl::inputMethodQuery(query);
}

void CLitBOMTreeCtrl::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::SelectAll) && !IsDragging()) {
        // A part that can't be seen is still on its line.
        QModelIndexList lines;
        for (int row = 0; row < model()->rowCount(); ++row)
            lines << model()->index(row, 0);
        return OnSelectItems(lines);
    }
    // If nothing is marked or a drag is going on, the text stays empty and the key goes to the
    // base class.
    const QString text =
        event->matches(QKeySequence::Copy) && !IsDragging() ? GetMarkedText() : QString();
    if (text.isEmpty())
        CLitSelectionGroupsTreeCtrl::keyPressEvent(event);
    else
        SetClipboardText(text);
}

// Columns and order

QString CLitBOMTreeCtrl::GetBOMKey(int column) const {
    // The tree knows its first column by an empty key, the manager by that of the description.
    return column == 0 ? LIT_BOM_DESCRIPTION.toString() : GetColumnKey(column);
}

QString CLitBOMTreeCtrl::GetColumnCaption(const QString& key) const {
    const QString label =
        GetBOM() ? GetBOM()->GetColumnLabel(key.isEmpty() ? LIT_BOM_DESCRIPTION : QStringView(key))
                 : QString();
    // The built-in caption serves only the tree's own column; another column without a label keeps
    // an empty caption.
    return key.isEmpty() && label.isEmpty() ? platform::text(TEXT_BOM_DESCRIPTION) : label;
}

void CLitBOMTreeCtrl::ShowColumns(const CLitKBOMManager& bom) {
    // The description is the tree's own column.
    CLitColumnTreeList::List others;
    for (CLitColumnTreePropSet* const column : bom.GetColumns())
        if (column->GetName() != LIT_BOM_DESCRIPTION)
            others.AddUnique(LitMake<CLitColumnTreePropPropertySet>(LitRef(column)));
    const auto layout = LitMake<CLitColumnTreeList>();
    layout->SetColumnList(others);
    LoadColumns(*layout, true, true);
}

void CLitBOMTreeCtrl::ShowSort(CLitKBOMManager& bom) {
    const QString key = bom.GetSortPropertyName();
    // A key that isn't found gives -1 + 1 = 0, the same column as the description, so the
    // comparison below has to tell the two apart. A key at index 2 gives column 3, as column 0
    // isn't among the keys.
    int column = int(GetModel().GetColumnKeys().indexOf(key)) + 1;
    if (key == GetBOMKey(column))
        m_sortedBy = key;
    else if (key == m_sortedBy)
        // The column has been taken out.
        bom.SetSort(GetBOMKey(0), true);
    else
        // The author's order, by what no column shows.
        column = -1;
    CLitColumnTreeWnd* const window = GetColumnTreeWnd();
    // The direction is read again here, since the manager's sort may have been reset above. If
    // column and direction already agree, the window is left alone.
    if (window &&
        (window->GetSortColumn() != column || window->IsSortAscending() != bom.IsSortAscending()))
        window->SetSort(column, bom.IsSortAscending());
}

void CLitBOMTreeCtrl::OnSortChanged(int column, bool ascending) {
    if (!GetBOM()) return;
    // Remembered so that ShowSort can tell a column that was removed later from an order that
    // never had a column.
    m_sortedBy = GetBOMKey(column);
    GetBOM()->SetSort(m_sortedBy, ascending);
    // The document keeps the order of its table, though there is no step to undo.
    m_pVornic->GetCommandManager()->SetModified();
    m_pVornic->RedrawAll();
}

int CLitBOMTreeCtrl::GetColumnWidth(int column) const {
    // Columns that the manager doesn't know get their width from the base class.
    const QString key = GetBOMKey(column);
    return GetBOM() && GetBOM()->FindColumn(key)
               ? GetBOM()->GetColumnWidth(key)
               : CLitSelectionGroupsTreeCtrl::GetColumnWidth(column);
}

void CLitBOMTreeCtrl::OnColumnWidthChanged(int column, int width) {
    CLitSelectionGroupsTreeCtrl::OnColumnWidthChanged(column, width);
    if (GetBOM()) GetBOM()->SetColumnWidth(GetBOMKey(column), width);
}
