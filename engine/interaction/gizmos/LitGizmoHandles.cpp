/*
 * Draws a gizmo's handles (arrows, plane sectors, rings and the centre ball) with immediate mode
 * OpenGL, in each handle's own coordinates. DrawContent serves both display and picking: while
 * picking, arrows and rings add wide geometry that is easier to hit, and the highlight pass makes
 * lines thicker and fills stronger. Sectors and rings share the two-sided fill, which reads the
 * current modelview matrix to learn which side is seen, so it gives the right answer only while
 * the handle is being drawn.
 */
#include "engine/interaction/gizmos/LitGizmoHandles.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/interaction/gizmos/LitGizmoDrawing.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"

#include <QtMath>

#include <algorithm>

#include <GL/gl.h>
#include <GL/glu.h>

namespace {

// Hovering isn't stored in the handle: the pass being drawn tells it.
bool IsHandleHovered(const CLitDC& dc) { return dc.m_nPass == LIT_PASS_HIGHLIGHT; }

sglVec3f OnHandleCircle(float radius, int degrees) {
    return LitGizmoDrawing::OnCircle(radius, qDegreesToRadians(double(degrees)));
}

// Only the upper end is clamped, so the alpha passed in must not be negative. Fractions are cut
// off.
CLitColor WithHandleAlpha(CLitColor color, float alpha) {
    color.m_nAlpha = std::uint8_t(std::min(alpha, 255.0f));
    return color;
}

} // namespace

CLitGizmoHandle::CLitGizmoHandle(LitGizmoHandleId id, const CLitFrame& frame) : m_nHandle(id) {
    m_location.SetFrame(frame, false);
}

CLitColor CLitGizmoHandle::GetFillColor(const CLitDC& dc) const {
    // An alpha of 100 becomes 140 under the pointer, while 200 would become 280 and stops at 255.
    return WithHandleAlpha(m_fillColor, m_fillColor.m_nAlpha * (IsHandleHovered(dc) ? 1.4f : 1));
}

// The third column of the modelview matrix is the handle's z axis as the eye sees it. The eye
// looks along its own negative z, so a positive z there points towards the viewer. The answer is
// turned round for X and YZ.
bool CLitGizmoHandle::IsFacing() const {
    sglMatrixf toEye;
    glGetFloatv(GL_MODELVIEW_MATRIX, toEye.data());
    // The z axis of the handles in the plane YZ points against the gizmo's X.
    const bool isReversed = m_nHandle == LIT_HANDLE_X || m_nHandle == LIT_HANDLE_YZ;
    return (toEye.column(2).z >= 0) != isReversed;
}

void CLitGizmoHandle::DrawTwoSidedSector(const CLitDC& dc, const sglVec3f& center,
                                         std::span<const sglVec3f> rim) const {
    // The back ignores the fill colour, so hovering changes the sector only when it is seen from
    // the front.
    const CLitColor fill = GetFillColor(dc), back = GetGizmoWhite(150);
    if (IsFacing())
        LitGizmoDrawing::DrawSector(center, rim, WithHandleAlpha(fill, 32), fill);
    else
        LitGizmoDrawing::DrawSector(center, rim, back, back);
}

// Arrow

void CLitSensAxis::ComputeBound() { m_bound = CLitBBox({}, {0, 0, 1}); }

void CLitSensAxis::DrawContent(CLitDC* dc) {
    constexpr int LABEL_PIXELS = 13;
    CLitColor light = m_color;
    // Without the pointer the shaft starts half as light again as its colour: lightness 120 gives
    // 180, and 200 gives 300, cut to 255 before the narrowing would wrap it. With the pointer on
    // it the shaft has one colour throughout.
    if (!IsHandleHovered(*dc)) {
        std::uint8_t hue, lightness, saturation;
        m_color.GetHLS(hue, lightness, saturation);
        light.SetHLS(hue, std::uint8_t(std::min(lightness * 3 / 2, 255)), saturation);
    }
    // With the head at 0.7 the shaft ends at 0.81. The head reaches from there to about 0.9, so
    // the end of the line is hidden inside it.
    const float shaft = (m_fConePosition + 0.2f) * 0.9f;
    // OpenGL rejects a change of line width between glBegin and glEnd, so it is set before.
    glLineWidth(ScreenToDrawnPixels(IsHandleHovered(*dc) ? 3 : 2));
    glBegin(GL_LINES);
    // Each vertex takes the colour that is current when it is issued, which makes the shaft fade
    // from the light tone to the full one.
    SetGLColor(light);
    glVertex3f(0, 0, 0);
    SetGLColor(m_color);
    glVertex3f(0, 0, shaft);
    glEnd();

    // Picking knows no widths of lines: a tube makes the shaft easy to grab.
    if (LitGizmoDrawing::IsPicking())
        DrawConeSide(0.03f, 0.03f, shaft, 6);
    else
        DrawTextAt(dc->GetViewport(), {m_nHandle == LIT_HANDLE_X ? -0.065f : 0.05f, 0, 0.5f},
                   m_label, GetGizmoWhite(200), LABEL_PIXELS, false, false);
    LitGizmoDrawing::DrawPoint({0, 0, 0.7f * m_fConePosition}, 6, GetGizmoWhite(200));
    for (const int layer : {1, 2})
        DrawArrowHead(layer);
}

