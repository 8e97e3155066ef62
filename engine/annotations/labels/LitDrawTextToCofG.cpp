/*
 * Draws a label that points either at the center of a box or at the origins of several anchor
 * frames, and gives it a second icon. SetAnchorFrames supplies both kinds of target, and
 * ShowsBox() decides which one the leader ends and the drawing use. Layout comes from
 * CLitDrawText, and the same icon area serves for drawing, for the label's room and for hit tests,
 * so these agree. Marks and box are drawn directly with GL, between flushes of the primitive
 * batch.
 */
#include "engine/annotations/labels/LitDrawTextToCofG.h"

#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <GL/gl.h>

namespace {

/// In pixels of an ordinary screen.
constexpr float POINT_ICON_SIZE = 18, POINT_MARK_SIZE = 3, POINT_AXIS_LENGTH = 35;

} // namespace

// The caller owns the new label.
CLitDrawTextToCofG* CLitDrawTextToCofG::Clone() const {
    auto* const copy = new CLitDrawTextToCofG;
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawTextToCofG::CopyFrom(const CLitModifiable& source) {
    CLitDrawText::CopyFrom(source);
    const auto* const label = dynamic_cast<const CLitDrawTextToCofG*>(&source);
    // A source of another class hands over only what the base class copies, and the fields below
    // keep their values.
    if (!label) return;
    SetAnchorFrames(label->m_anchorFrames, label->m_box);
    m_nDrawStyle = label->m_nDrawStyle;
    m_bShowAxes = label->m_bShowAxes;
    m_fValue = label->m_fValue;
    m_secondIcon = label->m_secondIcon;
}

void CLitDrawTextToCofG::SetAnchorFrames(std::vector<CLitFrame> frames, const CLitBBox& box) {
    // Equal frames and box return early, so setting the same targets repeatedly does not mark the
    // bounds as dirty.
    if (frames == m_anchorFrames && box.min == m_box.min && box.max == m_box.max) return;
    m_anchorFrames = std::move(frames);
    m_box = box;
    setDirty(SGL_DIRTY_BOUND);
}

// One end for a box, otherwise one per anchor frame, and none if there are no frames.
std::vector<sglVec3f> CLitDrawTextToCofG::GetLeaderEnds() const {
    if (ShowsBox()) return {m_box.GetCenter()};
    std::vector<sglVec3f> points;
    for (const CLitFrame& frame : m_anchorFrames)
        points.push_back(frame.GetOrigin());
    return points;
}

// Follows the screen and not the line height. With a pixel ratio of 2, a line scale of 1 and a
// layout scale of 0.5, the size is 18 * 2 * 0.5 = 18 units. Without a viewport the enlargement is
// 1.
float CLitDrawTextToCofG::GetIconSize(const LitLabelLayout& layout,
                                      const CLitViewport* viewport) const {
    const double enlargement =
        viewport ? viewport->GetPixelRatio() * viewport->GetHighResLineScale() : 1;
    return POINT_ICON_SIZE * float(enlargement) * layout.m_fScale;
}

QRectF CLitDrawTextToCofG::GetSecondIconArea(const LitLabelLayout& layout,
                                             const CLitViewport* viewport) const {
    // Beside a link icon the second one takes the opposite side, so they don't overlap. Alone, it
    // takes the side the link icon would have had.
    const bool left = GetLinkIcon() ? !layout.m_bIconLeft : layout.m_bIconLeft;
    return m_secondIcon.GetArea(layout, left, GetIconSize(layout, viewport));
}

QRectF CLitDrawTextToCofG::GetBoxWithIcons(const LitLabelLayout& layout,
                                           const CLitViewport* viewport) const {
    return CLitDrawText::GetBoxWithIcons(layout, viewport) | GetSecondIconArea(layout, viewport);
}

bool CLitDrawTextToCofG::IsOverSecondIcon(const CLitViewport* viewport, const QPoint& point) {
    const std::optional<LitWindowLabel> label =
        GetSecondIcon() ? LayOutInWindow(viewport) : std::nullopt;
    return label && label->ToWindow(GetSecondIconArea(*label, viewport)).contains(point);
}

void CLitDrawTextToCofG::DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) {
    // Without an attachment the box and the anchor marks are left out as well, not just the
    // leaders.
    if (m_nAttachKind == LIT_ATTACH_NONE) return;
    if (ShowsBox()) return DrawBoxLeader(view, layout);
    DrawAnchorMarks(layout);
    CLitDrawText::DrawLeaders(view, layout);
}

