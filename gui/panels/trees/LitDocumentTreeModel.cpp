/*
 * Lists the rows of a tree branch by branch, as the view asks for them, and fetches texts, icons
 * and cells from the content each time. An index carries a pointer to the branch that holds its
 * row, and the row number is the position in it. ListBranch creates a branch, has the content fill
 * it and sorts it once; after that its order stands until a reset drops all branches. Whatever
 * changes the rows, their order or the columns must therefore reset the model, which also ends the
 * life of every index and row pointer handed out.
 */
#include "gui/panels/trees/LitDocumentTreeModel.h"

#include "Fennix/object/LitNaturalLess.h"
#include "gui/controls/lists/LitColumnTreeCtrl.h"
#include "platform/Texts.h"

#include <QFont>

#include <algorithm>
#include <type_traits>

static constexpr int TEXT_SELECTED = 70044;

/// Asks for the key once a row.
template <class GetKey, class Less>
static void SortRowsByKey(LitTreeRows& rows, const GetKey& getKey, const Less& less) {
    using Entry = std::pair<std::invoke_result_t<GetKey, const LitTreeRow&>, LitTreeRow>;
    std::vector<Entry> entries;
    entries.reserve(rows.size());
    for (const LitTreeRow& row : rows)
        entries.emplace_back(getKey(row), row);
    // Stable, so rows with equal keys keep the order in which the content listed them.
    std::ranges::stable_sort(entries, less, &Entry::first);
    std::ranges::transform(entries, rows.begin(), &Entry::second);
}

void SortTreeRows(LitTreeRows& rows, const std::function<QString(const LitTreeRow&)>& getText) {
    SortRowsByKey(rows, getText, NaturalLess);
}

LitDocumentTreeModel::LitDocumentTreeModel(LitITreeContent& content, QObject* parent)
    : QAbstractItemModel(parent), m_pContent(&content) {}

LitDocumentTreeModel::~LitDocumentTreeModel() = default;

// The branches are dropped between the begin and end calls, so that views give up their indexes,
// which point into them.
void LitDocumentTreeModel::Reset() {
    beginResetModel();
    m_top.reset();
    endResetModel();
}

// The sort column is kept. Should it lie beyond the new columns, SortRows leaves the content's
// order.
void LitDocumentTreeModel::SetColumnKeys(const QStringList& keys) {
    beginResetModel();
    m_top.reset();
    m_columnKeys = keys;
    endResetModel();
}

void LitDocumentTreeModel::sort(int column, Qt::SortOrder order) {
    m_nSortColumn = column;
    m_eSortOrder = order;
    Reset();
}

// Works on one branch at a time. A single heading among the rows leaves that whole branch as the
// content listed it.
void LitDocumentTreeModel::SortRows(LitTreeRows& rows) const {
    if (m_nSortColumn < 0 || m_nSortColumn >= columnCount() ||
        std::ranges::any_of(rows, &LitTreeRow::IsHeading))
        return;
    if (m_nSortColumn == 0) {
        SortTreeRows(rows, [this](const LitTreeRow& row) { return m_pContent->GetItemText(row); });
    } else {
        // Column 0 is the tree's own, so column 1 has key 0. Cells are compared as such, not by
        // their displayed text.
        const auto getCell = [this, &key = m_columnKeys[m_nSortColumn - 1]](const LitTreeRow& row) {
            return m_pContent->GetCell(row, key);
        };
        SortRowsByKey(rows, getCell, LitBOMCellLess);
    }
    // Reversing also turns around rows with equal keys: a and b, when equal, come out as b, a.
    if (m_eSortOrder == Qt::DescendingOrder) std::ranges::reverse(rows);
}

const LitTreeRow* LitDocumentTreeModel::GetRow(const QModelIndex& index) const {
    if (!index.isValid()) return nullptr;
    // The pointer is to the branch that holds this row, not to the one below it.
    return &static_cast<Branch*>(index.internalPointer())->m_rows[std::size_t(index.row())];
}

// Looks up the rows below the parent without listing them, so it can be used where asking the
// content would be too early.
LitDocumentTreeModel::Branch* LitDocumentTreeModel::FindBranch(const QModelIndex& parent) const {
    if (!parent.isValid()) return m_top.get();
    const auto& siblings = static_cast<Branch*>(parent.internalPointer())->m_branches;
    const auto found = siblings.find(parent.row());
    return found == siblings.end() ? nullptr : found->second.get();
}

// The content is asked once for each branch, even if it returns no rows: the empty branch is kept
// as well.
LitDocumentTreeModel::Branch& LitDocumentTreeModel::ListBranch(const QModelIndex& parent) const {
    if (Branch* const listed = FindBranch(parent)) return *listed;
    auto* const above = static_cast<Branch*>(parent.internalPointer());
    // The top branch has neither a branch above it nor an entry in a map; an invalid parent has a
    // null pointer and so leads to it.
    std::unique_ptr<Branch>& branch = above ? above->m_branches[parent.row()] : m_top;
    branch = std::make_unique<Branch>();
    branch->m_pParent = above;
    branch->m_nRow = parent.row();
    if (m_pContent) {
        branch->m_rows = m_pContent->ListRows(GetRow(parent));
        SortRows(branch->m_rows);
    }
    return *branch;
}

// Lists the parent's rows if need be.
QModelIndex LitDocumentTreeModel::FindChild(const QModelIndex& parent,
                                            const CLitObject* object) const {
    const LitTreeRows& rows = ListBranch(parent).m_rows;
    const auto found = std::ranges::find(rows, object, &LitTreeRow::GetObject);
    // When nothing is found, the position equals the number of rows, say 3 of 3, and index() turns
    // that into an invalid index.
    return index(int(found - rows.begin()), 0, parent);
}

