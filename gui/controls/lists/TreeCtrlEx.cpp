/*
 * A tree view that can select several items by its own rules and drag them onto another item. With
 * multi-selection off, the mouse goes to Qt's handlers. With it on, Qt selects nothing by itself:
 * clicks and caret keys lead to SelectOnClick, which works out the new selection and hands it to
 * OnSelectItems or OnToggleItem. A press remembers its item, a move beyond the drag distance
 * passes it to the drag object, and the release either makes up for a delayed selection or ends in
 * OnDrop. The anchor is the fixed end of a Shift range, the current index its moving end.
 */
#include "gui/controls/lists/TreeCtrlEx.h"

#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/lists/LitTreeDrag.h"
#include "platform/Input.h"

#include <QAbstractItemDelegate>
#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include <utility>

CTreeCtrlEx::CTreeCtrlEx(QWidget* parent) : QTreeView(parent), m_pDrag(new LitTreeDrag(*this)) {
    setSelectionMode(SingleSelection);
}

void CTreeCtrlEx::SetMultiSelect(bool on) {
    m_bMultiSelect = on;
    // The mode governs only what the view does with the user's input; calls to the selection model
    // still work under NoSelection.
    setSelectionMode(on ? NoSelection : SingleSelection);
}

CTreeCtrlEx::Hit CTreeCtrlEx::HitTest(const QPoint& point) const {
    // Everything counts from the side where a line begins.
    const QRect area = viewport()->rect();
    const auto fromStart = [&](const QRect& rect) {
        return QStyle::visualRect(layoutDirection(), area, rect);
    };
    // In a right-to-left viewport 300 pixels wide, a point at 290 becomes 9, so the comparisons
    // below hold for both directions.
    const int x = QStyle::visualPos(layoutDirection(), area, point).x();
    // Only the height of the point chooses the row: the lookup is made at the edge where lines
    // begin, so a point beside the viewport finds its row too.
    const QModelIndex item =
        indexAt(QStyle::visualPos(layoutDirection(), area, {0, point.y()})).siblingAtColumn(0);
    if (!item.isValid()) return {};
    // Points over the columns beside the tree arrive with such an x, and no part of the item's own
    // layout reaches there.
    if (x >= viewport()->width()) return {item, Part::LABEL};

    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(item);
    // The row's rectangle begins after its indentation, and the button takes the last step of
    // that. With steps of 20 and a start at 60, x from 40 to 59 is the button if the item has
    // children; further out it counts as the label.
    if (const int start = fromStart(option.rect).left(); x < start) {
        const bool onButton = x >= start - indentation() && model()->hasChildren(item);
        return {item, onButton ? Part::BUTTON : Part::LABEL};
    }
    // The style reserves room for a check box or an icon only if the option says that the item has
    // one.
    option.features.setFlag(QStyleOptionViewItem::HasCheckIndicator,
                            item.data(Qt::CheckStateRole).isValid());
    option.features.setFlag(QStyleOptionViewItem::HasDecoration,
                            item.data(Qt::DecorationRole).isValid());
    // Only the far edge is compared, so the parts have to be tested in the order in which they
    // stand: the check box before the icon.
    const auto reaches = [&](QStyle::SubElement element) {
        const QRect rect = style()->subElementRect(element, &option, this);
        return rect.isValid() && x <= fromStart(rect).right();
    };
    if (reaches(QStyle::SE_ItemViewItemCheckIndicator)) return {item, Part::CHECK_BOX};
    return {item, reaches(QStyle::SE_ItemViewItemDecoration) ? Part::ICON : Part::LABEL};
}

bool CTreeCtrlEx::IsItemSelected(const QModelIndex& item) const {
    return selectionModel()->isSelected(item);
}

