#pragma once

#include "gui/panels/properties/LitPropRow.h"

#include <QAbstractItemModel>

#include <vector>

/// The rows of a property list in the order in which they are shown: under their groups, or flat
/// and sorted by name. The values are not in the model: the rows' controls show them.
class LitPropRowModel : public QAbstractItemModel {
public:
    enum Column { NAME_COLUMN, VALUE_COLUMN, COLUMN_COUNT };

    using QAbstractItemModel::QAbstractItemModel;

    /// The rows must live until the next call.
    void Arrange(const CLitPropRow::Rows& rows, bool alphabetic);
    /// Groups and their sub-rows, in the order shown.
    const std::vector<CLitPropRow*>& GetShownRows() const { return m_shown; }

    /// Null for an invalid index.
    static CLitPropRow* GetRow(const QModelIndex& index);
    /// Invalid for a row that isn't shown.
    QModelIndex FindRow(const CLitPropRow* row, Column column = NAME_COLUMN) const;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return COLUMN_COUNT; }
    QVariant data(const QModelIndex& index, int role) const override;

private:
    void Collect(const CLitPropRow::Rows& rows);

    std::vector<CLitPropRow*> m_top;
    std::vector<CLitPropRow*> m_shown;
    bool m_bAlphabetic = false;
};
