#pragma once

#include "gui/controls/lists/LitColumnTreeCtrl.h"

/// Base of the document's trees: walks its items one after the other.
///
/// Items are invalid where there is none.
class CLitTreeCtrl : public CLitColumnTreeCtrl {
public:
    explicit CLitTreeCtrl(QWidget* parent = nullptr);

    /// In the order in which they stand when everything is expanded
    /// @{
    QModelIndex GetFirstItem() const;
    QModelIndex GetNextItemInOrder(const QModelIndex& item) const;
    QModelIndex GetPrevItemInOrder(const QModelIndex& item) const;
    /// The last one below the item; of the whole tree for none.
    QModelIndex GetLastItem(const QModelIndex& item = {}) const;
    /// These begin again at the other end.
    /// @{
    QModelIndex GetNextItemWrapped(const QModelIndex& item) const;
    QModelIndex GetPrevItemWrapped(const QModelIndex& item) const;
    /// @}
    /// @}
    void DeleteChildItems(const QModelIndex& item);
};
