/*
 * Draws the lens's ring, its resize tab and its depth slider with immediate-mode OpenGL, and tells
 * whether a point hits them. Drawing happens in local coordinates around the lens's centre with y
 * upwards, which LitLensDrawing sets up; the hit tests bring device pixels into the same
 * coordinates through the circle. The places aren't stored but worked out at each call from the
 * lens's present circle, ring width and depth, so the handles follow the lens without being told.
 */
#include "engine/paper/lens/LitDigWidgets.h"

#include "engine/paper/lens/LitDigger.h"
#include "engine/passes/overlays/LitToolTip.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QtMath>

#include <algorithm>
#include <cmath>

namespace {

constexpr double FULL_TURN = 2 * std::numbers::pi;
// In local units: the knob reaches from 6 inside the rim to 13 outside it, and 4 to either side.
constexpr double KNOB_LENGTH = 13, KNOB_INSET = 6, KNOB_HALF_WIDTH = 4;

/// From 0 to 2 pi.
double WrapLensAngle(double angle) { return angle - FULL_TURN * std::floor(angle / FULL_TURN); }

void AddPolarVertex(double angle, double radius) {
    glVertex2d(std::cos(angle) * radius, std::sin(angle) * radius);
}

// Call it before glBegin, as the line width can't change between that and glEnd. The half
// transparent green needs the blending that LitLensDrawing turns on.
void SetHandleLine(bool highlighted, float width = 1.5f) {
    highlighted ? glColor4f(0, 1, 0, 0.5f) : glColor4f(0.3f, 0.3f, 0.3f, 1);
    glLineWidth(ScreenToDrawnPixels(highlighted ? 2.5f : width));
}

/// A band along an arc: white inside, grey outside.
struct HandleBand {
    double m_dInner, m_dOuter, m_dStart, m_dSpan;
    int m_nSegments;

    // Index 0 gives the start and m_nSegments the very end, hence the loops that run to <=. At
    // least one segment is needed for the division.
    double GetAngle(int i) const { return m_dStart + m_dSpan * i / m_nSegments; }

    void Fill() const {
        glBegin(GL_QUAD_STRIP);
        for (int i = 0; i <= m_nSegments; ++i) {
            glColor3f(1, 1, 1);
            AddPolarVertex(GetAngle(i), m_dInner);
            glColor3f(0.6f, 0.6f, 0.6f);
            AddPolarVertex(GetAngle(i), m_dOuter);
        }
        glEnd();
    }
    void AddInnerEdge() const {
        for (int i = 0; i <= m_nSegments; ++i)
            AddPolarVertex(GetAngle(i), m_dInner);
    }
    /// In the opposite direction.
    void AddOuterEdge() const {
        // Running backwards lets this follow AddInnerEdge within one GL_LINE_LOOP: out along the
        // inside, back along the outside, without crossing lines.
        for (int i = m_nSegments; i >= 0; --i)
            AddPolarVertex(GetAngle(i), m_dOuter);
    }
};

bool IsOnLensRim(const CLitDigger& digger, const QPointF& point) {
    const LitLensCircle circle = digger.GetCircle();
    const QPointF local = circle.ToLocal(point);
    // Reaches farther than the picture, to make the rim easy to grasp: with a ring width of 5 the
    // ring is drawn 3 to each side, but hit up to 10 away.
    return std::abs(std::hypot(local.x(), local.y()) - circle.GetLocalRadius()) <=
           2 * digger.GetRingWidth();
}

} // namespace

LitLensDrawing::LitLensDrawing(const LitLensCircle& circle) {
    // The shift comes before the scaling, so the centre stays in device pixels. The negative
    // factor turns y upwards, which makes angles run counter-clockwise.
    glTranslated(circle.m_center.x(), circle.m_center.y(), 0);
    glScaled(circle.m_dPixelRatio, -circle.m_dPixelRatio, 1);
    glEnable(GL_BLEND);
    glEnable(GL_POINT_SMOOTH);
    CLitRenderer::SmoothLines();
}

