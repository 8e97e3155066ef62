/*
 * Works out the segments and arrowheads of a dimension line and draws them. Where the text lies
 * along the line decides the form: beyond an end, the arrowheads turn inwards and GetOvershoot
 * adds a continuation to the text and a stub on the other side. DrawDimensionLine strokes the
 * overshoot, the lines and the dotted base, then sets arrowheads and dots; the current matrices
 * must be those of the line's coordinates.
 */
#include "engine/annotations/leaders/LitDimensionLine.h"

#include "engine/annotations/leaders/LitLeader.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <span>

#include <GL/gl.h>

namespace {

/// Where the text lies along the line: 0 at its start, 1 at its end.
float GetTextShare(const LitDimensionLine& line) {
    // Projects the text's point onto the line. From (0, 0, 0) to (10, 0, 0), a text at (15, 3, 0)
    // gives 150 / 100 = 1.5, so it lies beyond the end.
    const sglVec3f way = line.m_end - line.m_start;
    const float squared = way.dot(way);
    // A line without length would divide by zero; its 0 counts as a text between the ends.
    return squared > 0 ? way.dot(line.m_textPoint - line.m_start) / squared : 0;
}

void DrawDimensionSegments(std::span<const LitDimensionLine::Segment> segments) {
    std::vector<sglVec3f> points;
    for (const LitDimensionLine::Segment& segment : segments)
        points.insert(points.end(), segment.begin(), segment.end());
    DrawPrimitive(GL_LINES, points);
}

void StrokeDimensionSegments(std::span<const LitDimensionLine::Segment> segments, float alpha,
                             const CLitDrawLineStyle& border, const CLitDrawLineStyle& line) {
    if (segments.empty()) return;
    // The border goes first, so that the line is drawn over it.
    if (border.m_bBorder) {
        border.ApplyGL(alpha);
        DrawDimensionSegments(segments);
    }
    line.ApplyLineGL(alpha);
    DrawDimensionSegments(segments);
}

} // namespace

bool LitDimensionLine::IsTextOutside() const {
    const float share = GetTextShare(*this);
    return share < 0 || share > 1;
}

std::array<LitDimensionLine::Segment, 3> LitDimensionLine::GetLines() const {
    return {{{m_startFoot, m_start}, {m_end, m_endFoot}, {m_start, m_end}}};
}

std::vector<LitDimensionLine::Segment> LitDimensionLine::GetOvershoot() const {
    constexpr float STUB = 0.1f;
    const float share = GetTextShare(*this);
    const sglVec3f way = m_end - m_start, foot = m_start + way * share;
    if (share < 0) return {{m_start, foot}, {m_end, m_end + way * STUB}};
    if (share > 1) return {{m_end, foot}, {m_start, m_start - way * STUB}};
    return {};
}

std::array<LitDimensionLine::End, 2> LitDimensionLine::GetEnds(std::int32_t shape,
                                                               const sglVec3f& toViewer) const {
    // Turning the direction round turns both arrowheads at once, from outwards to inwards.
    const sglVec3f direction = IsTextOutside() ? m_start - m_end : m_end - m_start;
    std::array ends{End{m_start, -direction, shape}, End{m_end, direction, shape}};
    if (shape != LIT_END_UPPER_HALF_ARROW && shape != LIT_END_LOWER_HALF_ARROW) return ends;
    // "Up" is away from what is measured. An arrow's upper half lies to its left on the screen.
    const bool leftIsUp = toViewer.cross(direction).dot(m_end - m_endFoot) >= 0;
    // The two arrowheads point in opposite ways, so the same half would lie above the line at one
    // end and below it at the other. Only one is exchanged: the first if the left of `direction`
    // is up, otherwise the second.
    ends[leftIsUp ? 0 : 1].m_nShape =
        shape == LIT_END_UPPER_HALF_ARROW ? LIT_END_LOWER_HALF_ARROW : LIT_END_UPPER_HALF_ARROW;
    return ends;
}

void DrawDimensionLine(const LitDimensionLine& line, float alpha,
                       const CLitDrawLineStyle& labelStyle, const CLitDrawLineStyle& lineStyle) {
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT | GL_POINT_BIT);
    glDisable(GL_LIGHTING);
    glEnable(GL_BLEND);
    CLitRenderer::SmoothLines();
    // Drawn before the lines, so that its border, which has the label's style, doesn't cover them.
    StrokeDimensionSegments(line.GetOvershoot(), alpha, labelStyle, lineStyle);
    StrokeDimensionSegments(line.GetLines(), alpha, lineStyle, lineStyle);
    if (line.m_bDottedBase) {
        glLineWidth(ScreenToDrawnPixels(1));
        glEnable(GL_LINE_STIPPLE);
        // The pattern sets one bit in four. The factor stretches it with the drawing's scale: at
        // 2, two pixels are drawn and six left out.
        glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x1111);
        const LitDimensionLine::Segment base{line.m_startFoot, line.m_endFoot};
        DrawDimensionSegments({&base, 1});
    }

    CLitMatRender current;
    current.Capture();
    // Taken from the matrix at the time of drawing, since which side of the line is left depends
    // on where it is seen from.
    const sglVec3f toViewer = current.GetModelViewFrame().GetZAxis();
    for (const LitDimensionLine::End& end : line.GetEnds(lineStyle.m_nLeaderShape, toViewer))
        LitLineEnd(end.m_nShape, lineStyle, alpha).DrawAt(end.m_tip, end.m_direction);
    DrawEndDot(line.m_startFoot, alpha, line.m_nDotKind);
    DrawEndDot(line.m_endFoot, alpha, line.m_nDotKind);
    glPopAttrib();
}
