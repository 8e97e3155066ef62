#pragma once

#include "engine/annotations/leaders/LitDimensionLine.h"
#include "engine/geometry/measure/LitMeasure.h"

#include <span>

/// How a construction line looks, on the screen and in vector output.
struct LitMarkLook {
    /// Which of the drawable's line styles vector output uses.
    enum Output : std::uint8_t { SCREEN_ONLY, LABEL_LINE, DIMENSION_LINE };
    static constexpr std::uint16_t SOLID = 0xFFFF, DOTTED = 0x1111, DASHED = 0x3333;
    /// Table patterns of line styles.
    static constexpr std::int32_t OUTPUT_SOLID = 0, OUTPUT_AXIS = 3, OUTPUT_DOTTED = 5;

    std::array<std::uint8_t, 3> m_color{255, 0, 0};
    std::uint8_t m_nAlpha = 255;
    /// Of what geometry hides. With 0 the line is hidden, or stays on top, as the label does.
    std::uint8_t m_nHiddenAlpha = 0;
    /// In pixels of an ordinary screen; 0 for the document's width of red lines.
    float m_fWidth = 0;
    std::uint16_t m_nStipple = SOLID, m_nHiddenStipple = m_nStipple;
    std::int32_t m_nStippleFactor = 1;

    Output m_output = SCREEN_ONLY;
    /// -1 keeps the style's.
    std::int32_t m_nOutputPattern = OUTPUT_DOTTED;
    /// Multiplies the style's width.
    float m_fOutputWidth = 1;
};

/// The numbers of a measurement's framed components, as far as they have one.
enum LitMeasureComponent : std::int32_t {
    LIT_COMPONENT_PLAIN = -1,
    LIT_COMPONENT_FOOT = 0,
    LIT_COMPONENT_DIMENSION_LABEL = 3,
    LIT_COMPONENT_POINT = 4,
    LIT_COMPONENT_LEADER_LABEL = 5
};

/// Receives the shapes of a measurement, all in its drawable's coordinates. Each kind says once
/// what it consists of; drawing, vector output and the bound are three painters.
class LitMeasurePainter {
public:
    using Points = std::span<const sglVec3f>;

    /// The label's position, and the lower left corner of the label as it is seen.
    LitMeasurePainter(const sglVec3f& labelPoint, const sglVec3f& labelCorner,
                      std::int32_t dotKind);
    virtual ~LitMeasurePainter() = default;

    virtual void Dimension(const LitDimensionLine& line) = 0;
    /// A strip in the style of the dimension line, whose width vector output multiplies.
    virtual void Stroke(Points points, float outputWidth) = 0;
    /// A strip, or a single point.
    virtual void Mark(Points points, const LitMarkLook& look) = 0;
    virtual void Arrow(const sglVec3f& tip, const sglVec3f& direction) = 0;
    /// On the screen as the LitAttachKind says; in vector output when it has a number.
    virtual void Dot(const sglVec3f& point, std::int32_t kind,
                     std::optional<LitMeasureComponent> number) = 0;
    /// On the screen only
    /// @{
    virtual void Sector(const sglVec3f& /*vertex*/, Points /*arc*/) {}
    virtual void PlaneSquare(const CLitFrame& /*plane*/) {}
    /// @}

    void Line(const sglVec3f& from, const sglVec3f& to, const LitMarkLook& look) {
        Mark(std::array{from, to}, look);
    }
    /// A dimension line at the label's level, with extension lines to the measured points.
    void Distance(const LitSpan& span);
    /// Arms, arc and arrowheads, with a leader to the label.
    void Angle(const LitAngle& angle);

    const sglVec3f m_labelPoint, m_labelCorner;
    /// LitAttachKind: the dots on measured points.
    const std::int32_t m_nDotKind;
};

/// `Segments` chords of an arc around the frame's z axis; the angles count from its x axis.
template <std::size_t Segments>
std::array<sglVec3f, Segments + 1> SampleArc(const CLitFrame& frame, float radius, float from,
                                             float to) {
    const sglVec3f center = frame.GetOrigin();
    const sglVec3f x = frame.GetXAxis() * radius, y = frame.GetYAxis() * radius;
    std::array<sglVec3f, Segments + 1> points;
    for (std::size_t i = 0; i <= Segments; ++i) {
        const float angle = from + (to - from) * float(i) / Segments;
        points[i] = center + x * std::cos(angle) + y * std::sin(angle);
    }
    return points;
}

/// A measured circle in red, with the cross on its centre and its axis.
struct LitCircleMarks {
    static constexpr float TURN = 2 * std::numbers::pi_v<float>;

    void Paint(LitMeasurePainter& painter) const;

    /// The circle lies around its z axis.
    const CLitFrame& m_frame;
    float m_fRadius;
    /// Angle of the solid part of the circle, from the x axis on; the rest is dashed.
    float m_fSweep = TURN;
    bool m_bCircle = true, m_bCross = true, m_bAxis = false;
    /// One of two circles that a distance is measured between: fixed, wider lines.
    bool m_bBold = false;
};

/// A red dotted line from the end of a dimension to the feature that it belongs to.
inline constexpr LitMarkLook LIT_MARK_GUIDE{
    .m_fWidth = 2, .m_nStipple = LitMarkLook::DOTTED, .m_output = LitMarkLook::LABEL_LINE};