void CTreeCtrlEx::OnSelectItems(const QModelIndexList& items) {
    QItemSelection selection;
    for (const QModelIndex& item : items)
        selection.select(item, item);
    // The new selection replaces the old one, so an empty list deselects everything.
    selectionModel()->select(selection,
                             QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void CTreeCtrlEx::OnToggleItem(const QModelIndex& item) {
    selectionModel()->select(item, QItemSelectionModel::Toggle | QItemSelectionModel::Rows);
}

void CTreeCtrlEx::OnSelectForMenu(const QModelIndex& item) {
    // A right click on one of several selected items keeps them all selected for the menu; on
    // another item it selects that one alone.
    if (IsItemSelected(item))
        MoveCaret(item);
    else
        SelectOnClick(item, Qt::NoModifier);
}

void CTreeCtrlEx::SetCaret(const QModelIndex& item) {
    // NoUpdate moves the current index without touching the selection, which is set separately.
    selectionModel()->setCurrentIndex(item, QItemSelectionModel::NoUpdate);
}

void CTreeCtrlEx::MoveCaret(const QModelIndex& item) {
    SetCaret(item);
    // The next Shift range starts from here. SetCaret by itself leaves the anchor where it was.
    m_anchorItem = item;
    if (item.isValid()) scrollTo(item);
}

QModelIndexList CTreeCtrlEx::GetRange(const QModelIndex& from, const QModelIndex& to) const {
    const QRect fromRect = visualRect(from);
    // The start may have gone into a collapsed branch since.
    if (!fromRect.isValid()) return {to};
    // The walk follows the rows as shown, so items in collapsed branches stay out of the range.
    // The list runs from the anchor to the clicked item, upwards if need be.
    const bool downwards = fromRect.top() < visualRect(to).top();
    QModelIndexList items;
    for (QModelIndex item = from; item.isValid();
         item = downwards ? indexBelow(item) : indexAbove(item)) {
        items.append(item);
        if (item == to) break;
    }
    return items;
}

void CTreeCtrlEx::SelectOnClick(const QModelIndex& item, Qt::KeyboardModifiers modifiers) {
    const bool extends = modifiers & (Qt::ShiftModifier | Qt::ControlModifier);
    // A plain click beside the items clears caret, anchor and selection; with Shift or Ctrl it
    // changes nothing.
    if (!extends) {
        MoveCaret(item);
        OnSelectItems(item.isValid() ? QModelIndexList{item} : QModelIndexList());
        return;
    }
    if (!item.isValid()) return;
    if (!m_anchorItem.isValid()) m_anchorItem = currentIndex().isValid() ? currentIndex() : item;
    if (modifiers & Qt::ShiftModifier) {
        SetCaret(item);
        // The anchor stays, so further Shift clicks turn around it: with the anchor on row 2, a
        // click on row 5 selects 2 to 5, and one on row 1 then selects 1 and 2.
        OnSelectItems(GetRange(m_anchorItem, item));
        return;
    }
    // This has to be asked before the toggle. The caret goes to an item that is being added, but
    // not to one that is being taken out.
    if (!IsItemSelected(item)) SetCaret(item);
    OnToggleItem(item);
}

bool CTreeCtrlEx::IsDragging() const { return m_pDrag->IsActive(); }

QModelIndex CTreeCtrlEx::GetDropTarget() const { return m_pDrag->GetTarget(); }

void CTreeCtrlEx::scrollTo(const QModelIndex& item, ScrollHint hint) {
    // Qt would also scroll sideways to show a deeply indented item; putting the old position back
    // limits the call to vertical scrolling.
    const int position = horizontalScrollBar()->value();
    QTreeView::scrollTo(item, hint);
    horizontalScrollBar()->setValue(position);
}

void CTreeCtrlEx::reset() {
    // The drag and the delayed selection refer to rows that are about to go, so both end before
    // the view is reset.
    m_pDrag->End();
    m_bSelectOnButtonUp = false;
    QTreeView::reset();
}

bool CTreeCtrlEx::event(QEvent* event) {
    if (platform::isReachedByKeys(*event)) m_keys.Begin();
    // Qt asks with this event before it triggers a shortcut; accepting it brings the key to
    // keyPressEvent instead.
    if (event->type() == QEvent::ShortcutOverride) {
        const auto& key = static_cast<QKeyEvent&>(*event);
        const bool isMeant = m_keys.ComeFirst() && LitListKeys::IsListKey(key);
        // During a drag no shortcut takes the key that cancels it.
        if (IsDragging() || isMeant) event->accept();
    }
    return QTreeView::event(event);
}

bool CTreeCtrlEx::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QTreeView::viewportEvent(event);
    ShowLabelTip(*static_cast<QHelpEvent*>(event));
    return true;
}

void CTreeCtrlEx::ShowLabelTip(const QHelpEvent& event) {
    const QModelIndex item = indexAt(event.pos()).siblingAtColumn(0);
    if (!item.isValid()) return QToolTip::hideText();
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const QRect row = visualRect(item);
    const int start = QStyle::visualRect(layoutDirection(), viewport()->rect(), row).left();
    const int end = start + itemDelegateForIndex(item)->sizeHint(option, item).width();
    // A tip appears only for a name that is cut off. One that starts at 40 and needs 180 ends at
    // 220, too far for a viewport of 200; a negative start means that it is scrolled out in part.
    if (start >= 0 && end <= viewport()->width()) return QToolTip::hideText();
    // Names come from documents, and tool tips would take them for markup.
    const QString name = item.data().toString().toHtmlEscaped();
    // Because the row's rectangle is passed along, Qt hides the tip when the pointer leaves that
    // row.
    QToolTip::showText(event.globalPos(), QStringLiteral("<nobr>%1</nobr>").arg(name), viewport(),
                       row);
}

void CTreeCtrlEx::mousePressEvent(QMouseEvent* event) {
    m_keys.End();
    if (!m_bMultiSelect) return QTreeView::mousePressEvent(event);
    if (IsDragging()) return;
    const Hit hit = HitTest(event->pos());
    if (event->button() == Qt::RightButton && hit.IsOnItem()) OnSelectForMenu(hit.m_item);
    if (event->button() != Qt::LeftButton) return;
    if (hit.m_ePart == Part::BUTTON) return setExpanded(hit.m_item, !isExpanded(hit.m_item));

    m_clickItem = hit.m_item;
    m_ptButtonDown = event->pos();
    // A press on a selected item changes nothing yet, as it may begin a drag of the whole
    // selection. If the button comes up without one, the click takes effect then: of three
    // selected items, a plain click leaves one.
    m_bSelectOnButtonUp = hit.IsOnItem() && IsItemSelected(hit.m_item);
    if (!m_bSelectOnButtonUp) SelectOnClick(hit.m_item, event->modifiers());
}

void CTreeCtrlEx::mouseMoveEvent(QMouseEvent* event) {
    if (!m_bMultiSelect) return QTreeView::mouseMoveEvent(event);
    if (IsDragging()) return m_pDrag->MoveTo(event->pos());
    if (!m_clickItem.isValid() || !(event->buttons() & Qt::LeftButton) ||
        (event->pos() - m_ptButtonDown).manhattanLength() < QApplication::startDragDistance())
        return;
    // After this much movement the release no longer counts as a click, even if the item can't be
    // dragged. Taking the item out keeps later moves from trying again before the next press.
    m_bSelectOnButtonUp = false;
    const QModelIndex item = std::exchange(m_clickItem, {});
    if (!CanDrag(item)) return;
    // The drag starts at the point of the press, not at the present one, so the picture doesn't
    // lag behind by the distance already covered.
    m_pDrag->Begin(item, m_ptButtonDown);
    m_pDrag->MoveTo(event->pos());
}

void CTreeCtrlEx::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_bMultiSelect) return QTreeView::mouseReleaseEvent(event);
    if (event->button() != Qt::LeftButton) return;
    const QModelIndex clicked = std::exchange(m_clickItem, {});
    if (std::exchange(m_bSelectOnButtonUp, false)) SelectOnClick(clicked, event->modifiers());
    if (!IsDragging()) return;

    m_pDrag->MoveTo(event->pos());
    // Both are copied before End clears them. End comes before OnDrop, so the tree is no longer
    // dragging while the drop is carried out.
    const QModelIndex dragged = m_pDrag->GetItem(), target = m_pDrag->GetTarget();
    const bool drops = m_pDrag->IsInside() && dragged.isValid() && target.isValid();
    m_pDrag->End();
    if (drops) OnDrop(dragged, target);
}

