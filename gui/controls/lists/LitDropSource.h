#pragma once

#include <QPointer>
#include <QWidget>

class CLitObject;

/// A window onto which things can be dragged from the program's own lists. Points are those of the
/// screen.
class CLitDropTarget {
public:
    virtual ~CLitDropTarget() = default;

    /// Whether a drop there would be accepted.
    virtual bool DragOver(const QPoint& point) = 0;
    virtual void DragLeave() = 0;
    virtual void Drop(const QPoint& point, CLitObject& data) = 0;

    /// The window under the point, or the nearest one around it, that is a target; null for none.
    static QWidget* FindWindowAt(const QPoint& point);
};

/// Tells the targets that a drag passes over.
class CLitDropSource {
public:
    /// Whether a target lies there and accepts.
    bool DragOverPoint(const QPoint& point);
    void LeaveTarget();

private:
    QPointer<QWidget> m_pCurrentTarget;
};
