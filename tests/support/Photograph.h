#pragma once

#include <QImage>
#include <QScreen>
#include <QWidget>

/// The widget as it is on the screen, with whatever lies over it.
inline QImage photograph(const QWidget& widget) {
    const QPoint corner = widget.mapToGlobal(QPoint());
    return widget.screen()
        ->grabWindow(0, corner.x(), corner.y(), widget.width(), widget.height())
        .toImage();
}
