/*
 * Draws a cutting plane as a rectangle at z = 0, with a look that depends on the pass: a
 * translucent fill with a thin dark outline in the ordinary one, a hatch with a thick orange
 * outline in others. The box given to SetPlaneBox determines both the bound and, through
 * GetCorners, the rectangle. DrawCuttingPlane saves the OpenGL state and restores it at its end,
 * so its helpers leave their changes behind.
 */
#include "engine/actors/cutting/LitDrawCuttingPlane.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <GL/gl.h>

CLitDrawCuttingPlane::CLitDrawCuttingPlane() {
    setDrawFunction([](sglDrawable& self, const sglTexCoordList&) {
        static_cast<CLitDrawCuttingPlane&>(self).DrawCuttingPlane();
    });
    // The pass, the flags and the colour are read in each draw; a compiled list would freeze them.
    setDisplayListEnabled(false);
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet()});
}

void CLitDrawCuttingPlane::computeBound() {
    // A diagonal of 50 gives a cube with edges of 10.
    const float half = m_planeBox.GetDiagonal() / 10;
    m_bound = CLitBBox({-half, -half, -half}, {half, half, half});
    clearBoundDirty();
}

void CLitDrawCuttingPlane::SetPlaneBox(const CLitBBox& box) {
    m_planeBox = box;
    setDirty(SGL_DIRTY_BOUND);
}

std::array<sglVec3f, 4> CLitDrawCuttingPlane::GetCorners() const {
    // Without a scene all corners fall on the origin, and the rectangle has no area.
    if (m_planeBox.isEmpty()) return {};
    CLitBBox box = m_planeBox;
    box.Inflate(box.GetDiagonal() / 40);
    return {{{box.min.x, box.min.y, 0},
             {box.max.x, box.min.y, 0},
             {box.max.x, box.max.y, 0},
             {box.min.x, box.max.y, 0}}};
}

void CLitDrawCuttingPlane::DrawRectangle(unsigned mode) const {
    glBegin(mode);
    for (const sglVec3f& corner : GetCorners())
        glVertex3fv(corner.data());
    glEnd();
}

void CLitDrawCuttingPlane::DrawCuttingPlane() const {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitRenderer* const renderer = dc.GetRenderer();
    // Returns belong before glPushAttrib, as each push needs its glPopAttrib.
    if (!m_bRectangleShown || !renderer || !renderer->GetViewportManager()) return;
    const bool highlighted = dc.m_nPass != LIT_PASS_ORDINARY;
    if (!m_bCutting && !highlighted) return;
    const float pixel = ScreenToDrawnPixels(1);

    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_POLYGON_BIT |
                 GL_POLYGON_STIPPLE_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_CURRENT_BIT);
    CLitRenderer::DisableClipPlanes();
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    // The fill is translucent: if it wrote depth, it would hide what is drawn behind it later.
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Behind the caps, which lie in the same plane.
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(2, 4);
    if (highlighted) {
        glEnable(GL_POLYGON_STIPPLE);
        glPolygonStipple(GetHatchStipple());
    } else {
        glColor4ub(m_fillColor.m_nRed, m_fillColor.m_nGreen, m_fillColor.m_nBlue,
                   m_fillColor.m_nAlpha);
    }
    DrawRectangle(GL_QUADS);

    if (highlighted) {
        glColor4ub(255, 128, 0, 128);
        glDepthFunc(GL_ALWAYS);
    } else {
        glColor4ub(25, 25, 25, 255);
    }
    glLineWidth((highlighted ? 3 : 1) * pixel);
    DrawRectangle(GL_LINE_LOOP);
    if (highlighted && m_vOffsetRef != sglVec3f{}) DrawOffsetMarker(pixel);
    glPopAttrib();
}

void CLitDrawCuttingPlane::DrawOffsetMarker(float pixel) const {
    glEnable(GL_POINT_SMOOTH);
    glPointSize(6 * pixel);
    glLineWidth(pixel);
    // Two opaque points, then the line that joins them. For a reference at (3, 4, 5) it runs from
    // (3, 4, 0), its foot on the plane, to the reference itself.
    for (const GLenum mode : {GL_POINTS, GL_LINES}) {
        glColor4ub(0, 255, 0, mode == GL_POINTS ? 255 : 128);
        glBegin(mode);
        glVertex3f(m_vOffsetRef.x, m_vOffsetRef.y, 0);
        glVertex3fv(m_vOffsetRef.data());
        glEnd();
    }
}
