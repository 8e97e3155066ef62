/*
 * Marks the joint of a linked group with an axis line and, as the link allows, a turning arrow or
 * two cones, plus a sector for active turning limits. For each axis to show, the indicator pushes
 * a frame whose Z is the joint's axis, and the symbol then draws around the origin in immediate
 * mode. Colours are translucent, so the indicator turns blending on first, and it restores the
 * OpenGL state at the end.
 */
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "Fennix/values/LitColor.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <GL/glu.h>

#include <array>
#include <cmath>
#include <memory>

namespace {

const std::array<CLitColor, 3> s_linkColors = {CLitColor(255, 0, 0, 128), CLitColor(0, 255, 0, 128),
                                               CLitColor(0, 0, 255, 128)};

// The remainder lets callers ask for the axes after a given one: for axis 2, axis + 1 is column 0
// and axis + 2 is column 1.
sglVec3f GetAxis(const CLitFrame& frame, int axis) { return frame.GetMatrix().column(axis % 3); }

void SetColor(const CLitColor& color, double opacity = 1) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, GLubyte(color.m_nAlpha * opacity));
}

// Only emits vertices, so it belongs between glBegin and glEnd. Angles are in radians, and both
// ends are hit because 16 points make 15 gaps; fewer than 2 points would divide by zero.
void DrawArc(double radius, double from, double to, int points) {
    for (int i = 0; i < points; ++i) {
        const double angle = from + i * (to - from) / (points - 1);
        glVertex3d(std::cos(angle) * radius, std::sin(angle) * radius, 0);
    }
}

/// Draws the symbols of one link with the joint's axis along z and the joint at the origin.
class LinkSymbol {
public:
    LinkSymbol(double size, const CLitColor& color) : m_dSize(size), m_color(color) {}

    void DrawAxis() const {
        SetColor(m_color);
        glLineWidth(ScreenToDrawnPixels(2));
        CLitRenderer::SmoothLines();
        glEnable(GL_LINE_STIPPLE);
        glLineStipple(qRound(ScreenToDrawnPixels(1)), 0xCCCC);
        glBegin(GL_LINES);
        glVertex3d(0, 0, -m_dSize);
        glVertex3d(0, 0, m_dSize);
        glEnd();
        glDisable(GL_LINE_STIPPLE);
    }

    void DrawShift() const {
        const std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)> cone(gluNewQuadric(),
                                                                            &gluDeleteQuadric);
        for (const double end : {1.0, -1.0}) {
            glPushMatrix();
            // The mirroring comes before the shift, so the second pass puts the cone at -size with
            // its tip outwards. For a size of 100 the tips lie at 110 and -110.
            glScaled(1, 1, end);
            glTranslated(0, 0, m_dSize);
            gluCylinder(cone.get(), m_dSize * 0.025, 0, m_dSize * 0.1, 10, 1);
            glPopMatrix();
        }
    }

    void DrawTurn() const {
        const auto arrow = LitMake<CLitDrawRLArrowCircular>();
        arrow->m_fLength = float(m_dSize * 0.25);
        arrow->m_fillColor = m_color;
        arrow->SetAngle(270);
        // As thin as the axis, which a border would cover, with a head like those of a shift.
        arrow->m_nAspectRatio = LIT_SIZING_WORLD;
        // The thickness has to precede the head: a new arrow's head follows its first thickness,
        // which would overwrite the values below. A size of 90 gives a thickness of 1, a half
        // width of 2.25 and a head length of 9.
        arrow->SetThickness(float(m_dSize / 90));
        arrow->m_fHeadHalfWidth = float(m_dSize * 0.025);
        arrow->m_fHeadLength = float(m_dSize * 0.1);
        arrow->m_style->m_bBorder = false;
        arrow->drawImpl({});
    }

    /// What the limits allow, and where the group stands.
    void DrawRange(double minimum, double maximum, sglVec3f direction) const {
        SetColor(m_color, 0.4);
        glBegin(GL_TRIANGLE_FAN);
        glVertex3d(0, 0, 0);
        DrawArc(m_dSize / 4.5, minimum, maximum, 16);
        glEnd();
        // Dropping z projects the direction into the plane of the turn. The line is a little
        // shorter than the sector's radius, about 21.7 against 22.2 for a size of 100.
        direction.z = 0;
        direction = direction.normalized() * float(m_dSize / 4.6);
        SetColor(CLitColor(220, 230, 0, 150));
        glBegin(GL_LINES);
        glVertex3d(0, 0, 0);
        glVertex3f(direction.x, direction.y, 0);
        glEnd();
    }

private:
    const double m_dSize;
    const CLitColor m_color;
};

} // namespace

void CLitKAssyGroup::DrawLinkIndicator() {
    CLitKAssyGroup* const parent = GetParent() ? GetParent()->AsKGroup() : nullptr;
    const bool turns = m_nLinkType == LIT_LINK_PIVOT || m_nLinkType == LIT_LINK_SPHERICAL;
    const bool shifts = m_nLinkType == LIT_LINK_LINEAR;
    if (!m_kineLink || !parent || !(turns || shifts)) return;

    // Both pivots get the parent's handedness, so their axes can be compared.
    const bool mirrored = CLitFrame::IsMirrored(parent->GetWorldFrame().GetMatrix());
    const CLitFrame base = GetJointPivot(parent, parent->GetWorldLocation(), mirrored),
                    pivot = GetJointPivot(this, GetWorldLocation(), mirrored);
    const sglVec3f center = GetWorldAttachedFrame().GetOrigin();
    // Saves the enable flags, line width, stipple and colour that the symbols change. It comes
    // after the early return, so each push meets its pop below.
    glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    glDisable(GL_LIGHTING);
    glEnable(GL_BLEND);
    for (int axis = 0; axis < 3; ++axis) {
        if (m_nLinkType != LIT_LINK_SPHERICAL && axis != m_nLinkAxis) continue;
        // X and Y are the two axes after the joint's, in cyclic order, which makes Z the joint's
        // own axis.
        const CLitFrame joint(center, GetAxis(base, axis + 1), GetAxis(base, axis + 2));
        joint.PushGLMatrix();
        // One and a half times the gizmos' size, wherever the joint is.
        const LinkSymbol symbol(CLitRenderer::GetMarkerScale() * 200.0,
                                s_linkColors[std::size_t(axis)]);
        symbol.DrawAxis();
        if (turns) symbol.DrawTurn();
        if (shifts) symbol.DrawShift();
        // Limits for turning start at index 3. Angles count from the joint's X, the base's next
        // axis, so the pivot's same axis shows the present turn: 30 degrees about axis 2 gives
        // (cos 30, sin 30, 0) here.
        if (turns && m_kineLink->m_bBoundariesActive)
            symbol.DrawRange(m_kineLink->m_fMin[std::size_t(3 + axis)],
                             m_kineLink->m_fMax[std::size_t(3 + axis)],
                             joint.VectorToLocal(GetAxis(pivot, axis + 1)));
        glPopMatrix();
    }
    glPopAttrib();
}