void CLitDigWidget::PaintTooltip(const QString& text, const QPointF& target) const {
    CLitToolTip tip;
    tip.m_text = text;
    tip.Paint(*m_digger.GetViewport(), target.toPoint());
}

// Ring

void CLitDigWgtRing::Draw(bool highlighted) const {
    const LitLensCircle circle = m_digger.GetCircle();
    const double radius = circle.GetLocalRadius(), half = m_digger.GetRingWidth() - 2;
    const HandleBand band{radius - half, radius + half, 0, FULL_TURN, circle.GetSegmentCount()};
    if (!highlighted) band.Fill();
    SetHandleLine(highlighted);
    // Each edge gets a strip of its own, so that no line joins the inside to the outside. The
    // strips close by themselves, the span being a full turn.
    for (const auto addEdge : {&HandleBand::AddInnerEdge, &HandleBand::AddOuterEdge}) {
        glBegin(GL_LINE_STRIP);
        (band.*addEdge)();
        glEnd();
    }
}

bool CLitDigWgtRing::HitTest(const QPointF& point) const { return IsOnLensRim(m_digger, point); }

// Resize tab

void CLitDigWgtRay::Draw(bool highlighted) const {
    const double radius = m_digger.GetCircle().GetLocalRadius();
    const HandleBand band{radius, radius + 1.5 * m_digger.GetRingWidth(), m_dStartAngle, SPAN, 16};
    if (!highlighted) band.Fill();
    SetHandleLine(highlighted);
    glBegin(GL_LINE_LOOP);
    band.AddInnerEdge();
    band.AddOuterEdge();
    glEnd();
    if (highlighted) DrawArrow();
}

void CLitDigWgtRay::DrawArrow() const {
    const double radius = m_digger.GetCircle().GetLocalRadius(), width = m_digger.GetRingWidth();
    glPushMatrix();
    // Saves line width, stipple and point size; without it, later lines would come out dashed.
    glPushAttrib(GL_LINE_BIT | GL_POINT_BIT);
    // Turns the x axis through the middle of the tab, so that everything below can be drawn along
    // it.
    glRotated(qRadiansToDegrees(m_dStartAngle + SPAN / 2), 0, 0, 1);
    glLineWidth(ScreenToDrawnPixels(1));
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(1, 0x3333);
    glBegin(GL_LINES);
    glVertex2d(0, 0);
    glVertex2d(radius, 0);
    glEnd();
    glBegin(GL_TRIANGLES);
    // The tip touches the rim: with a ring width of 5 the head is 20 long and 10 wide.
    glVertex2d(radius - 4 * width, -width);
    glVertex2d(radius, 0);
    glVertex2d(radius - 4 * width, width);
    glEnd();
    glPointSize(ScreenToDrawnPixels(5));
    glBegin(GL_POINTS);
    glVertex2d(0, 0);
    glEnd();
    glPopAttrib();
    glPopMatrix();
}

bool CLitDigWgtRay::HitTest(const QPointF& point) const {
    // Wrapping the difference lets the tab lie across angle 0: from a start of 6.2, a point at
    // 0.05 is 0.13 further on, within the span of about 0.2. A point just before the start wraps
    // to nearly a full turn and misses.
    return IsOnLensRim(m_digger, point) &&
           WrapLensAngle(m_digger.GetCircle().GetAngle(point) - m_dStartAngle) <= SPAN;
}

void CLitDigWgtRay::ShowTooltip() const {
    PaintTooltip(QString::asprintf("R %.0f", m_digger.GetRadius()),
                 m_digger.GetCircle().GetRimPoint(m_dStartAngle + SPAN / 2));
}

// Depth slider