void CLitDrawTextToCofG::DrawIcons(const LitLabelLayout& layout) {
    CLitDrawText::DrawIcons(layout);
    const CLitDC& dc = CLitDC::GetCurrent();
    if (!GetSecondIcon() || (dc.m_nPass == LIT_PASS_ORDINARY && !IsPicking())) return;
    // The area is computed now and captured by value, because the layout is only a reference and
    // may be gone when the picture is drawn. The label itself is captured by pointer and has to
    // live until then.
    LitPrimitiveBatch::DrawAfterwards([this, area = GetSecondIconArea(layout, dc.GetViewport())] {
        m_secondIcon.DrawPicture(area, 1);
    });
}

void CLitDrawTextToCofG::DrawBoxLeader(const LitLabelView& view,
                                       const LitLabelLayout& layout) const {
    glLineWidth(ScreenToDrawnPixels(1));
    ApplyColorGL({0, 0, 255}, layout.m_fAlpha);
    LitPrimitiveBatch::Flush();
    m_box.Draw(LIT_BBOX_OUTLINE);

    // A faint line in the width of the label's outline, whatever the kind of leader.
    LitLeader leader = MakeLeader(view, layout, m_box.GetCenter());
    // Kinds that end in a dot keep it, and the others become a plain line.
    if (!leader.EndsInDot()) leader.m_nKind = LIT_ATTACH_LINE;
    LitValue<CLitDrawLineStyle> style(*m_BorderStyle);
    style->m_pLineStroke->m_color = {0, 0, 0, 128};
    // The leader's points are in the layout's frame, unlike the box above, which is drawn in the
    // label's own coordinates. The matrix pushed here is taken off again by glPopMatrix.
    layout.m_frame.PushGLMatrix();
    DrawAttachLine(leader, *style);
    glPopMatrix();
}

void CLitDrawTextToCofG::DrawAnchorMarks(const LitLabelLayout& layout) const {
    // Saves the depth, line and point state changed below. The current color is not among these
    // groups, so it stays changed after glPopAttrib.
    glPushAttrib(GL_DEPTH_BUFFER_BIT | GL_LINE_BIT | GL_POINT_BIT);
    ApplyColorGL({255, 0, 0, 128}, layout.m_fAlpha);
    // The dots of these leaders are as large as the sheet makes them, and may be smaller.
    if (m_nAttachKind != LIT_ATTACH_MODEL && m_nAttachKind != LIT_ATTACH_VERTEX) {
        LitPrimitiveBatch::Flush();
        glEnable(GL_POINT_SMOOTH);
        glPointSize(ScreenToDrawnPixels(POINT_MARK_SIZE));
        glBegin(GL_POINTS);
        for (const CLitFrame& frame : m_anchorFrames)
            glVertex3fv(frame.GetOrigin().data());
        glEnd();
    }

    if (m_bShowAxes) {
        LitPrimitiveBatch::Flush();
        // Line widths and point sizes are given to GL in pixels, but this length is in units and
        // needs the layout's scale. If 35 pixels are drawn as 35, a scale of 0.5 makes it 17.5.
        const float length = ScreenToDrawnPixels(POINT_AXIS_LENGTH) * layout.m_fScale;
        glLineWidth(ScreenToDrawnPixels(1));
        glEnable(GL_DEPTH_TEST);
        // Draws the axes twice against the depth buffer: solid where nothing lies in front, then
        // dashed where something hides them.
        for (const bool hidden : {false, true}) {
            glDepthFunc(hidden ? GL_GREATER : GL_LEQUAL);
            hidden ? glEnable(GL_LINE_STIPPLE) : glDisable(GL_LINE_STIPPLE);
            // The pattern alternates two bits on and two off, and the factor stretches it with the
            // screen. At a factor of 2, dashes and gaps are 4 pixels long.
            glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x3333);
            glBegin(GL_LINES);
            for (const CLitFrame& frame : m_anchorFrames) {
                glVertex3fv(frame.GetOrigin().data());
                // The axis is normalized so that a scaled anchor frame doesn't alter the length on
                // the screen.
                glVertex3fv((frame.GetOrigin() + frame.GetXAxis().normalized() * length).data());
            }
            glEnd();
        }
    }
    glPopAttrib();
}
