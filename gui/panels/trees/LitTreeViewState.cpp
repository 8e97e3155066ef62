#include "gui/panels/trees/LitTreeViewState.h"

#include "gui/controls/lists/TreeCtrlEx.h"
#include "gui/panels/trees/LitDocumentTreeModel.h"

#include <QScrollBar>

LitTreeViewState::LitTreeViewState(CTreeCtrlEx& tree, const LitDocumentTreeModel& model,
                                   const LitITreeContent& content)
    : m_tree(tree),
      m_model(model),
      m_content(content),
      m_nScrollX(tree.horizontalScrollBar()->value()),
      m_nScrollY(tree.verticalScrollBar()->value()) {
    AddExpandedItems({});
    if (tree.currentIndex().isValid()) m_items[AddItem(tree.currentIndex())].m_bCaret = true;
}

std::size_t LitTreeViewState::AddItem(const QModelIndex& index) {
    if (!index.isValid()) return 0;
    const std::size_t parent = AddItem(index.parent());
    const QString key = m_content.GetRowKey(*m_model.GetRow(index));
    if (const std::size_t known = m_items[parent].m_children.value(key)) return known;
    m_items.emplace_back();
    return m_items[parent].m_children[key] = m_items.size() - 1;
}

void LitTreeViewState::AddExpandedItems(const QModelIndex& parent) {
    for (const QModelIndex& child : m_model.GetListedChildren(parent)) {
        if (m_tree.isExpanded(child)) m_items[AddItem(child)].m_bExpanded = true;
        AddExpandedItems(child);
    }
}

void LitTreeViewState::Restore() {
    const QPersistentModelIndex caret = RestoreChildren({}, m_items.front());
    m_tree.doItemsLayout();
    // Neither scrolls to the caret, nor opens the branch that it lies in.
    const bool autoScroll = m_tree.hasAutoScroll();
    m_tree.setAutoScroll(false);
    m_tree.selectionModel()->setCurrentIndex(caret, QItemSelectionModel::NoUpdate);
    m_tree.setAutoScroll(autoScroll);
    m_tree.horizontalScrollBar()->setValue(m_nScrollX);
    m_tree.verticalScrollBar()->setValue(m_nScrollY);
}

QModelIndex LitTreeViewState::RestoreChildren(const QModelIndex& parent, const Item& item) {
    QModelIndex caret;
    qsizetype missing = item.m_children.size();
    for (int row = 0; missing > 0 && row < m_model.rowCount(parent); ++row) {
        const QModelIndex child = m_model.index(row, 0, parent);
        const std::size_t place =
            item.m_children.value(m_content.GetRowKey(*m_model.GetRow(child)));
        if (!place) continue;
        --missing;
        if (m_items[place].m_bExpanded) m_tree.expand(child);
        if (m_items[place].m_bCaret) caret = child;
        if (const QModelIndex below = RestoreChildren(child, m_items[place]); below.isValid())
            caret = below;
    }
    return caret;
}
