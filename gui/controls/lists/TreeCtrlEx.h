#pragma once

#include "gui/controls/lists/LitListKeys.h"

#include <QTreeView>

class LitTreeDrag;

/// A tree with a context menu and, on demand, multi-selection and dragging of items. A name that is
/// cut off is shown whole under the pointer.
///
/// With multi-selection the tree only interprets clicks and keys: a derived tree may keep what is
/// selected elsewhere, since a selection model stalls on a hundred thousand ranges.
class CTreeCtrlEx : public QTreeView {
public:
    /// The parts of a row; the label reaches to its right end.
    enum class Part { NOWHERE, BUTTON, CHECK_BOX, ICON, LABEL };
    struct Hit {
        QModelIndex m_item;
        Part m_ePart = Part::NOWHERE;

        bool IsOnItem() const { return m_ePart != Part::NOWHERE && m_ePart != Part::BUTTON; }
    };

    explicit CTreeCtrlEx(QWidget* parent = nullptr);

    bool IsMultiSelect() const { return m_bMultiSelect; }
    void SetMultiSelect(bool on);
    /// Number of a menu, whose commands go to the enclosing frame; -1 for none.
    void SetContextMenu(int menu) { m_nContextMenuId = menu; }

    /// The point is in the viewport's coordinates.
    Hit HitTest(const QPoint& point) const;
    virtual bool IsItemSelected(const QModelIndex& item) const;
    /// What a click on the item does with these keys held; an invalid item selects nothing.
    void SelectOnClick(const QModelIndex& item, Qt::KeyboardModifiers modifiers);
    /// Moves the caret, scrolls to it, and starts ranges from there. The selection stays.
    void MoveCaret(const QModelIndex& item);

    bool IsDragging() const;
    /// The item under the pointer during a drag; invalid otherwise.
    QModelIndex GetDropTarget() const;

    /// Keeps the horizontal position.
    void scrollTo(const QModelIndex& item, ScrollHint hint = EnsureVisible) override;
    void reset() override;
    void keyboardSearch(const QString& typed) override;

protected:
    /// The user wants exactly these items selected.
    virtual void OnSelectItems(const QModelIndexList& items);
    /// The user wants the item added to the selection, or taken out.
    virtual void OnToggleItem(const QModelIndex& item);
    /// The right button was pressed on an item, before its menu opens.
    virtual void OnSelectForMenu(const QModelIndex& item);
    virtual bool CanDrag(const QModelIndex& /*item*/) const { return false; }
    virtual void OnDrop(const QModelIndex& /*dragged*/, const QModelIndex& /*target*/) {}

    /// The next character belongs to a name that somebody looks for.
    bool IsNameBegun() const { return m_keys.IsNameBegun(); }

    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    /// The visible items from one to the other.
    QModelIndexList GetRange(const QModelIndex& from, const QModelIndex& to) const;
    void SetCaret(const QModelIndex& item);
    void ShowLabelTip(const QHelpEvent& event);

    LitTreeDrag* m_pDrag; // a child
    // Where Shift ranges start.
    QPersistentModelIndex m_anchorItem;
    // Under the left button, until it is released or drags.
    QPersistentModelIndex m_clickItem;
    QPoint m_ptButtonDown;
    int m_nContextMenuId = -1;
    bool m_bMultiSelect = false;
    LitListKeys m_keys;
    // A press on a selected item may start a drag of the whole selection, so its click waits.
    bool m_bSelectOnButtonUp = false;
};
