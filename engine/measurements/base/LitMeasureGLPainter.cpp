/*
 * Draws the shapes of a measurement at once in OpenGL. Dimension lines, arrowheads and dots go to
 * shared drawing functions, and strokes take their look from the label's line style. Mark sets
 * width, colour and stipple anew at each call and leaves them set. Marks with a hidden alpha and
 * the plane square pass through DrawHiddenAndVisible, which draws them once behind geometry and
 * once before it.
 */
#include "engine/measurements/base/LitMeasureGLPainter.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <GL/gl.h>

namespace {

// The factor grows with the screen's pixel ratio, so that dashes keep their apparent length: where
// one screen pixel is 2 drawn ones, a factor of 2 becomes 4. OpenGL itself clamps the factor to
// between 1 and 256.
void SetMarkStipple(std::uint16_t pattern, std::int32_t factor) {
    if (pattern == LitMarkLook::SOLID) return glDisable(GL_LINE_STIPPLE);
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(factor * qRound(ScreenToDrawnPixels(1)), pattern);
}

/// Calls `draw(hidden)` for what lies behind geometry, then for what lies before it.
template <class Draw>
void DrawHiddenAndVisible(Draw draw) {
    // This bit covers both the depth test's switch and its function, so glPopAttrib brings back
    // what the caller had.
    glPushAttrib(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    // GL_GREATER and GL_LEQUAL complement each other: against the same stored depth, a fragment
    // passes just one of them, and equal depth counts as visible.
    glDepthFunc(GL_GREATER);
    draw(true);
    glDepthFunc(GL_LEQUAL);
    draw(false);
    glPopAttrib();
}

} // namespace

LitMeasureGLPainter::LitMeasureGLPainter(const CLitDrawText& label, const LitLabelLayout& layout)
    : LitMeasurePainter(label.GetTextPosition(), layout.m_frame.GetOrigin(), label.m_nAttachKind),
      m_label(label),
      m_layout(layout),
      m_style(label.GetLineStyle()) {}

void LitMeasureGLPainter::Dimension(const LitDimensionLine& line) {
    DrawDimensionLine(line, m_layout.m_fAlpha, *m_label.m_BorderStyle, *m_style);
}

void LitMeasureGLPainter::Stroke(Points points, float) {
    if (m_style->m_bBorder) {
        m_style->ApplyGL(m_layout.m_fAlpha);
        DrawPrimitive(GL_LINE_STRIP, points);
    }
    m_style->ApplyLineGL(m_layout.m_fAlpha);
    DrawPrimitive(GL_LINE_STRIP, points);
}

// Without a document or its paper manager, the width falls back to one screen pixel.
float LitMeasureGLPainter::GetRedLineWidth() const {
    const CLitVornic* const core = m_label.GetVornic();
    const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr;
    return paper ? PaperToDrawnPixels(float(paper->GetQuotationRedLineWidth()))
                 : ScreenToDrawnPixels(1);
}

void LitMeasureGLPainter::Mark(Points points, const LitMarkLook& look) {
    float width = look.m_fWidth > 0 ? ScreenToDrawnPixels(look.m_fWidth) : GetRedLineWidth();
    // Clamped before the choice below, so that the limit holds for a point's diameter as well as
    // for a line.
    ClampLineWidth(width);
    const bool single = points.size() == 1;
    single ? glPointSize(width) : glLineWidth(width);
    if (single) glEnable(GL_POINT_SMOOTH);
    const auto draw = [&](bool hidden) {
        const auto [red, green, blue] = look.m_color;
        ApplyColorGL({red, green, blue, hidden ? look.m_nHiddenAlpha : look.m_nAlpha},
                     m_layout.m_fAlpha);
        SetMarkStipple(hidden ? look.m_nHiddenStipple : look.m_nStipple, look.m_nStippleFactor);
        DrawPrimitive(single ? GL_POINTS : GL_LINE_STRIP, points);
    };
    // With a hidden alpha of 0, the mark is drawn once, under the depth state that the caller has
    // set.
    look.m_nHiddenAlpha ? DrawHiddenAndVisible(draw) : draw(false);
}

void LitMeasureGLPainter::Arrow(const sglVec3f& tip, const sglVec3f& direction) {
    LitLineEnd(m_style->m_nLeaderShape, *m_style, m_layout.m_fAlpha).DrawAt(tip, direction);
}

void LitMeasureGLPainter::Dot(const sglVec3f& point, std::int32_t kind,
                              std::optional<LitMeasureComponent>) {
    DrawEndDot(point, m_layout.m_fAlpha, kind);
}

void LitMeasureGLPainter::Sector(const sglVec3f& vertex, Points arc) {
    // The parts that are seen through it are left to the mouse.
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    if (mode == GL_SELECT) return;
    // Batched primitives have to go out first to keep their place in the drawing order, and before
    // glBegin, which allows hardly any other calls until glEnd.
    LitPrimitiveBatch::Flush();
    glBegin(GL_TRIANGLE_FAN);
    // With smooth shading, the white fades from the vertex to nothing at the arc: at full label
    // opacity, alpha 64 is about 32 halfway.
    ApplyColorGL({255, 255, 255, 64}, m_layout.m_fAlpha);
    glVertex3fv(vertex.data());
    ApplyColorGL({255, 255, 255, 0});
    for (const sglVec3f& point : arc)
        glVertex3fv(point.data());
    glEnd();
}

void LitMeasureGLPainter::PlaneSquare(const CLitFrame& plane) {
    const float half = ScreenToDrawnPixels(17) * m_layout.m_fScale;
    const sglVec3f center = plane.GetOrigin();
    // Normalized first, so that a scaled plane doesn't change the size of the square.
    const sglVec3f x = plane.GetXAxis().normalized() * half;
    const sglVec3f y = plane.GetYAxis().normalized() * half;
    // The corners go round the square, as GL_QUADS needs; in another order the sides would cross.
    const std::array corners{center - x - y, center - x + y, center + x + y, center + x - y};
    // The square lies in a face of the model, and must win the depth test against it.
    glPushAttrib(GL_POLYGON_BIT);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glEnable(GL_POLYGON_OFFSET_LINE);
    // Negative offsets pull the square towards the viewer. The outline needs the LINE switch as
    // well, since it is a polygon drawn in line mode.
    glPolygonOffset(-1, -2);
    DrawHiddenAndVisible([&](bool hidden) {
        // Set in each pass, because the first one ends in line mode.
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        ApplyColorGL({255, 255, 255, 68}, m_layout.m_fAlpha);
        DrawPrimitive(GL_QUADS, corners);
        glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
        ApplyColorGL({0, 0, 0, 96}, m_layout.m_fAlpha);
        glLineWidth(ScreenToDrawnPixels(hidden ? 1 : 2));
        SetMarkStipple(hidden ? LitMarkLook::DASHED : LitMarkLook::SOLID, 1);
        DrawPrimitive(GL_QUADS, corners);
    });
    glPopAttrib();
}
