#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"

#include <cstdint>
#include <vector>

/// Line types that are table patterns; 0 is solid.
constexpr std::int32_t LIT_STIPPLE_PATTERN_COUNT = 7;

/// The GL stipple of a table pattern; an index outside of the table is solid.
/// @{
std::uint16_t GetStipplePattern(std::int32_t index);
std::int32_t GetStippleFactor(std::int32_t index);
/// @}
/// GL repeats bits a whole number of times: for a factor below 0.5, thins the pattern out and
/// raises the factor to match.
void FitStippleFactor(std::uint16_t& pattern, float& factor);
/// Limits a width to what GL draws, as a line and as a point. Needs a current context.
void ClampLineWidth(float& width);
/// Sets the GL colour, with its alpha scaled.
void ApplyColorGL(const CLitColor& color, float opacity = 1);

/// One stroke of a line style.
class CLitDrawLineStippleStyle : public CLitObject {
public:
    CLitDrawLineStippleStyle() = default;
    CLitDrawLineStippleStyle(const CLitColor& color, float width, std::int32_t pattern = 0)
        : m_color(color), m_fWidth(width), m_nPattern(pattern) {}

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitDrawLineStippleStyle* Clone() const override { return new CLitDrawLineStippleStyle(*this); }
    void CopyFrom(const CLitDrawLineStippleStyle& other) { *this = other; }

    CLitColor GetColor() const { return m_color; }
    std::vector<float> GetDashes() const { return m_vDashes; }
    /// "4.0 2.0"
    QString GetDashText() const;
    /// Numbers between any of " ,;-_"; other words are dropped. Returns the new dash text.
    QString SetDashText(const QString& text);
    /// A table pattern in place of the former one or the dash list; other values are ignored.
    void SetPattern(std::int32_t pattern);

    /// The dash list sampled into 16 bits, and its length.
    void ComputeDashBits(std::uint16_t& pattern, float& total) const;
    /// The GL stipple of the dash list when one of its units is `scale` pixels.
    void GetGLStipple(std::uint16_t& pattern, std::int32_t& factor, float scale) const;

    CLitColor m_color{0, 0, 0, 255};
    /// In millimetres of the sheet.
    float m_fWidth = 0.0f;
    /// Index of a table pattern.
    std::int32_t m_nPattern = 0;
    /// The dash list replaces the table pattern.
    bool m_bCustom = false;
    /// Millimetres, drawn and skipped in turn.
    std::vector<float> m_vDashes;
};

/// How a line is stroked: a border that lies behind it, the line itself, the back line for what
/// geometry hides, and the shapes at its ends. Copies have strokes of their own.
///
///     if (style.m_bBorder) { style.ApplyGL(opacity); drawVertices(); }
///     style.ApplyLineGL(opacity, true); drawVertices();
class CLitDrawLineStyle : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitDrawLineStyle* Clone() const override { return new CLitDrawLineStyle(*this); }
    void CopyFrom(const CLitDrawLineStyle& other) { *this = other; }

    /// These set the GL colour, line width, point size and stipple for one stroke and restore
    /// nothing. They return the width in pixels; 0, with nothing set, when the current drawing
    /// context has no viewport.
    /// @{
    /// The border, wide enough to show on both sides of the line.
    float ApplyGL(float opacity) const;
    float ApplyGLOpaque() const;
    /// The border at its own width.
    float ApplyBorderStrokeGL(float opacity) const;
    /// The line, in the selection or highlight colour in those passes. With `scaleStipple` table
    /// patterns grow with the paper.
    float ApplyLineGL(float opacity, bool scaleStipple = true) const;
    float ApplyLineGLOpaque() const;
    float ApplyBackLineGL() const;
    /// @}
    /// ApplyLineGL for any stroke.
    static float ApplyStrokeGL(const CLitDrawLineStippleStyle& stroke, float opacity,
                               bool scaleStipple = true);
    /// The selection or highlight colour in those passes; else the colour with its alpha scaled.
    static CLitColor GetPassColor(const CLitColor& color, float opacity);

    LitValue<CLitDrawLineStippleStyle> m_pLineStroke{CLitColor(255, 0, 0, 255), 1.5f};
    LitValue<CLitDrawLineStippleStyle> m_pBackLineStroke{CLitColor(128, 128, 128, 128), 1.5f, 1};
    LitValue<CLitDrawLineStippleStyle> m_pBorderStroke{CLitColor(255, 255, 255, 250), 1.0f};
    /// The border is drawn, and line ends get an outline.
    bool m_bBorder = false;
    /// For users that may leave the line out, such as the frames of texts.
    bool m_bShowLine = true;
    /// LitLineEndShape at the first point, the last point and the ends of a dimension line.
    std::int32_t m_nStartShape = 0, m_nEndShape = 0, m_nLeaderShape = 1;
    /// In millimetres of the sheet.
    float m_fShapeSize = 25.0f;
    /// Bend of a curved leader in percent, and its value when a drag began.
    float m_fCurvature = 40.0f, m_fStartCurvature = 40.0f;
    /// The stroke applied last was the border.
    mutable bool m_bBorderPass = false;

private:
    float ApplyBorder(float width, float opacity) const;
    float GetBorderedWidth() const {
        return 2 * m_pBorderStroke->m_fWidth + m_pLineStroke->m_fWidth;
    }
};
