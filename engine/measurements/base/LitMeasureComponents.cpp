/*
 * Turns the shapes of a measurement into separate drawables for vector output and appends them to
 * the caller's list. Strips from Dimension, Stroke and the inherited Line all end in Mark, which
 * makes a polyline with its own copy of a line style. Arrowheads from Dimension and Arrow go
 * through AppendEnd, which places each one by a frame.
 */
#include "engine/measurements/base/LitMeasureComponents.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/annotations/lines/LitDrawPolyline.h"

LitMeasureComponents::LitMeasureComponents(std::vector<FramedComponent>& list,
                                           const CLitDrawText& label, const LitWindowLabel& layout)
    : LitMeasurePainter(label.GetTextPosition(), layout.m_frame.GetOrigin(), label.m_nAttachKind),
      m_list(list),
      m_label(label),
      m_layout(layout),
      m_style(label.GetLineStyle()) {}

void LitMeasureComponents::Dimension(const LitDimensionLine& line) {
    for (const auto& end : line.GetEnds(m_style->m_nLeaderShape, m_layout.m_view.m_eye.GetZAxis()))
        AppendEnd(end);
    for (const LitDimensionLine::Segment& segment : line.GetLines())
        Stroke(segment, 1);
    for (const LitDimensionLine::Segment& segment : line.GetOvershoot())
        Stroke(segment, 1);
    // The look's default pattern is OUTPUT_DOTTED, so naming the output style is enough here.
    if (line.m_bDottedBase)
        Line(line.m_startFoot, line.m_endFoot, {.m_output = LitMarkLook::DIMENSION_LINE});
    for (const sglVec3f& foot : {line.m_startFoot, line.m_endFoot})
        Dot(foot, line.m_nDotKind, LIT_COMPONENT_FOOT);
}

void LitMeasureComponents::Stroke(Points points, float outputWidth) {
    Mark(points, {.m_output = LitMarkLook::DIMENSION_LINE,
                  .m_nOutputPattern = -1,
                  .m_fOutputWidth = outputWidth});
}

void LitMeasureComponents::Mark(Points points, const LitMarkLook& look) {
    // A look is SCREEN_ONLY by default, so a mark gets into the output only if its caller names a
    // style.
    if (look.m_output == LitMarkLook::SCREEN_ONLY) return;
    // The width is multiplied in place, so each mark needs its own clone: on a shared style, a
    // factor of 0.75 would leave 0.5625 of the width at the second mark.
    const LitRef<CLitDrawLineStyle> style =
        LitClone(look.m_output == LitMarkLook::LABEL_LINE ? *m_label.m_BorderStyle : *m_style);
    style->m_pLineStroke->SetPattern(look.m_nOutputPattern);
    style->m_pLineStroke->m_fWidth *= look.m_fOutputWidth;
    // Arrowheads are components of their own.
    style->m_nStartShape = style->m_nEndShape = LIT_END_NONE;
    const auto line = LitMake<CLitDrawPolyline>(style, m_label.GetOwner());
    line->SetPoints({points.begin(), points.end()});
    line->m_nOpacity = m_label.GetTextAlpha();
    line->m_bAlwaysInFront = m_label.IsStayOnTop();
    m_list.push_back({line});
}

void LitMeasureComponents::Arrow(const sglVec3f& tip, const sglVec3f& direction) {
    AppendEnd({tip, direction, m_style->m_nLeaderShape});
}

void LitMeasureComponents::AppendEnd(const LitDimensionLine::End& end) {
    m_list.push_back(
        {LitMake<CLitDrawExtremity>(LitLineEnd(end.m_nShape, *m_style, m_layout.m_fAlpha)),
         LitLineEnd::MakeFrame(end.m_tip, end.m_direction)});
}

void LitMeasureComponents::Dot(const sglVec3f& point, std::int32_t,
                               std::optional<LitMeasureComponent> number) {
    // LIT_COMPONENT_PLAIN is a number too, though it is -1, and does give a dot.
    if (!number) return;
    const auto dot = LitMake<CLitDrawExtremity>();
    dot->SetShape(LIT_END_ROUND);
    dot->m_fSize = GetEndDotSize(m_label.GetVornic());
    CLitFrame frame;
    frame.SetOrigin(point);
    m_list.push_back({dot, frame, *number});
}
