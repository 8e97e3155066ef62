/*
 * Offers the rows to a Qt view in one of two layouts: a tree of groups with their sub-rows, or a
 * flat list sorted by label. Arrange chooses the layout, and the other methods answer from it and
 * from the rows' own links. An index carries a plain pointer to its row, so the rows have to live
 * until the next Arrange.
 */
#include "gui/panels/properties/LitPropRowModel.h"

#include "gui/controls/frame/LitColors.h"

#include <QFont>
#include <QGuiApplication>
#include <QPalette>

#include <algorithm>

void LitPropRowModel::Arrange(const CLitPropRow::Rows& rows, bool alphabetic) {
    beginResetModel();
    // Set before Collect, which reads it.
    m_bAlphabetic = alphabetic;
    m_shown.clear();
    m_top.clear();
    Collect(rows);
    if (alphabetic) {
        // Stable, so rows with the same label keep the order of their categories.
        std::ranges::stable_sort(m_shown, {}, &CLitPropRow::GetLabel);
        m_top = m_shown;
    } else {
        for (const LitRef<CLitPropRow>& row : rows)
            m_top.push_back(row.get());
    }
    endResetModel();
}

// Goes depth first, a group before its sub-rows, and takes in those of collapsed groups.
// Alphabetic order leaves out the headings only.
void LitPropRowModel::Collect(const CLitPropRow::Rows& rows) {
    for (const LitRef<CLitPropRow>& row : rows) {
        if (!m_bAlphabetic || !row->IsGroup()) m_shown.push_back(row.get());
        Collect(row->GetSubRows());
    }
}

// Null for an invalid index, which stands for the root; index() and data() rely on that.
CLitPropRow* LitPropRowModel::GetRow(const QModelIndex& index) {
    return static_cast<CLitPropRow*>(index.internalPointer());
}

QModelIndex LitPropRowModel::FindRow(const CLitPropRow* row, Column column) const {
    const auto findIn = [&](const auto& siblings) {
        const auto place = std::find(siblings.begin(), siblings.end(), row);
        return place == siblings.end() ? QModelIndex()
                                       : createIndex(int(place - siblings.begin()), column, row);
    };
    if (!row) return {};
    // In alphabetic order a row still has its parent, but its place is in the flat list.
    return row->GetParent() && !m_bAlphabetic ? findIn(row->GetParent()->GetSubRows())
                                              : findIn(m_top);
}

QModelIndex LitPropRowModel::index(int row, int column, const QModelIndex& parent) const {
    // Also keeps the subscripts below in range, as it checks against rowCount.
    if (!hasIndex(row, column, parent)) return {};
    const CLitPropRow* const group = GetRow(parent);
    return createIndex(row, column, group ? group->GetSubRows()[row].get() : m_top[row]);
}

QModelIndex LitPropRowModel::parent(const QModelIndex& index) const {
    return index.isValid() && !m_bAlphabetic ? FindRow(GetRow(index)->GetParent()) : QModelIndex();
}

int LitPropRowModel::rowCount(const QModelIndex& parent) const {
    // Only the name column has children. The root's column is -1, so it passes.
    if (parent.column() > NAME_COLUMN) return 0;
    return int(parent.isValid() ? GetRow(parent)->GetSubRows().size() : m_top.size());
}

QVariant LitPropRowModel::data(const QModelIndex& index, int role) const {
    const CLitPropRow* const row = GetRow(index);
    if (!row) return {};
    // Screen readers hear the value with the name; the control that shows it may be disabled.
    if (role ==
        (index.column() == NAME_COLUMN ? Qt::AccessibleDescriptionRole : Qt::AccessibleTextRole))
        return row->FormatValue();
    if (index.column() != NAME_COLUMN) return {};
    if (role == Qt::DisplayRole)
        return m_bAlphabetic && row->GetParent()
                   ? QStringLiteral("%1 [%2]").arg(row->GetLabel(), row->GetParent()->GetLabel())
                   : row->GetLabel();
    if (role == Qt::FontRole && row->IsGroup()) {
        QFont font;
        font.setWeight(QFont::DemiBold);
        return font;
    }
    if (role == Qt::ForegroundRole && row->IsGroup()) return GetHeadingColor();
    if (role == Qt::ForegroundRole && !row->IsEnabled())
        return QGuiApplication::palette().color(QPalette::Disabled, QPalette::Text);
    return {};
}
