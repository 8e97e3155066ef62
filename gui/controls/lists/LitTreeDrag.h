#pragma once

#include <QPersistentModelIndex>
#include <QPixmap>
#include <QTimer>

class CTreeCtrlEx;

/// The drag of a tree's selected items: a picture of them follows the pointer, the tree scrolls
/// near its edges, and an item on which the pointer rests opens. Points are in the coordinates of
/// the tree's viewport.
class LitTreeDrag : public QObject {
public:
    /// Becomes the tree's child.
    explicit LitTreeDrag(CTreeCtrlEx& tree);

    void Begin(const QModelIndex& item, const QPoint& point);
    void MoveTo(const QPoint& point);
    void End();

    bool IsActive() const { return m_scrollTimer.isActive(); }
    QModelIndex GetItem() const { return m_item; }
    /// The last item that was under the pointer.
    QModelIndex GetTarget() const { return m_target; }
    /// The pointer is over the tree or its columns.
    bool IsInside() const;

    void Paint(QPainter& painter) const;

private:
    QPixmap TakePicture() const;
    QRect GetArea() const;
    void Scroll();
    void FindTarget();

    CTreeCtrlEx& m_tree;
    QPersistentModelIndex m_item;
    QPersistentModelIndex m_target;
    QPixmap m_picture;
    QPoint m_start;
    QPoint m_point;
    QTimer m_scrollTimer;
    QTimer m_expandTimer;
    unsigned m_nTicks = 0;
};