double CLitDigWgtDepth::GetStartAngle() const {
    const LitLensCircle circle = m_digger.GetCircle();
    const QSize size = m_digger.GetViewport()->GetSize();
    const double x = circle.m_center.x(), y = circle.m_center.y();
    // The direction of each edge, and how far away it is: top, right, bottom, left.
    const std::pair<double, double> edges[] = {{FULL_TURN / 4, y},
                                               {0, size.width() - x},
                                               {3 * FULL_TURN / 4, size.height() - y},
                                               {FULL_TURN / 2, x}};
    // The first edge that cuts the circle decides. The arc cosine is half the angle of the part
    // beyond it: with a radius of 100 and the right edge 50 away it is 60 degrees, and a sixteenth
    // of a turn more puts the start at 82.5. The condition also keeps the quotient within the
    // range of acos; a negative distance, with the centre beyond the edge, is fine.
    for (const auto& [direction, distance] : edges)
        if (std::abs(distance) < circle.m_dRadius)
            return WrapLensAngle(direction + std::acos(distance / circle.m_dRadius) +
                                 FULL_TURN / 16);
    return DEFAULT_START;
}

double CLitDigWgtDepth::GetKnobAngle() const {
    // May exceed a full turn, which makes no difference to sines and rotations.
    return GetStartAngle() + m_digger.GetDepth() * m_dSpan;
}

float CLitDigWgtDepth::GetDepthAt(const QPointF& point) const {
    const double angle = WrapLensAngle(m_digger.GetCircle().GetAngle(point) - GetStartAngle());
    if (angle <= m_dSpan) return float(angle / m_dSpan);
    // The middle of the gap lies half a turn past the middle of the arc. For a span of 135 degrees
    // that is at 247.5 from the start: 150 gives depth 1, 300 gives depth 0.
    return angle - m_dSpan / 2 > std::numbers::pi ? 0 : 1;
}

void CLitDigWgtDepth::Draw(bool highlighted) const {
    const LitLensCircle circle = m_digger.GetCircle();
    const double radius = circle.GetLocalRadius(), start = GetStartAngle();
    // These are vertices of GL_LINES, so every two of them make a dash. With 64 segments and 3/8
    // of a turn there are 36 steps and 35 vertices, hence 17 dashes; OpenGL ignores the one left
    // over.
    const int ticks = int(1.5 * circle.GetSegmentCount() * m_dSpan / FULL_TURN);
    SetHandleLine(highlighted, 1);
    glBegin(GL_LINES);
    for (int i = 1; i < ticks; ++i)
        AddPolarVertex(start + m_dSpan * i / ticks, radius);
    glEnd();

    glPushMatrix();
    glRotated(qRadiansToDegrees(GetKnobAngle()), 0, 0, 1);
    const auto inner = float(radius - KNOB_INSET), outer = float(radius + KNOB_LENGTH);
    const auto half = float(KNOB_HALF_WIDTH);
    const CLitColor white(255, 255, 255), grey(153, 153, 153);
    if (!highlighted)
        LitFlatDrawing::DrawShape({{inner, -half, grey},
                                   {outer, -half, white},
                                   {outer, half, white},
                                   {inner, half, grey}});
    SetHandleLine(highlighted);
    glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
    glRectf(inner, -half, outer, half);
    // Back to filling, or later shapes would be drawn as outlines.
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glPopMatrix();
}

bool CLitDigWgtDepth::HitTest(const QPointF& point) const {
    const LitLensCircle circle = m_digger.GetCircle();
    const QPointF local = circle.ToLocal(point);
    // Turns the point back by the knob's angle: "along" is then its distance outwards from the
    // centre, "across" its distance sideways from the knob's axis.
    const double cosine = std::cos(GetKnobAngle()), sine = std::sin(GetKnobAngle());
    const double along = local.x() * cosine + local.y() * sine;
    const double across = local.y() * cosine - local.x() * sine;
    return std::abs(along - circle.GetLocalRadius()) <= 2 * KNOB_LENGTH &&
           std::abs(across) <= 2 * KNOB_HALF_WIDTH;
}

void CLitDigWgtDepth::ShowTooltip() const {
    PaintTooltip(FormatForPeople(m_digger.GetDepth() * 100, 'g', 3) + QStringLiteral(" %"),
                 m_digger.GetCircle().GetRimPoint(GetKnobAngle()));
}
