/*
 * Walks the model depth first, a parent before its children, without regard to what is expanded or
 * selected. Going forwards tries the first child, then the next sibling, then the next sibling of
 * the nearest ancestor that has one. Going backwards is the exact reverse.
 */
#include "gui/controls/lists/LitTreeCtrl.h"

#include "gui/controls/lists/LitNameDelegate.h"

CLitTreeCtrl::CLitTreeCtrl(QWidget* parent) : CLitColumnTreeCtrl(parent) {
    setItemDelegate(new LitNameDelegate(this));
    setEditTriggers(QAbstractItemView::EditKeyPressed | QAbstractItemView::SelectedClicked);
    setRootIsDecorated(true);
    setAllColumnsShowFocus(true);
    // Trees have as many items as a document has parts.
    setUniformRowHeights(true);
}

QModelIndex CLitTreeCtrl::GetFirstItem() const {
    return model() ? model()->index(0, 0) : QModelIndex();
}

QModelIndex CLitTreeCtrl::GetNextItemInOrder(const QModelIndex& item) const {
    if (!item.isValid()) return {};
    if (model()->hasChildren(item)) return model()->index(0, 0, item);
    for (QModelIndex place = item; place.isValid(); place = place.parent())
        if (const QModelIndex next = place.siblingAtRow(place.row() + 1); next.isValid())
            return next;
    return {};
}

// If A holds B and C and is followed by D, the item before D is C, the one before B is A, and A
// has none.
QModelIndex CLitTreeCtrl::GetPrevItemInOrder(const QModelIndex& item) const {
    if (!item.isValid()) return {};
    return item.row() > 0 ? GetLastItem(item.siblingAtRow(item.row() - 1)) : item.parent();
}

QModelIndex CLitTreeCtrl::GetLastItem(const QModelIndex& item) const {
    // An invalid index stands for the root, whose rows are the top items. An item without children
    // is returned itself.
    QModelIndex last = item;
    while (const int count = model() ? model()->rowCount(last) : 0)
        last = model()->index(count - 1, 0, last);
    return last;
}

// In a tree with one item this returns that same item, so a loop has to stop when it is back at
// its start.
QModelIndex CLitTreeCtrl::GetNextItemWrapped(const QModelIndex& item) const {
    const QModelIndex next = GetNextItemInOrder(item);
    return next.isValid() ? next : GetFirstItem();
}

QModelIndex CLitTreeCtrl::GetPrevItemWrapped(const QModelIndex& item) const {
    const QModelIndex previous = GetPrevItemInOrder(item);
    return previous.isValid() ? previous : GetLastItem();
}

void CLitTreeCtrl::DeleteChildItems(const QModelIndex& item) {
    if (const int count = item.isValid() ? model()->rowCount(item) : 0)
        model()->removeRows(0, count, item);
}
