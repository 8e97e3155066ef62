#pragma once

#include <QRectF>

#include <cstdint>

class CLitColor;
class CLitDrawLineStyle;

/// Describes the box behind a text for one drawing; it owns nothing.
struct CLitTextBackgroundStyle {
    CLitTextBackgroundStyle(const CLitColor& color, const CLitDrawLineStyle& border)
        : m_color(color), m_borderStyle(border) {}

    /// A value of "Text.Bk".
    std::int32_t m_nShape = 1;
    const CLitColor& m_color;
    const CLitDrawLineStyle& m_borderStyle;
    /// The text with the room around it.
    QRectF m_box;
    /// Scales the alpha of the border.
    float m_fOpacity = 0;
};
