#pragma once

#include <QCursor>
#include <QGuiApplication>
#include <QList>

namespace platform {

/// While one lives, the user is to answer, not to wait: an hourglass that was set for the whole
/// program is put aside. User-interface thread only.
class PlainPointer {
public:
    PlainPointer() {
        while (const QCursor* const shape = QGuiApplication::overrideCursor()) {
            m_shapes.append(*shape);
            QGuiApplication::restoreOverrideCursor();
        }
    }
    ~PlainPointer() {
        while (!m_shapes.isEmpty())
            QGuiApplication::setOverrideCursor(m_shapes.takeLast());
    }
    PlainPointer(const PlainPointer&) = delete;
    PlainPointer& operator=(const PlainPointer&) = delete;

private:
    QList<QCursor> m_shapes;
};

} // namespace platform
