#pragma once

#include "gui/panels/trees/LitITreeContent.h"

#include <QAbstractItemModel>

#include <functional>
#include <map>
#include <memory>

/// Presents a tree's content to its view. It holds only the order of the rows in those branches
/// that the view has asked for; texts, icons and states are read from the document.
class LitDocumentTreeModel : public QAbstractItemModel {
public:
    LitDocumentTreeModel(LitITreeContent& content, QObject* parent);
    ~LitDocumentTreeModel() override;

    /// The content is being destroyed: it isn't asked any more, and no view is notified.
    void ForgetContent() { m_pContent = nullptr; }
    /// Lets go of all rows, which are listed anew when they are needed.
    void Reset();

    /// Keys of the columns after the tree's own; resets the model.
    void SetColumnKeys(const QStringList& keys);
    const QStringList& GetColumnKeys() const { return m_columnKeys; }

    /// Null for an invalid index. Valid until the model is reset.
    const LitTreeRow* GetRow(const QModelIndex& index) const;
    /// The first row of the object directly below the parent; invalid when there is none.
    QModelIndex FindChild(const QModelIndex& parent, const CLitObject* object) const;
    /// The children whose own rows have been asked for: among others all that are expanded and have
    /// any.
    QModelIndexList GetListedChildren(const QModelIndex& parent) const;

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    bool hasChildren(const QModelIndex& parent = {}) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    /// Orders every branch by a column's texts, or with column -1 as the content lists it; resets
    /// the model. Headings keep their places.
    void sort(int column, Qt::SortOrder order) override;

private:
    /// The rows below one row. Their indexes point to it.
    struct Branch {
        Branch* m_pParent = nullptr;
        int m_nRow = 0;
        LitTreeRows m_rows;
        std::map<int, std::unique_ptr<Branch>> m_branches;
    };

    /// Null when it hasn't been listed.
    Branch* FindBranch(const QModelIndex& parent) const;
    Branch& ListBranch(const QModelIndex& parent) const;
    void SortRows(LitTreeRows& rows) const;
    QVariant GetTreeData(const LitTreeRow& row, int role) const;

    LitITreeContent* m_pContent; // not owned
    mutable std::unique_ptr<Branch> m_top;
    QStringList m_columnKeys;
    int m_nSortColumn = -1;
    Qt::SortOrder m_eSortOrder = Qt::AscendingOrder;
};

/// Orders rows for people, by a text that is asked for once a row.
void SortTreeRows(LitTreeRows& rows, const std::function<QString(const LitTreeRow&)>& getText);
