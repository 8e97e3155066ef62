/*
 * Draws the arrow in immediate mode, as a line with a cone for its head or as solid cones with a
 * dot and a stippled axis. DrawContent saves the attributes that both styles change and restores
 * them afterwards, so DrawLine and DrawSolid needn't undo their depth, width, stipple or colour
 * settings.
 */
#include "engine/viewport/LitDrawArrow.h"

#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <memory>

#include <GL/glu.h>

namespace {

/// Around the Z axis, from the origin on.
void DrawCone(float baseRadius, float topRadius, float height) {
    const std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)> quadric(gluNewQuadric(),
                                                                           &gluDeleteQuadric);
    gluCylinder(quadric.get(), baseRadius, topRadius, height, 16, 1);
}

void DrawSegment(float from, float to) {
    glBegin(GL_LINES);
    glVertex3f(0, 0, from);
    glVertex3f(0, 0, to);
    glEnd();
}

void DrawOrigin(float size) {
    glPointSize(ScreenToDrawnPixels(size));
    glBegin(GL_POINTS);
    glVertex3f(0, 0, 0);
    glEnd();
}

} // namespace

void CLitDrawArrow::DrawContent(CLitDC*) {
    glPushAttrib(GL_CURRENT_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT);
    if (m_nStyle == LIT_LINE)
        DrawLine();
    else
        DrawSolid();
    glPopAttrib();
}

void CLitDrawArrow::DrawLine() const {
    glDepthFunc(GL_ALWAYS);
    glLineWidth(ScreenToDrawnPixels(3));
    CLitRenderer::SmoothLines();
    DrawSegment(m_fLength, 0);
    DrawOrigin(8);
    // The head comes on top of the length: with the defaults it reaches from z = 1 to 1.4.
    glPushMatrix();
    glTranslatef(0, 0, m_fLength);
    DrawCone(m_fHeadRadius, 0, m_fHeadLength);
    glPopMatrix();
}

void CLitDrawArrow::DrawSolid() const {
    glPushMatrix();
    // With the defaults the head widens from z = 0.075 to 0.475, and the shaft, 0.6 long, ends at
    // 1.075.
    glTranslatef(0, 0, m_fHeadRadius / 4);
    DrawCone(0, m_fHeadRadius, m_fHeadLength);
    glTranslatef(0, 0, m_fHeadLength);
    DrawCone(m_fHeadRadius / 3, m_fHeadRadius / 2, m_fLength - m_fHeadLength);
    glPopMatrix();

    glEnable(GL_POINT_SMOOTH);
    glColor4ub(0, 0, 0, 255);
    DrawOrigin(8);
    glColor4ub(255, 255, 0, 255);
    DrawOrigin(6);

    glColor4ub(255, 255, 255, 128);
    glEnable(GL_LINE_STIPPLE);
    // 0x3333 sets two bits and clears two in turn; a factor of 2 makes dashes and gaps of four
    // pixels each.
    glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x3333);
    glLineWidth(ScreenToDrawnPixels(1));
    DrawSegment(-3 * m_fLength, 3 * m_fLength);
}
