#pragma once

#include "sgl/sglVec.h"

#include <QSize>

#include <vector>

/// The depth of a finished picture, read once: tells where nothing is drawn.
class LitDepthMap {
public:
    /// Rows from the bottom up, as OpenGL reads them. Without values everything is free.
    LitDepthMap(const QSize& size, std::vector<float> depths);

    /// True when nothing is drawn at the point, counted from the top, nor at the corners of the
    /// square that reaches `reach` pixels around it.
    bool IsFree(const sglVec2f& point, int reach) const;

private:
    bool IsPixelFree(int x, int y) const;

    QSize m_size;
    std::vector<float> m_depths;
};
