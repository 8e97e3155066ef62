#include "platform/Cursors.h"

#include <QCursor>
#include <QGuiApplication>
#include <QWindow>

namespace platform {

namespace {

struct Shape {
    int id;
    Qt::CursorShape shape;
};

constexpr Shape SHAPES[] = {
    {11020, Qt::OpenHandCursor},
};

// A view has a window of its own inside the one that the user moves about.
QWindow* windowAt(const QPoint& position) {
    QWindow* found = QGuiApplication::topLevelAt(position);
    for (QWindow* next = found; next;) {
        found = next;
        next = nullptr;
        for (QObject* child : found->children()) {
            auto* window = qobject_cast<QWindow*>(child);
            if (window && window->isVisible() &&
                window->geometry().contains(found->mapFromGlobal(position)))
                next = window;
        }
    }
    return found;
}

} // namespace

QCursor cursor(int id) {
    for (const Shape& entry : SHAPES)
        if (entry.id == id) return entry.shape;
    return Qt::ArrowCursor;
}

void showCursor(int id) {
    if (QWindow* window = windowAt(QCursor::pos())) window->setCursor(cursor(id));
}

} // namespace platform
