#include "engine/geometry/math/LitCurve.h"

#include <cmath>

#include <GL/gl.h>

#include "Fennix/property/LitCmp.h"

namespace {

constexpr float kCircle = std::numbers::pi_v<float> * 2;

void drawDashed(GLushort pattern, const sglVec3f& from, const sglVec3f& to) {
    glPushAttrib(GL_LINE_BIT);
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(1, pattern);
    glBegin(GL_LINES);
    glVertex3fv(from.data());
    glVertex3fv(to.data());
    glEnd();
    glPopAttrib();
}

} // namespace

void CLitCurve::Render(bool full) const {
    m_frFrame->PushGLMatrix();
    DrawLocal(full);
    glPopMatrix();
}

CLitBBox CLitCurve::GetBound() const {
    CLitBBox box = GetLocalBound();
    box.Transform(m_frFrame->GetMatrix());
    return box;
}

bool CLitArc::SetAngle(double angle) {
    m_dAngle = angle;
    if (!CLitCmp<float>::Default().IsEqual(float(angle), kCircle)) return false;
    m_bFull = true;
    return true;
}

void CLitArc::SetFull() {
    m_bFull = true;
    m_dAngle = kCircle;
}

void CLitArc::DrawLocal(bool full) const {
    constexpr int SEGMENTS = 128;
    const double sweep = full ? kCircle : m_dAngle;
    glBegin(GL_LINE_STRIP);
    for (int i = 0; i <= SEGMENTS; ++i) {
        const double angle = i * sweep / SEGMENTS;
        glVertex3f(float(m_dRadius * std::cos(angle)), float(m_dRadius * std::sin(angle)), 0);
    }
    glEnd();

    const float radius = float(m_dRadius);
    glPushAttrib(GL_LINE_BIT);
    glLineWidth(1);
    drawDashed(0x0CFF, {0, 0, -radius}, {0, 0, radius});
    glPopAttrib();
}

CLitBBox CLitArc::GetLocalBound() const {
    const float radius = float(m_dRadius);
    return {{radius, radius, 0}, {-radius, -radius, 0}};
}

void CLitLine::DrawLocal(bool) const {
    const sglVec3f end{float(m_dLength), 0, 0};
    glDepthFunc(GL_LEQUAL);
    glBegin(GL_LINES);
    glVertex3f(0, 0, 0);
    glVertex3fv(end.data());
    glEnd();
    glDepthFunc(GL_GREATER);
    drawDashed(0x0F0F, {}, end);
    glDepthFunc(GL_LEQUAL);
}

CLitBBox CLitLine::GetLocalBound() const {
    return {{-0.01f, -0.01f, -0.01f}, {float(m_dLength), 0.01f, 0.01f}};
}
