/*
 * Draws leaders with immediate OpenGL calls from the points that LitLeader::GetPath supplies.
 * DrawAttachLine saves the state, sets up plain unlit drawing and passes the path on by kind to a
 * wedge, tail or line routine. Lines may finish with an end shape or a dot, and the dot can also
 * be drawn on its own because it saves the state that it changes.
 */
#include "engine/annotations/leaders/LitLeader.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <GL/gl.h>

namespace {

void DrawWedge(const LitLeader& leader, const std::vector<sglVec3f>& corners) {
    // Colours are given per corner, so smooth shading fades between base and tip. The outline
    // starts transparent at the base for both kinds of wedge, while the fill does so only for the
    // gradient one.
    const auto draw = [&](GLenum primitive, float baseAlpha, const CLitColor& tipColor) {
        glBegin(primitive);
        ApplyColorGL(leader.m_color, baseAlpha);
        glVertex3fv(corners[0].data());
        glVertex3fv(corners[1].data());
        ApplyColorGL(tipColor, leader.m_fAlpha);
        glVertex3fv(corners[2].data());
        glEnd();
    };
    LitPrimitiveBatch::Flush();
    glShadeModel(GL_SMOOTH);
    draw(GL_TRIANGLES, leader.m_nKind == LIT_ATTACH_TOOLTIP ? leader.m_fAlpha : 0, leader.m_color);
    draw(GL_LINE_LOOP, 0, {0, 0, 0});
}

void DrawCurvedTail(const LitLeader& leader, const std::vector<sglVec3f>& outline) {
    CLitColor fill = leader.m_color;
    fill.m_nAlpha = 255;
    LitPrimitiveBatch::Flush();
    ApplyColorGL(fill, leader.m_fAlpha);
    glBegin(GL_TRIANGLE_STRIP);
    // Walks the outline from both ends at once, joining the outer side to the inner. With 127
    // points the last pair is point 63 twice, the tip, which closes the strip.
    for (std::size_t i = 0; 2 * i < outline.size(); ++i) {
        glVertex3fv(outline[outline.size() - 1 - i].data());
        glVertex3fv(outline[i].data());
    }
    glEnd();
    // Squaring makes the outline fade faster than the fill: at an alpha of 0.5 it is drawn with
    // 0.25.
    ApplyColorGL({0, 0, 0}, leader.m_fAlpha * leader.m_fAlpha);
    DrawPrimitive(GL_LINE_LOOP, outline);
}

void DrawLeaderLine(const LitLeader& leader, const CLitDrawLineStyle& style,
                    const std::vector<sglVec3f>& points) {
    // The border goes first so that the line is painted over it.
    if (style.m_bBorder) {
        style.ApplyGL(leader.m_fAlpha);
        DrawPrimitive(GL_LINE_STRIP, points);
    }
    style.ApplyLineGL(leader.m_fAlpha);
    DrawPrimitive(GL_LINE_STRIP, points);
    if (leader.EndsInDot())
        DrawEndDot(leader.m_end, leader.m_fAlpha, leader.m_nKind);
    else if (style.m_nEndShape != LIT_END_NONE)
        LitLineEnd(style.m_nEndShape, style, leader.m_fAlpha)
            .DrawAt(leader.m_end, leader.m_end - points[1]);
}

} // namespace

void DrawAttachLine(const LitLeader& leader, const CLitDrawLineStyle& style) {
    const std::vector<sglVec3f> path = leader.GetPath(style, CLitDC::GetCurrent().GetViewport());
    // These groups cover the lighting, culling, stipple and width set below, and the shade model
    // that DrawWedge changes.
    glPushAttrib(GL_CURRENT_BIT | GL_LIGHTING_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_POLYGON_BIT);
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(1));
    if (leader.IsWedge())
        DrawWedge(leader, path);
    else if (leader.IsTail())
        DrawCurvedTail(leader, path);
    else
        DrawLeaderLine(leader, style, path);
    glPopAttrib();
}

float GetEndDotSize(const CLitVornic* core) {
    constexpr float WITHOUT_PAPER = 4;
    const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr;
    return paper ? float(paper->GetPointSize()) : WITHOUT_PAPER;
}

void DrawEndDot(const sglVec3f& point, float alpha, std::int32_t kind) {
    if (kind != LIT_ATTACH_MODEL && kind != LIT_ATTACH_VERTEX) return;
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    const float size = GetEndDotSize(viewport ? viewport->GetVornic() : nullptr);
    const auto draw = [&](float opacity) {
        LitLineEnd disc;
        disc.SetShape(LIT_END_ROUND);
        disc.m_fSize = size;
        ApplyColorGL({0, 0, 0}, opacity);
        disc.Draw();
        disc.m_fSize = 0.8f * size;
        ApplyColorGL({255, std::uint8_t(kind == LIT_ATTACH_MODEL ? 255 : 0), 0}, opacity);
        disc.Draw();
    };
    glPushAttrib(GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT);
    glPushMatrix();
    glTranslatef(point.x, point.y, point.z);
    // The core lies at the same depth as the black disc, so a depth written by the disc could keep
    // the core from showing.
    glDepthMask(GL_FALSE);
    // The first pass ignores depth and leaves a half-opaque dot even behind other objects; the
    // second, with the test back on, strengthens it where it is visible.
    if (glIsEnabled(GL_DEPTH_TEST)) {
        glDisable(GL_DEPTH_TEST);
        draw(alpha / 2);
        glEnable(GL_DEPTH_TEST);
    }
    draw(alpha);
    glPopMatrix();
    glPopAttrib();
}
