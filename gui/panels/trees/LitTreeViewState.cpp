/*
 * Keeps expansion, caret and scroll position in a tree of items that mirrors the rows, each found
 * under its parent by the row's key instead of its index. Save walks the listed rows and adds to
 * that tree; Restore walks the new rows, gives back what matches and prunes what is done with.
 * What found no use stays for a later Restore, so Save doesn't clear the tree first.
 */
#include "gui/panels/trees/LitTreeViewState.h"

#include "gui/controls/lists/TreeCtrlEx.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"

#include <QScrollBar>

void LitTreeViewState::Save() {
    m_nScrollX = m_tree.horizontalScrollBar()->value();
    m_nScrollY = m_tree.verticalScrollBar()->value();
    AddExpandedItems({});
    m_pCaret = m_tree.currentIndex().isValid() ? &GetItem(m_tree.currentIndex()) : nullptr;
}

LitTreeViewState::Item& LitTreeViewState::GetItem(const QModelIndex& index) {
    if (!index.isValid()) return m_top;
    // Recursion reaches the top first, so the items of all ancestors are made on the way down.
    std::unique_ptr<Item>& item =
        GetItem(index.parent()).m_children[m_content.GetRowKey(*m_model.GetRow(index))];
    if (!item) item = std::make_unique<Item>();
    return *item;
}

void LitTreeViewState::AddExpandedItems(const QModelIndex& parent) {
    for (const QModelIndex& child : m_model.GetListedChildren(parent)) {
        if (m_tree.isExpanded(child)) GetItem(child).m_bExpanded = true;
        AddExpandedItems(child);
    }
}

void LitTreeViewState::Restore() {
    const QPersistentModelIndex caret = RestoreChildren({}, m_top);
    // Scroll bars clamp values to their range, so the rows must be laid out before the positions
    // are set below.
    m_tree.doItemsLayout();
    // Neither scrolls to the caret, nor opens the branch that it lies in.
    const bool autoScroll = m_tree.hasAutoScroll();
    m_tree.setAutoScroll(false);
    m_tree.selectionModel()->setCurrentIndex(caret, QItemSelectionModel::NoUpdate);
    m_tree.setAutoScroll(autoScroll);
    m_tree.horizontalScrollBar()->setValue(m_nScrollX);
    m_tree.verticalScrollBar()->setValue(m_nScrollY);
}

QModelIndex LitTreeViewState::RestoreChildren(const QModelIndex& parent, Item& item) {
    QModelIndex caret;
    // Counts saved items not met yet, so the loop stops once all are found.
    std::size_t missing = item.m_children.size();
    for (int row = 0; missing > 0 && row < m_model.rowCount(parent); ++row) {
        const QModelIndex child = m_model.index(row, 0, parent);
        const auto place = item.m_children.find(m_content.GetRowKey(*m_model.GetRow(child)));
        if (place == item.m_children.end()) continue;
        --missing;
        Item& found = *place->second;
        if (found.m_bExpanded) m_tree.expand(child);
        if (&found == m_pCaret) caret = child;
        if (const QModelIndex below = RestoreChildren(child, found); below.isValid()) caret = below;
        // A childless row can't show that it is expanded, so its mark waits until it has children
        // again.
        if (m_model.hasChildren(child)) found.m_bExpanded = false;
    }
    std::erase_if(item.m_children, [](const auto& child) {
        return !child.second->m_bExpanded && child.second->m_children.empty();
    });
    return caret;
}
