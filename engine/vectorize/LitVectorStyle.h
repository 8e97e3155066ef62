#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"

#include <QString>

#include <optional>

/// LIT_CURRENT is the style's own colour. A marker may be painted as its line is.
enum class LitPaintMode { LIT_COLOR, LIT_CURRENT, LIT_LINE_FILL, LIT_LINE_STROKE, LIT_NONE };
enum class LitTextAnchor { LIT_START, LIT_END, LIT_MIDDLE };

/// How an element of a vector drawing is painted. What is unset comes from the groups above it.
struct CLitVectorStyle {
    /// Completes what is unset, and makes the element as faint as the group around it.
    void InheritFrom(const CLitVectorStyle& parent);
    /// The length of an em, in the drawing's units.
    float GetFontSize() const { return m_fontSize.value_or(8.0f); }

    /// From 0 to 1, of all that is painted.
    float m_opacity = 1;
    /// Paints nothing by itself.
    std::optional<CLitColor> m_color;
    /// In a marker, of its line. Unset where the line has none.
    /// @{
    std::optional<CLitColor> m_lineFill;
    std::optional<CLitColor> m_lineStroke;
    /// @}
    std::optional<LitPaintMode> m_fillMode;
    std::optional<CLitColor> m_fillColor;
    std::optional<float> m_fillOpacity;
    std::optional<LitFillRule> m_fillRule;
    std::optional<LitPaintMode> m_strokeMode;
    std::optional<CLitColor> m_strokeColor;
    std::optional<float> m_strokeWidth;
    std::optional<float> m_strokeOpacity;
    /// Of open lines; they are cut off square otherwise.
    std::optional<bool> m_strokeRoundEnds;
    /// The fill covers the inner half of the stroke, as in names with a halo.
    std::optional<bool> m_strokeBelowFill;
    std::optional<QString> m_fontFamily;
    /// False is unset: nothing takes back the weight or slant of a group.
    /// @{
    bool m_bBold = false;
    bool m_bItalic = false;
    /// @}
    std::optional<float> m_fontSize;
    /// Of the letters above the line that they belong to, as in exponents. Groups don't pass it on.
    float m_fRaise = 0;
    /// In ems, above the letters' base line: what stands at the place of a text. For its reader.
    float m_fBaseline = 0;
    std::optional<LitTextAnchor> m_textAnchor;
    /// Lines start on the right.
    std::optional<bool> m_rightToLeft;
    /// Shared with the styles that inherit it; null is unset.
    LitRef<CLitDrawLineStippleStyle> m_dash;
};

/// The dash kind of vector output, from 1 to 6, that a GL stipple is a rotation of; else 0.
int ClassifyStipplePattern(std::uint16_t pattern);
