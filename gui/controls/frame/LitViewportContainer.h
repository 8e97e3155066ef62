#pragma once

#include <QPoint>

/// The window of a 3D view, as those know it who drop something on it.
class CLitViewportContainer {
public:
    virtual ~CLitViewportContainer() = default;

    /// The pixel of the viewport at a point of the screen.
    virtual QPoint ScreenToPixel(const QPoint& point) const = 0;
};
