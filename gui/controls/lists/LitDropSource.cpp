/*
 * Passes a drag on to the target widget under the pointer. The search starts at the innermost
 * widget and climbs parents up to the window's edge; the source remembers the last target that
 * accepted, so it can tell it when the drag moves off.
 */
#include "gui/controls/lists/LitDropSource.h"

#include <QApplication>

QWidget* CLitDropTarget::FindWindowAt(const QPoint& point) {
    QWidget* window = QApplication::widgetAt(point);
    while (window && !dynamic_cast<CLitDropTarget*>(window))
        window = window->isWindow() ? nullptr : window->parentWidget();
    return window;
}

bool CLitDropSource::DragOverPoint(const QPoint& point) {
    QWidget* const window = CLitDropTarget::FindWindowAt(point);
    if (window != m_pCurrentTarget) LeaveTarget();
    if (!window || !dynamic_cast<CLitDropTarget&>(*window).DragOver(point)) return false;
    // A target that refuses from the start isn't remembered, and so gets no DragLeave().
    m_pCurrentTarget = window;
    return true;
}

void CLitDropSource::LeaveTarget() {
    if (auto* const target = dynamic_cast<CLitDropTarget*>(m_pCurrentTarget.data()))
        target->DragLeave();
    m_pCurrentTarget.clear();
}
