#include "platform/Cursors.h"

#include "platform/Folders.h"

#include <QCursor>
#include <QFile>
#include <QGuiApplication>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <QWindow>

namespace platform {

namespace {

struct Shape {
    int id;
    Qt::CursorShape shape;
};

constexpr Shape SHAPES[] = {
    {11001, Qt::ArrowCursor},
    {11011, Qt::BusyCursor},
    {11019, Qt::CrossCursor},
    {11020, Qt::OpenHandCursor},
};

/// Null when there is no such picture. It points with its middle.
QPixmap drawCursor(int id) {
    constexpr int SIDE = 24;
    const QString path = resourcesFolder() + QStringLiteral("/cursors/%1.svg").arg(id);
    const qreal ratio = qGuiApp->devicePixelRatio();
    const QString key = path + QString::number(ratio);
    QPixmap picture;
    if (QPixmapCache::find(key, &picture) || !QFile::exists(path)) return picture;
    picture = QPixmap(QSize(SIDE, SIDE) * ratio);
    picture.fill(Qt::transparent);
    {
        QPainter painter(&picture);
        QSvgRenderer(path).render(&painter);
    }
    // There the toolkit would scale the picture's point down, but not the picture.
    if (QGuiApplication::platformName() != u"xcb") picture.setDevicePixelRatio(ratio);
    QPixmapCache::insert(key, picture);
    return picture;
}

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
    const QPixmap picture = drawCursor(id);
    return picture.isNull() ? QCursor(Qt::ArrowCursor) : QCursor(picture);
}

void showCursor(int id) {
    if (QWindow* window = windowAt(QCursor::pos())) window->setCursor(cursor(id));
}

} // namespace platform