// Each layer is larger and fainter.
void CLitSensAxis::DrawArrowHead(int layer) const {
    constexpr float BASE = 0.04f;
    // Layer 1 is about 1.03 times as large with an alpha near 170, layer 2 about 1.07 times with
    // one near 85. Layer 3 would be invisible.
    const float share = float(layer) / 3, size = 1 + 0.1f * share;
    SetGLColor(WithHandleAlpha(m_color, (1 - share) * 255));
    glPushMatrix();
    // The scale comes before the shift, so it also moves the head outwards from the gizmo's
    // origin.
    glScalef(size, size, size);
    glTranslatef(0, 0, m_fConePosition);
    DrawConeSide(BASE, 0, 0.2f, 16);
    // Half a turn about x makes the second, flatter cone point back along the shaft and close the
    // base of the first.
    glRotatef(180, 1, 0, 0);
    DrawConeSide(BASE, 0, 1.0f / 15, 16);
    glPopMatrix();
}

// Plane

void CLitSensPlane::SetRadii(float a, float b) {
    // GetRimPoint lays the smaller radius along x and the larger along y, so the order is settled
    // here.
    m_fSmallRadius = std::min(a, b);
    m_fLargeRadius = std::max(a, b);
    // The bound is made from the larger radius and would be stale otherwise.
    InvalidateBound();
}

void CLitSensPlane::ComputeBound() {
    m_bound = CLitBBox({-m_fLargeRadius, -m_fLargeRadius, 0}, {m_fLargeRadius, m_fLargeRadius, 0});
}

sglVec3f CLitSensPlane::GetCenter() const {
    return m_bDisc ? sglVec3f{0.2f, 0.2f, 0} : sglVec3f{0.07f, 0, 0};
}

sglVec3f CLitSensPlane::GetRimPoint(int degrees, float xFactor, float yFactor) const {
    // Taking y for x and minus x for y turns the circle back by a quarter, so 90 to 180 degrees
    // fall where x and y are positive. With both radii 0.5 and no disc, 90 degrees gives (0.57, 0)
    // and 180 gives (0.07, 0.5).
    const sglVec3f unit = OnHandleCircle(1, degrees);
    return GetCenter() +
           sglVec3f{xFactor * m_fSmallRadius * unit.y, -yFactor * m_fLargeRadius * unit.x, 0};
}

std::vector<sglVec3f> CLitSensPlane::GetRim(float factor) const {
    std::vector<sglVec3f> rim;
    // A disc repeats its first point at 360 degrees and so closes itself. The quarter stays an
    // open arc of 19 points.
    for (int degrees = m_bDisc ? 0 : 90; degrees <= (m_bDisc ? 360 : 180);
         degrees += m_bDisc ? 2 : 5)
        rim.push_back(GetRimPoint(degrees, factor, factor));
    return rim;
}

