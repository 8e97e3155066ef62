#pragma once

#include <QTreeView>

#include <set>

/// Base of the document's trees: walks its items one after the other, and keeps what is open and
/// where it stands while it is filled anew.
///
/// Items are invalid where there is none.
class CLitTreeCtrl : public QTreeView {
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

    /// While a tree is filled nothing is painted; it then shows its first item.
    /// @{
    void BeginBulkUpdate() { setUpdatesEnabled(false); }
    void EndBulkUpdate();
    /// @}

    /// Derived trees forget what they keep about their items.
    virtual void ResetTreeState() {}

protected:
    /// Kept by derived trees while they are filled anew.
    /// @{
    std::set<QString> m_expandedKeys;
    int m_nSavedScrollX = 0;
    int m_nSavedScrollY = 0;
    /// @}
};
