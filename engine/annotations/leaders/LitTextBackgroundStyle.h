#pragma once

#include <QRectF>

#include <cstdint>

class CLitColor;
class CLitDrawLineStyle;

/// Describes the box behind a text for one drawing; it owns nothing.
struct CLitTextBackgroundStyle {
    CLitTextBackgroundStyle(const CLitColor& color, const CLitDrawLineStyle& border)
        : m_color(color), m_borderStyle(border) {}

    /// The room around the text: a fifth of a line.
    float GetMargin() const { return (m_fLineHeight != 0 ? m_fLineHeight : m_fHeight) / 5; }
    /// The text's box with that room.
    QRectF GetBox() const {
        const double margin = GetMargin();
        return {-margin, -margin, m_fWidth + 2 * margin, m_fHeight + 1.75 * margin};
    }

    /// A value of "Text.Bk".
    std::int32_t m_nShape = 1;
    const CLitColor& m_color;
    const CLitDrawLineStyle& m_borderStyle;
    /// Of the text, whose box begins at the origin.
    float m_fWidth = 0, m_fHeight = 0;
    /// Scales the alpha of the border.
    float m_fOpacity = 0;
    /// 0 when the text is one line.
    float m_fLineHeight = 0;
};