QModelIndexList LitDocumentTreeModel::GetListedChildren(const QModelIndex& parent) const {
    QModelIndexList children;
    if (Branch* const branch = FindBranch(parent))
        for (const auto& [row, below] : branch->m_branches)
            children.append(createIndex(row, 0, branch));
    return children;
}

QModelIndex LitDocumentTreeModel::index(int row, int column, const QModelIndex& parent) const {
    if (row < 0 || row >= rowCount(parent) || column < 0 || column >= columnCount()) return {};
    // The call of rowCount above has listed the branch, so there is one to find for any row that
    // passed the check.
    return createIndex(row, column, FindBranch(parent));
}

// The branch remembers the row it hangs from, so no search is needed. Rows of the top branch have
// no parent, and the others get one in column 0, the only column with children.
QModelIndex LitDocumentTreeModel::parent(const QModelIndex& index) const {
    const auto* const branch = static_cast<Branch*>(index.internalPointer());
    if (!branch || !branch->m_pParent) return {};
    return createIndex(branch->m_nRow, 0, branch->m_pParent);
}

int LitDocumentTreeModel::rowCount(const QModelIndex& parent) const {
    // Asking hasChildren first avoids listing a branch that the content says is empty.
    return hasChildren(parent) ? int(ListBranch(parent).m_rows.size()) : 0;
}

int LitDocumentTreeModel::columnCount(const QModelIndex&) const {
    return 1 + int(m_columnKeys.size());
}

// Before a branch is listed, the content's HasRows answers, so that drawing a row doesn't list
// what lies below it. Once it is listed, its actual rows decide. The unlisted top counts as having
// rows, which makes rowCount list it.
bool LitDocumentTreeModel::hasChildren(const QModelIndex& parent) const {
    if (parent.column() > 0) return false;
    if (const Branch* const listed = FindBranch(parent)) return !listed->m_rows.empty();
    return m_pContent && (!parent.isValid() || m_pContent->HasRows(*GetRow(parent)));
}

Qt::ItemFlags LitDocumentTreeModel::flags(const QModelIndex& index) const {
    // The view asks this of every row that it lays out; which can be renamed is settled on demand.
    if (!index.isValid()) return {};
    // No item is selectable for Qt, as the selection is kept in the document. Editable says only
    // that the column allows it; setData asks the content about the row.
    return index.column() == 0 ? Qt::ItemIsEnabled | Qt::ItemIsEditable : Qt::ItemIsEnabled;
}

QVariant LitDocumentTreeModel::data(const QModelIndex& index, int role) const {
    const LitTreeRow* const row = m_pContent ? GetRow(index) : nullptr;
    if (!row) return {};
    // The selection is the document's, so the state of an item doesn't tell screen readers of it.
    if (role == Qt::AccessibleDescriptionRole && index.column() == 0)
        return m_pContent->IsItemMarked(index) ? platform::text(TEXT_SELECTED) : QString();
    if (index.column() == 0) return GetTreeData(*row, role);
    // Columns other than the tree's own offer just a text and a color swatch, so other roles
    // return before the content is asked for the cell.
    if (role != Qt::DisplayRole && role != LIT_SWATCH_ROLE) return {};
    const CLitBOMCell cell = m_pContent->GetCell(*row, m_columnKeys[index.column() - 1]);
    if (role == Qt::DisplayRole) return cell.m_Text;
    if (!cell.m_Color || !cell.m_Color->m_bDefined) return {};
    return QColor(cell.m_Color->m_nRed, cell.m_Color->m_nGreen, cell.m_Color->m_nBlue);
}

QVariant LitDocumentTreeModel::GetTreeData(const LitTreeRow& row, int role) const {
    switch (role) {
    case Qt::DisplayRole:
        return m_pContent->GetItemText(row);
    case Qt::EditRole:
        return m_pContent->GetEditText(row);
    case Qt::DecorationRole:
        return m_pContent->GetItemIcon(row);
    case Qt::CheckStateRole:
        // Without a state no value is returned, and the view draws no box.
        if (const auto state = m_pContent->GetCheckState(row)) return int(*state);
        return {};
    case Qt::FontRole: {
        if (!m_pContent->IsItemBold(row)) return {};
        QFont font;
        font.setBold(true);
        return font;
    }
    default:
        return {};
    }
}

// False means that nothing was renamed: the text is unchanged, the row can't be renamed, or it
// can't go without a text.
bool LitDocumentTreeModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    if (!m_pContent || !index.isValid() || index.column() != 0 || role != Qt::EditRole)
        return false;
    // A copy: the renaming may reset the model.
    const LitTreeRow row = *GetRow(index);
    // Nobody finds a row of blanks.
    const QString typed = value.toString(), text = typed.trimmed().isEmpty() ? QString() : typed;
    if (text == m_pContent->GetEditText(row) || !m_pContent->CanEditLabel(row) ||
        (text.isEmpty() && !m_pContent->CanClearLabel(row)))
        return false;
    // No dataChanged is emitted here, and the index mustn't be used after this call.
    m_pContent->RenameItem(row, text);
    return true;
}

QVariant LitDocumentTreeModel::headerData(int column, Qt::Orientation, int role) const {
    if (!m_pContent || role != Qt::DisplayRole) return {};
    // For column 0 the position is -1, for which value() returns an empty key; the content takes
    // that as the tree's own column.
    return m_pContent->GetColumnCaption(m_columnKeys.value(column - 1));
}
