#include "platform/Cursors.h"

#include "platform/Folders.h"

#include <QCursor>
#include <QFile>
#include <QGuiApplication>
#include <QHash>
#include <QPainter>
#include <QSvgRenderer>
#include <QWindow>

namespace platform {

namespace {

struct Shape {
    int id;
    Qt::CursorShape shape;
};

constexpr Shape SHAPES[] = {
    {11011, Qt::BusyCursor},         {11019, Qt::CrossCursor}, {11020, Qt::OpenHandCursor},
    {11154, Qt::PointingHandCursor}, {11511, Qt::IBeamCursor},
};

/// An arrow when there is no such picture. It points with its element "hotspot", else with its
/// middle.
QCursor drawCursor(int id, qreal ratio) {
    const QString path = resourcesFolder() + QStringLiteral("/cursors/%1.svg").arg(id);
    if (!QFile::exists(path)) return Qt::ArrowCursor;
    QSvgRenderer drawing(path);
    QPixmap picture(drawing.viewBox().size() * ratio);
    picture.fill(Qt::transparent);
    {
        QPainter painter(&picture);
        drawing.render(&painter);
    }
    const QString marker = QStringLiteral("hotspot");
    QPointF point = drawing.elementExists(marker) ? drawing.boundsOnElement(marker).center()
                                                  : drawing.viewBoxF().center();
    // There the toolkit would scale the picture's point down, but not the picture.
    if (QGuiApplication::platformName() == u"xcb")
        point *= ratio;
    else
        picture.setDevicePixelRatio(ratio);
    return QCursor(picture, int(point.x()), int(point.y()));
}

/// Every mouse move asks for a cursor. They go with the application, as pictures must.
QHash<std::pair<int, qreal>, QCursor>& drawnCursors() {
    static QHash<std::pair<int, qreal>, QCursor> cursors;
    if (cursors.isEmpty()) qAddPostRoutine([] { cursors.clear(); });
    return cursors;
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
    const std::pair key(id, qGuiApp->devicePixelRatio());
    auto& cursors = drawnCursors();
    if (!cursors.contains(key)) cursors.insert(key, drawCursor(id, key.second));
    return cursors.value(key);
}

void showCursor(int id) {
    if (QWindow* window = windowAt(QCursor::pos())) window->setCursor(cursor(id));
}

} // namespace platform
