/*
 * A list whose rows compare themselves by the kind of the column being sorted. AddColumn() records
 * a kind for each column, AddRow() makes rows of the comparing class, and Qt's sorting calls their
 * operator<, which looks the kind up in the list.
 */
#include "gui/controls/lists/LitListCtrl.h"

#include "gui/controls/inputs/LitNumberText.h"

#include <QDateTime>
#include <QHeaderView>
#include <QLocale>

namespace {

// "1,234" is read as 1234; a cell that yields no number counts as 0.
double GetCellNumber(QString text) {
    return ScanNumber(text.remove(u','), LitNumberKind::Real).value_or(0);
}

/// An invalid date is earlier than all others.
QDateTime GetCellDate(const QString& text) {
    const QDateTime date = QDateTime::fromString(text.simplified(), Qt::TextDate);
    return date.isValid() ? date : QLocale().toDateTime(text, QLocale::ShortFormat);
}

class SortedListRow : public QTreeWidgetItem {
public:
    using QTreeWidgetItem::QTreeWidgetItem;

    bool operator<(const QTreeWidgetItem& other) const override {
        const auto& list = static_cast<const CLitListCtrl&>(*treeWidget());
        const bool pinned = CLitListCtrl::GetRowData(*this) == CLitListCtrl::PINNED;
        // Descending order puts the greater row first, so a pinned row has to be the lesser one
        // there. Ascending, a pinned row compared with an ordinary one gives false and the reverse
        // gives true, which leaves it last.
        if (pinned != (CLitListCtrl::GetRowData(other) == CLitListCtrl::PINNED))
            return pinned == (list.header()->sortIndicatorOrder() == Qt::DescendingOrder);
        const int column = list.sortColumn();
        switch (list.GetSortKind(column)) {
        case LitSortKind::Numeric:
            return GetCellNumber(text(column)) < GetCellNumber(other.text(column));
        case LitSortKind::Date:
            return GetCellDate(text(column)) < GetCellDate(other.text(column));
        case LitSortKind::Check:
            // Unchecked comes before partially checked, and that before checked.
            return checkState(column) < other.checkState(column);
        case LitSortKind::Text:
            break;
        }
        return text(column).compare(other.text(column), Qt::CaseInsensitive) < 0;
    }
};

} // namespace

CLitListCtrl::CLitListCtrl(QWidget* parent) : QTreeWidget(parent) {
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    // Enabling sorting sorts at once by the indicated column; with -1, rows keep the order in
    // which they were added until a heading is clicked.
    header()->setSortIndicator(-1, Qt::AscendingOrder);
    setSortingEnabled(true);
}

void CLitListCtrl::AddColumn(const QString& heading, LitSortKind kind) {
    // The number of kinds so far is the index of the new column, which keeps headings and kinds in
    // step.
    headerItem()->setText(int(m_kinds.size()), heading);
    m_kinds.push_back(kind);
}

QTreeWidgetItem* CLitListCtrl::AddRow(const QStringList& cells, qint64 data) {
    auto* const row = new SortedListRow(cells);
    row->setData(0, Qt::UserRole, data);
    addTopLevelItem(row);
    return row;
}

qint64 CLitListCtrl::GetRowData(const QTreeWidgetItem& row) {
    return row.data(0, Qt::UserRole).toLongLong();
}
