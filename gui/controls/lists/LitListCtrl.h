#pragma once

#include <QTreeWidget>

#include <map>

/// How the cells of a column are compared.
enum class LitSortKind {
    /// Whatever their case.
    Text,
    /// Commas group thousands.
    Numeric,
    /// "Wed Sep 19 10:15:00 2012", or as the user's locale writes them. Other texts come first.
    Date,
    Check
};

/// A list with columns that a click on a heading sorts.
class CLitListCtrl : public QTreeWidget {
public:
    /// The data of a row that stays at the end in both directions, such as a total.
    static constexpr qint64 PINNED = -1;

    explicit CLitListCtrl(QWidget* parent = nullptr);

    void AddColumn(const QString& heading, LitSortKind kind = LitSortKind::Text);
    LitSortKind GetSortKind(int column) const { return m_kinds.at(column); }
    /// Only rows made here are sorted by kind.
    QTreeWidgetItem* AddRow(const QStringList& cells, qint64 data = 0);
    static qint64 GetRowData(const QTreeWidgetItem& row);

private:
    std::vector<LitSortKind> m_kinds;
};
