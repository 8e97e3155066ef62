#pragma once

#include <QModelIndex>
#include <QString>

#include <memory>
#include <unordered_map>

class CTreeCtrlEx;
class LitDocumentTreeModel;
class LitITreeContent;

/// What is expanded in a document tree, where its caret is and how far it is scrolled: saved before
/// its rows are listed anew, and given back to the rows with the same keys. Expanded rows that have
/// gone, or have run empty, are expanded again when an undo brings them back.
class LitTreeViewState {
public:
    LitTreeViewState(CTreeCtrlEx& tree, const LitDocumentTreeModel& model,
                     const LitITreeContent& content)
        : m_tree(tree), m_model(model), m_content(content) {}

    void Save();
    void Restore();

private:
    /// A row that is expanded or has the caret, or lies above such a row.
    struct Item {
        bool m_bExpanded = false;
        /// By the keys of the rows.
        std::unordered_map<QString, std::unique_ptr<Item>> m_children;
    };

    Item& GetItem(const QModelIndex& index);
    void AddExpandedItems(const QModelIndex& parent);
    /// Returns the row that had the caret, if it is among them or below them. Keeps only the items
    /// that nothing was given back to.
    QModelIndex RestoreChildren(const QModelIndex& parent, Item& item);

    CTreeCtrlEx& m_tree;
    const LitDocumentTreeModel& m_model;
    const LitITreeContent& m_content;
    Item m_top;
    const Item* m_pCaret = nullptr;
    int m_nScrollX = 0;
    int m_nScrollY = 0;
};
