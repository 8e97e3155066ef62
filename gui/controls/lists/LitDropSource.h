#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QPointer>
#include <QWidget>

/// Hands the object that was dragged to the target.
class CLitDataSource : public CLitObject {
public:
    explicit CLitDataSource(CLitObject* object) : m_object(object) {}

    CLitObject* GetObject() const { return m_object.get(); }

private:
    const LitRef<CLitObject> m_object;
};

/// A window onto which things can be dragged from the program's own lists. Points are those of the
/// screen.
class CLitDropTarget {
public:
    virtual ~CLitDropTarget() = default;

    /// Whether a drop there would be accepted.
    virtual bool DragOver(const QPoint& point) = 0;
    virtual void DragLeave() = 0;
    virtual void Drop(const QPoint& point, CLitDataSource& source) = 0;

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
