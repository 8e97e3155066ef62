/*
 * Gives a drawable object its place, bound and colour. The bound is lazy: GetBound and Draw call
 * UpdateBound when it isn't valid, and that runs UpdateFromAnchors before ComputeBound. Draw then
 * wraps DrawContent in the material's colour and the world matrix.
 */
#include "engine/scene/anchors/LitDraw.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/viewport/LitDC.h"

#include <GL/gl.h>

CLitDraw::CLitDraw() = default;
CLitDraw::~CLitDraw() = default;

std::size_t CLitDraw::GetMemoryUsage() const {
    return m_location.GetMemoryUsage() + (m_material ? m_material->GetObjectSize() : 0);
}

void CLitDraw::SetLocalFrame(const CLitFrame& frame) { m_location.SetFrame(frame, true); }

void CLitDraw::SetLocalAttachedFrame(const CLitFrame& frame) {
    m_location.SetAttachedFrameCopy(frame);
}

void CLitDraw::SetLocalLocation(const CLitLocation& location) { m_location = location; }

const CLitBBox& CLitDraw::GetBound() {
    if (!m_bBoundValid) UpdateBound();
    return m_bound;
}

CLitBBox CLitDraw::GetTransformedBound() {
    CLitBBox bound = GetBound();
    bound.Transform(GetLocalFrame().GetMatrix());
    return bound;
}

void CLitDraw::UpdateBound() {
    UpdateFromAnchors();
    ComputeBound();
    // Set last, so it also cancels an InvalidateBound made during the two steps before.
    m_bBoundValid = true;
}

void CLitDraw::Draw(CLitDC* dc) {
    // Must come before the matrix is pushed, because UpdateFromAnchors may move the object.
    if (!m_bBoundValid) UpdateBound();
    // Kept in a variable so that the push and the pop of the colour agree.
    const bool colored = m_material && dc->m_nPass == LIT_PASS_ORDINARY;
    if (colored) m_material->PushColor();
    PushWorldMatrix();
    DrawContent(dc);
    glPopMatrix();
    if (colored) glPopAttrib();
}

void CLitDraw::DrawAxes() {
    // Reads m_bound without updating it, so the bound has to be computed beforehand.
    const float length = m_bound.GetMaxSize() / 2;
    glPushAttrib(GL_CURRENT_BIT);
    glLineWidth(2);
    glBegin(GL_LINES);
    for (int axis = 0; axis < 3; ++axis) {
        glColor4ub(axis == 0 ? 255 : 0, axis == 1 ? 255 : 0, axis == 2 ? 255 : 0, 255);
        glVertex3f(0, 0, 0);
        glVertex3f(axis == 0 ? length : 0, axis == 1 ? length : 0, axis == 2 ? length : 0);
    }
    glEnd();
    glEnable(GL_POINT_SMOOTH);
    glPointSize(5);
    glBegin(GL_POINTS);
    glColor4ub(255, 255, 0, 255);
    glVertex3f(0, 0, 0);
    glEnd();
    glLineWidth(1);
    glPopAttrib();
}

void CLitDraw::SetMaterial(const LitRef<CLitMaterial>& material) { m_material = material; }

CLitMaterial* CLitDraw::GetMaterial() const { return m_material.get(); }