void CLitSensPlane::DrawContent(CLitDC* dc) {
    const int middle = m_bDisc ? 135 : 130, step = m_bDisc ? 9 : 5;
    const sglVec3f tip = GetRimPoint(middle, 1.25f, m_bDisc ? 1.25f : 1.2f);
    // The tip stands at both ends to close the outline; the filled triangle takes just the first
    // three points.
    const sglVec3f marker[] = {tip, GetRimPoint(middle + step, 1.1f, 1.1f),
                               GetRimPoint(middle - step, 1.1f, 1.1f), tip};
    SetGLColor(GetFillColor(*dc));
    DrawVertices(GL_TRIANGLES, {marker[0], marker[1], marker[2]});
    LitGizmoDrawing::DrawStrip(marker, 1, GetGizmoGrey(220, 200));

    std::vector<sglVec3f> rim = GetRim(1);
    DrawTwoSidedSector(*dc, GetCenter(), rim);
    const CLitColor outline = GetGizmoGrey(IsFacing() ? 220 : 100, 200);
    // The disc gets a second circle at 1.1, where the base of the marker stands. The quarter gets
    // its centre added after the sector is drawn, because the sector needs the bare arc.
    if (m_bDisc)
        LitGizmoDrawing::DrawStrip(GetRim(1.1f), 1, outline);
    else
        rim.push_back(GetCenter());
    LitGizmoDrawing::DrawStrip(rim, 1, outline);
}

// Ring

void CLitSensRot::ComputeBound() { m_bound = CLitBBox({-RADIUS, -RADIUS, 0}, {RADIUS, RADIUS, 0}); }

void CLitSensRot::DrawContent(CLitDC* dc) {
    DrawQuarter(*dc);
    DrawRing(*dc);
    const sglVec3f marker = m_bMarkerAlongZ ? sglVec3f{0, 0, RADIUS} : sglVec3f{0, RADIUS, 0};
    LitGizmoDrawing::DrawPoint(marker, 6, GetGizmoGrey(250, 220));
    LitGizmoDrawing::DrawLine({}, marker, IsHandleHovered(*dc) ? 2 : 1.2f, m_color);
}

void CLitSensRot::DrawQuarter(const CLitDC& dc) const {
    // The arc starts at 5 degrees, where y is 0.6 * sin 5, about 0.052. The corner at 0.05
    // therefore makes the straight sides run almost parallel to the axes.
    const sglVec3f corner{0.05f, 0.05f, 0};
    std::vector<sglVec3f> outline{corner};
    for (int degrees = 5; degrees <= 85; degrees += 2)
        outline.push_back(OnHandleCircle(RADIUS, degrees));
    // The span looks into the vector's own storage, so it must be used before the next push_back,
    // which may move the points.
    DrawTwoSidedSector(dc, corner, std::span(outline).subspan(1));
    outline.push_back(corner);
    const bool facing = IsFacing();
    LitGizmoDrawing::DrawStrip(outline, 1,
                               facing ? GetGizmoGrey(250, 200) : GetGizmoGrey(100, 255));
    // Five graduation marks, from 0.42 to 0.51 of the gizmo's size.
    for (int degrees = 15; degrees <= 75; degrees += 15)
        LitGizmoDrawing::DrawLine(OnHandleCircle(0.85f * RADIUS, degrees),
                                  OnHandleCircle(0.7f * RADIUS, degrees), 1,
                                  GetGizmoGrey(facing ? 200 : 100, 200));
}

void CLitSensRot::DrawRing(const CLitDC& dc) {
    std::vector<sglVec3f> ring;
    for (int degrees = 0; degrees <= 360; degrees += 12)
        ring.push_back(OnHandleCircle(RADIUS, degrees));
    // A thin line is hard to hit, so picking adds a flat band from 0.48 to 0.72, its inner and
    // outer points alternating along the strip.
    if (LitGizmoDrawing::IsPicking()) {
        glBegin(GL_TRIANGLE_STRIP);
        for (const sglVec3f& point : ring)
            for (const float factor : {0.8f, 1.2f})
                glVertex3fv((point * factor).data());
        glEnd();
    }
    const bool hovered = IsHandleHovered(dc);
    LitGizmoDrawing::DrawStrip(ring, hovered ? 2 : 1.2f, GetGizmoGrey(250, hovered ? 220 : 50));
}

// Centre

void CLitSensRotCenter::ComputeBound() { m_bound = CLitBBox({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0}); }

void CLitSensRotCenter::DrawContent(CLitDC*) {
    SetGLColor({45, 57, 111, 200});
    GLUquadric* const quadric = gluNewQuadric();
    // GLU returns null when memory runs out; the ball is then left out. Otherwise the quadric
    // belongs to this call and is deleted below.
    if (!quadric) return;
    gluSphere(quadric, 0.08, 32, 32);
    gluDeleteQuadric(quadric);
}