void CTreeCtrlEx::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!m_bMultiSelect) return QTreeView::mouseDoubleClickEvent(event);
    // The second press of a double click arrives here and not in mousePressEvent. On the button it
    // therefore toggles once more, like another single press.
    const QModelIndex item = HitTest(event->pos()).m_item;
    if (event->button() == Qt::LeftButton && item.isValid()) setExpanded(item, !isExpanded(item));
}

void CTreeCtrlEx::keyboardSearch(const QString& typed) {
    QTreeView::keyboardSearch(typed);
    m_keys.LookFor(typed);
}

void CTreeCtrlEx::keyPressEvent(QKeyEvent* event) {
    // A drag swallows all keys; Escape alone has an effect.
    if (IsDragging()) {
        if (event->key() == Qt::Key_Escape) m_pDrag->End();
        return;
    }
    const QPersistentModelIndex former = currentIndex();
    // Qt's handler moves the current index but selects nothing in this mode. If the index has
    // changed, the move is then treated as a click on the new item.
    QTreeView::keyPressEvent(event);
    if (!m_bMultiSelect || currentIndex() == former || !currentIndex().isValid()) return;
    m_keys.Begin();
    // A capital letter finds an item by its name, and selects no range.
    const bool isRange = event->modifiers() & Qt::ShiftModifier && event->text().isEmpty();
    // The caret has already moved, and SelectOnClick would take its new place as the anchor.
    // Shift+Down from row 3 is to select 3 and 4, not 4 alone.
    if (isRange && !m_anchorItem.isValid()) m_anchorItem = former;
    SelectOnClick(currentIndex(), isRange ? Qt::ShiftModifier : Qt::NoModifier);
}

void CTreeCtrlEx::contextMenuEvent(QContextMenuEvent* event) {
    CLitFrameWnd* const frame = CLitFrameWnd::FindAbove(this);
    if (!frame || m_nContextMenuId < 0 || IsDragging()) return;
    CLitMenu menu(frame->GetCommands(), this);
    if (menu.LoadMenu(m_nContextMenuId)) menu.ShowAt(event->globalPos());
}

void CTreeCtrlEx::paintEvent(QPaintEvent* event) {
    QTreeView::paintEvent(event);
    if (!IsDragging()) return;
    // The picture has to lie over the rows, and a second painter can't be opened on the viewport
    // before Qt's own has finished.
    QPainter painter(viewport());
    m_pDrag->Paint(painter);
}
