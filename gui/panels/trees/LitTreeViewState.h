#pragma once

#include <QHash>
#include <QModelIndex>

#include <vector>

class CTreeCtrlEx;
class LitDocumentTreeModel;
class LitITreeContent;

/// What is expanded in a document tree, where its caret is and how far it is scrolled: taken down
/// before its rows are listed anew, and given back to the rows with the same keys.
class LitTreeViewState {
public:
    LitTreeViewState(CTreeCtrlEx& tree, const LitDocumentTreeModel& model,
                     const LitITreeContent& content);

    void Restore();

private:
    /// A row that is expanded or has the caret, or lies above such a row.
    struct Item {
        bool m_bExpanded = false;
        bool m_bCaret = false;
        /// Places in m_items, by the keys of the rows.
        QHash<QString, std::size_t> m_children;
    };

    std::size_t AddItem(const QModelIndex& index);
    void AddExpandedItems(const QModelIndex& parent);
    /// Returns the row that had the caret, if it is among them or below them.
    QModelIndex RestoreChildren(const QModelIndex& parent, const Item& item);

    CTreeCtrlEx& m_tree;
    const LitDocumentTreeModel& m_model;
    const LitITreeContent& m_content;
    // The first stands for the top level.
    std::vector<Item> m_items{1};
    int m_nScrollX;
    int m_nScrollY;
};
