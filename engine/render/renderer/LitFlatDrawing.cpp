/*
 * Turns fixed-function OpenGL into flat pixel drawing for as long as an instance lives: the
 * constructor sets up the 2D projection and then the state, and the destructor undoes both in
 * reverse. The static drawing methods hold no state and use what is current, so they rely on a
 * living instance around them.
 */
#include "engine/render/renderer/LitFlatDrawing.h"

#include "engine/render/gl/LitClipPlanes.h"
#include "engine/render/renderer/LitRenderer.h"

#include <QRectF>

LitFlatDrawing::LitFlatDrawing(bool fromTop) {
    CLitRenderer::Begin2DInViewport(fromTop);
    // Has to precede the changes below, since glPopAttrib brings back only what was current here.
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT |
                 GL_LIGHTING_BIT | GL_LINE_BIT | GL_POLYGON_BIT | GL_TEXTURE_BIT);
    // At the eye, what a lens cuts away would take it along.
    LitDisableAllClipPlanes();
    for (const GLenum test : {GL_DEPTH_TEST, GL_LIGHTING, GL_CULL_FACE, GL_FOG, GL_TEXTURE_2D})
        glDisable(test);
    // Lets corners of different colours run into each other across the shape.
    glShadeModel(GL_SMOOTH);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glDepthMask(GL_FALSE);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
}

LitFlatDrawing::~LitFlatDrawing() {
    glPopAttrib();
    CLitRenderer::End2D();
}

void LitFlatDrawing::DrawShape(std::initializer_list<Corner> corners, GLenum shape) {
    glBegin(shape);
    for (const Corner& corner : corners) {
        const CLitColor& color = corner.color;
        glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
        glVertex2f(corner.x, corner.y);
    }
    glEnd();
}

void LitFlatDrawing::DrawRect(const QRectF& rect, const CLitColor& color) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
    glRectd(rect.left(), rect.top(), rect.right(), rect.bottom());
}
