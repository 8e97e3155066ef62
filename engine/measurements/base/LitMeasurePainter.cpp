/*
 * Works out once what distances, angles and circles consist of, and hands the shapes to the
 * virtual methods that each painter implements. Distance makes a single dimension line, Angle a
 * series of strokes, arrowheads and dots around the vertex, and LitCircleMarks::Paint a series of
 * marks in the circle's frame. Looks and widths travel with the calls, so the same geometry serves
 * the screen and vector output.
 */
#include "engine/measurements/base/LitMeasurePainter.h"

#include <algorithm>

// The ends of a tooltip's wedge have no dot, but measured points do.
LitMeasurePainter::LitMeasurePainter(const sglVec3f& labelPoint, const sglVec3f& labelCorner,
                                     std::int32_t dotKind)
    : m_labelPoint(labelPoint),
      m_labelCorner(labelCorner),
      m_nDotKind(dotKind == LIT_ATTACH_GRADIENT_TOOLTIP ? LIT_ATTACH_MODEL : dotKind) {}

void LitMeasurePainter::Distance(const LitSpan& span) {
    const sglVec3f along = (span.m_to - span.m_from).normalized();
    const sglVec3f offset = m_labelPoint - span.m_from;
    // What remains is the label's offset at right angles to the span. From (0,0,0) to (4,0,0) with
    // the label at (1,3,0), it is (0,3,0), and the dimension line runs from (0,3,0) to (4,3,0).
    const sglVec3f aside = offset - along * along.dot(offset);
    Dimension({.m_start = span.m_from + aside,
               .m_end = span.m_to + aside,
               .m_startFoot = span.m_from,
               .m_endFoot = span.m_to,
               .m_textPoint = m_labelCorner,
               .m_bDottedBase = true,
               .m_nDotKind = m_nDotKind});
}

void LitMeasurePainter::Angle(const LitAngle& angle) {
    constexpr float PI = std::numbers::pi_v<float>, TAIL = PI / 16;
    const CLitFrame frame = angle.GetFrame();
    const sglVec3f label = frame.VectorToLocal(m_labelCorner - angle.m_vertex);
    const float radius = 0.95f * label.length(), sweep = float(angle.GetValue());
    const auto direction = [&](float turn) {
        return frame.VectorToGlobal({std::cos(turn), std::sin(turn), 0});
    };
    const auto onArc = [&](float turn) { return angle.m_vertex + direction(turn) * radius; };
    // Arms always reach past the arc, even if the measured point is nearer: with a radius of 10, a
    // point at 4 gives an arm of 11, and one at 20 gives 22.
    const auto armEnd = [&](const sglVec3f& point, float turn) {
        return angle.m_vertex +
               direction(turn) * (1.1f * std::max(point.distance(angle.m_vertex), radius));
    };

    // The arc goes on to a label outside of the sector, the shorter way round.
    float toLabel = std::atan2(label.y, label.x);
    // Centres the range of atan2 on the middle of the sector. With a sweep of 90 degrees the limit
    // is -135: a label at -150 becomes 210, which is 120 past the end instead of 150 before the
    // start, while one at -100 stays.
    if (toLabel < sweep / 2 - PI) toLabel += 2 * PI;
    const bool before = toLabel<0, behind = toLabel> sweep;
    // The arc also overshoots the far arm by TAIL, 11.25 degrees. With a sweep of 90, a label at
    // 210 gives an arc from -11.25 to 210, and one at -30 gives -30 to 101.25.
    const float from = before ? toLabel : behind ? -TAIL : 0;
    const float to = behind ? toLabel : before ? sweep + TAIL : sweep;

    Stroke(std::array{armEnd(angle.m_first, 0), angle.m_vertex, armEnd(angle.m_second, sweep)},
           0.75f);
    // The fill covers the measured sweep alone, without the arc's extension to the label.
    Sector(angle.m_vertex, SampleArc<32>(frame, radius, 0, sweep));
    Stroke(std::array{onArc(toLabel), m_labelCorner}, 1);
    Stroke(SampleArc<64>(frame, radius, from, to), 1.5f);
    // With the label inside, the arrowheads point away from each other along the arc; with it
    // outside, they turn round and point into the sector.
    const float outwards = before || behind ? -PI / 2 : PI / 2;
    Arrow(onArc(0), direction(-outwards));
    Arrow(onArc(sweep), direction(sweep + outwards));
    for (const sglVec3f& point : {angle.m_vertex, angle.m_first, angle.m_second})
        Dot(point, m_nDotKind, LIT_COMPONENT_PLAIN);
}

void LitCircleMarks::Paint(LitMeasurePainter& painter) const {
    constexpr std::uint16_t CIRCLE_DASHES = 0x0CFF, AXIS_DASHES = 0x1E4F;
    constexpr std::size_t SEGMENTS = 128;
    // Without the circle, its axis stays out of vector output, too.
    const LitMarkLook::Output output = !m_bCircle ? LitMarkLook::SCREEN_ONLY
                                       : m_bBold  ? LitMarkLook::LABEL_LINE
                                                  : LitMarkLook::DIMENSION_LINE;
    const auto line = [&](const sglVec3f& end, const LitMarkLook& look) {
        painter.Line(m_frame.PointToGlobal(end), m_frame.PointToGlobal(-end), look);
    };
    if (m_bCircle) {
        LitMarkLook look{.m_nAlpha = 196, .m_nHiddenAlpha = 128, .m_fWidth = m_bBold ? 3.0f : 0};
        if (m_fSweep < TURN) {
            // The solid part is marked while the look is still SCREEN_ONLY, so vector output gets
            // the circle just once, from the full turn below. Both stipples must be set, as the
            // hidden one copies the other only at initialization.
            painter.Mark(SampleArc<SEGMENTS>(m_frame, m_fRadius, 0, m_fSweep), look);
            look.m_nStipple = look.m_nHiddenStipple = CIRCLE_DASHES;
        }
        look.m_output = output;
        painter.Mark(SampleArc<SEGMENTS>(m_frame, m_fRadius, 0, TURN), look);
    }
    // The line helper runs from a point to its mirror image through the centre, so a radius of 5
    // gives an axis from 10 to -10.
    if (m_bAxis)
        line({0, 0, 2 * m_fRadius}, {.m_nAlpha = 128,
                                     .m_nHiddenAlpha = 64,
                                     .m_fWidth = m_bBold ? 2.0f : 0,
                                     .m_nStipple = m_bBold ? CIRCLE_DASHES : AXIS_DASHES,
                                     .m_nStippleFactor = m_bBold ? 1 : 2,
                                     .m_output = output,
                                     .m_nOutputPattern = LitMarkLook::OUTPUT_AXIS,
                                     .m_fOutputWidth = 0.75f});
    // A single point makes Mark draw a dot; its look names no output, so it stays on the screen.
    if (m_bCircle && (m_bCross || m_bBold))
        painter.Mark(std::array{m_frame.GetOrigin()},
                     {.m_nAlpha = 196, .m_nHiddenAlpha = 128, .m_fWidth = 3});
    if (!m_bCircle || !m_bCross) return;
    // The two lines are diagonals through the centre: a radius of 5 gives (1,-1) to (-1,1) and
    // (1,1) to (-1,-1).
    const float reach = m_fRadius / 5;
    for (const float side : {-reach, reach})
        line({reach, side, 0}, {.m_nHiddenAlpha = 128,
                                .m_fWidth = m_bBold ? 1.0f : 0,
                                .m_output = output,
                                .m_nOutputPattern = LitMarkLook::OUTPUT_SOLID,
                                .m_fOutputWidth = 0.75f * 0.75f});
}
