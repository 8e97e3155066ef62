#pragma once

#include <QSizeF>

#include <algorithm>

/// The size that a rectangle gets when one of its corners is dragged: from the fixed corner to the
/// pointer, but never below `least`. With an aspect (height by width) the corner moves along the
/// diagonal, at the point nearest to the pointer; 0 stands for a free size.
inline QSizeF LitGetDraggedSize(const QSizeF& toPointer, double aspect, double least) {
    if (!(aspect > 0)) return toPointer.expandedTo({least, least});
    const double width = (toPointer.width() + toPointer.height() * aspect) / (1 + aspect * aspect);
    return QSizeF(1, aspect) * std::max(width, least);
}
