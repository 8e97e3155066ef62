/*
 * Prepares OpenGL for gizmos and offers the primitives they are drawn with. The constructor saves
 * attributes and matrix and the destructor restores them, so an instance must outlive the drawing
 * calls that rely on it. The static methods draw with whatever matrix and state are current.
 */
#include "engine/interaction/gizmos/LitGizmoDrawing.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <cmath>

#include <GL/gl.h>

LitGizmoDrawing::LitGizmoDrawing(float scale) {
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                 GL_LIGHTING_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_POLYGON_BIT | GL_TRANSFORM_BIT);
    CLitRenderer::DisableClipPlanes();
    for (const GLenum capability : {GL_LIGHTING, GL_CULL_FACE, GL_POLYGON_STIPPLE, GL_LINE_STIPPLE})
        glDisable(capability);
    for (const GLenum capability : {GL_BLEND, GL_POINT_SMOOTH, GL_DEPTH_CLAMP})
        glEnable(capability);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glShadeModel(GL_SMOOTH);
    // Gizmos leave the depth buffer unchanged, so they hide nothing that is drawn after them.
    glDepthMask(GL_FALSE);
    CLitRenderer::SmoothLines();
    // The attribute stack doesn't hold matrices, so this one is saved separately.
    glPushMatrix();
    glScalef(scale, scale, scale);
}

LitGizmoDrawing::~LitGizmoDrawing() {
    // Goes before glPopAttrib, which also restores the matrix mode: the matrix must come off the
    // stack it was pushed on.
    glPopMatrix();
    glPopAttrib();
}

void LitGizmoDrawing::DrawStrip(std::span<const sglVec3f> points, float width,
                                const CLitColor& color) {
    SetGLColor(color);
    // OpenGL doesn't accept a line width between glBegin and glEnd.
    glLineWidth(ScreenToDrawnPixels(width));
    glBegin(GL_LINE_STRIP);
    for (const sglVec3f& point : points)
        glVertex3fv(point.data());
    glEnd();
}

void LitGizmoDrawing::DrawLine(const sglVec3f& from, const sglVec3f& to, float width,
                               const CLitColor& color) {
    const sglVec3f ends[] = {from, to};
    DrawStrip(ends, width, color);
}

void LitGizmoDrawing::DrawPoint(const sglVec3f& point, float size, const CLitColor& color) {
    SetGLColor(color);
    glPointSize(ScreenToDrawnPixels(size));
    DrawVertices(GL_POINTS, {point});
}

void LitGizmoDrawing::DrawSector(const sglVec3f& center, std::span<const sglVec3f> rim,
                                 const CLitColor& inner, const CLitColor& outer) {
    glBegin(GL_TRIANGLE_FAN);
    SetGLColor(inner);
    glVertex3fv(center.data());
    // Changing the colour after the centre vertex gives the gradient, which needs the smooth
    // shading set by the constructor.
    SetGLColor(outer);
    for (const sglVec3f& point : rim)
        glVertex3fv(point.data());
    glEnd();
}

sglVec3f LitGizmoDrawing::OnCircle(double radius, double radians) {
    // Radius 2 at a quarter turn gives (0, 2, 0), up to rounding.
    return {float(radius * std::cos(radians)), float(radius * std::sin(radians)), 0};
}

bool LitGizmoDrawing::IsPicking() {
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    return mode == GL_SELECT;
}
