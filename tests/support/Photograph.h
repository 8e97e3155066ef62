#pragma once

#include <QImage>
#include <QScreen>
#include <QWidget>

#include <cstdlib>

/// The widget as it is on the screen, with whatever lies over it.
inline QImage photograph(const QWidget& widget) {
    const QPoint corner = widget.mapToGlobal(QPoint());
    return widget.screen()
        ->grabWindow(0, corner.x(), corner.y(), widget.width(), widget.height())
        .toImage();
}

namespace test {

/// Those whose brightness differs visibly; all when the pictures differ in size.
inline int CountDifferentPixels(const QImage& a, const QImage& b) {
    constexpr int VISIBLE = 12;
    if (a.size() != b.size()) return a.width() * a.height();
    int count = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > VISIBLE;
    return count;
}

} // namespace test
