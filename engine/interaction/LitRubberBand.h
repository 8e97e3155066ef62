#pragma once

#include <QRect>

/// The rectangle between a press and the pointer.
struct LitRubberBand {
    QPoint m_start;
    QPoint m_end;

    /// Dragged to the right it takes what it touches, else what it encloses.
    bool TakesTouched() const { return m_end.x() > m_start.x(); }
    /// At least one pixel wide and high.
    QRect GetRectangle() const;
    /// In pixel coordinates that are counted from the top.
    void Draw(float pixelRatio) const;
};
