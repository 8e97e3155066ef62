/*
 * Draws small shapes in OpenGL's immediate mode with whatever transform and attributes are
 * current, so callers set these up first.
 */
#include "engine/actors/axes/LitGLShapes.h"

#include "engine/scene/drawn/LitPaperScale.h"
#include "Fennix/values/LitColor.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

void SetGLColor(const CLitColor& color) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
}

void DrawVertices(unsigned mode, std::initializer_list<sglVec3f> vertices) {
    glBegin(mode);
    for (const sglVec3f& vertex : vertices)
        glVertex3fv(vertex.data());
    glEnd();
}

void DrawConeSide(float baseRadius, float topRadius, float height, int slices) {
    glBegin(GL_QUAD_STRIP);
    for (int i = 0; i <= slices; ++i) {
        // The modulo takes the last step back to angle 0, so that the strip closes on exactly its
        // first two vertices.
        const float angle = 2 * std::numbers::pi_v<float> * float(i % slices) / float(slices);
        const float x = std::cos(angle), y = std::sin(angle);
        // Perpendicular to the slope: radius 2 to 0 over height 4 gives the normal (4, 2), whose
        // product with the slope (-2, 4) is 0.
        glNormal3fv(sglVec3f{x * height, y * height, baseRadius - topRadius}.normalized().data());
        glVertex3f(x * topRadius, y * topRadius, height);
        glVertex3f(x * baseRadius, y * baseRadius, 0);
    }
    glEnd();
}

LitLineStipple::LitLineStipple(unsigned short pattern) {
    glPushAttrib(GL_LINE_BIT);
    glLineStipple(std::max(1, int(ScreenToDrawnPixels(1))), pattern);
    glEnable(GL_LINE_STIPPLE);
}

LitLineStipple::~LitLineStipple() { glPopAttrib(); }
