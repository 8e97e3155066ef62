#pragma once

#include "sgl/sglVec.h"

#include <QRectF>
#include <QSize>

#include <vector>

/// The depth of a finished picture, read once, and the labels that stand on it, which leave no
/// depth: tells where there is room.
class LitDepthMap {
public:
    /// Rows from the bottom up, as OpenGL reads them. Without values everything is free.
    LitDepthMap(const QSize& size, std::vector<float> depths);

    /// Points and boxes are counted from the top
    /// @{
    void AddLabel(const QRectF& box) { m_labels.push_back(box); }
    /// The box of this size around the point overlaps such a label.
    bool IsOnLabel(const sglVec2f& point, const sglVec2f& size) const;
    /// True when the box is clear of labels, and nothing is drawn at its corners nor in its middle;
    /// a long box counts as a row of squares.
    bool IsFree(const sglVec2f& point, const sglVec2f& size) const;
    /// @}

private:
    bool IsPixelFree(int x, int y) const;

    QSize m_size;
    std::vector<float> m_depths;
    std::vector<QRectF> m_labels;
};
