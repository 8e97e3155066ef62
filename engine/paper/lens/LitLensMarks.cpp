/*
 * Paints the lens's centre cross, hatch, pointer and light ball in immediate mode. Positions are
 * in the lens's local coordinates, with the origin at its centre, y upwards and lengths in pixels
 * of an ordinary screen, so the caller's matrices must already map these to the screen. Line
 * widths and point sizes bypass those matrices, so they go through ScreenToDrawnPixels instead.
 */
#include "engine/paper/lens/LitLensMarks.h"

#include "engine/geometry/math/LitFrame.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <cmath>
#include <numbers>

namespace {

/// Calls `add` with the cosine and sine of each corner of a regular polygon, the first one twice.
template <class Add>
void AroundCircle(int segments, Add add) {
    // The last step repeats the first corner, so that line strips and fans close. With 4 segments
    // `add` runs five times, at 0, 90, 180, 270 and 360 degrees.
    for (int i = 0; i <= segments; ++i) {
        const double angle = 2 * std::numbers::pi * i / segments;
        add(float(std::cos(angle)), float(std::sin(angle)));
    }
}

} // namespace

void DrawLensCross() {
    constexpr float ARM = 10;
    const CLitColor red(128, 0, 0, 64);
    glLineWidth(ScreenToDrawnPixels(1));
    LitFlatDrawing::DrawShape({{-ARM, 0, red}, {ARM, 0, red}, {0, -ARM, red}, {0, ARM, red}},
                              GL_LINES);
}

void DrawLensHatch(const LitLensCircle& circle) {
    const double radius = circle.GetLocalRadius();
    glPolygonStipple(GetHatchStipple());
    glEnable(GL_POLYGON_STIPPLE);
    glColor4ub(0, 0, 128, 64);
    glBegin(GL_TRIANGLE_FAN);
    AroundCircle(circle.GetSegmentCount(),
                 [radius](float x, float y) { glVertex2d(x * radius, y * radius); });
    glEnd();
    glDisable(GL_POLYGON_STIPPLE);
}

void DrawLensPointer(const LitLensCircle& circle, const QPointF& pixel) {
    constexpr double GAP = 7, HALF_BASE = 10;
    // This also keeps the division below sound, since a pixel outside the circle is never at its
    // centre. With a local radius of 50 and a tip at (100, 0), the base corners are (57, 10) and
    // (57, -10).
    if (circle.Contains(pixel)) return;
    const QPointF tip = circle.ToLocal(pixel), along = tip / std::hypot(tip.x(), tip.y());
    const QPointF base = along * (circle.GetLocalRadius() + GAP);
    const QPointF across = QPointF(-along.y(), along.x()) * HALF_BASE;
    const auto corner = [](const QPointF& point, const CLitColor& color) {
        return LitFlatDrawing::Corner{float(point.x()), float(point.y()), color};
    };
    const CLitColor grey(153, 153, 153), black(0, 0, 0), white(255, 255, 255), red(255, 0, 0);
    LitFlatDrawing::DrawShape(
        {corner(base + across, grey), corner(base - across, grey), corner(tip, black)},
        GL_TRIANGLES);
    glLineWidth(ScreenToDrawnPixels(1));
    LitFlatDrawing::DrawShape(
        {corner(base + across, white), corner(base - across, white), corner(tip, white)},
        GL_LINE_LOOP);
    // The point size is put back afterwards. The line width is not, so each function that draws
    // lines sets its own.
    glPushAttrib(GL_POINT_BIT);
    glPointSize(ScreenToDrawnPixels(3));
    LitFlatDrawing::DrawShape({corner(tip, red)}, GL_POINTS);
    glPopAttrib();
}

void DrawLightGizmo(const LitLensCircle& circle, const sglVec3f& light) {
    constexpr int SEGMENTS = 64;
    constexpr float CONE_LENGTH = 0.3f, CONE_RADIUS = 0.2f;
    const auto addVertex = [radius = circle.GetLocalRadius()](const sglVec3f& point, int alpha) {
        glColor4ub(255, 255, 0, GLubyte(alpha));
        glVertex2d(point.x * radius, point.y * radius);
    };
    CLitFrame frame;
    frame.SetFromYAndZAxes({}, {0, 1, 0}, light);
    const sglVec3f pole = light.normalized(), east = frame.GetXAxis(), north = pole.cross(east);

    glLineWidth(ScreenToDrawnPixels(1));
    for (const sglVec3f& side : {east, north}) {
        glBegin(GL_LINE_STRIP);
        AroundCircle(SEGMENTS, [&](float x, float y) {
            // At angle 0 this is the pole itself, so both circles pass through the light. Dropping
            // z projects the ball flat, and the half with negative z is drawn fainter.
            const sglVec3f point = pole * x + side * y;
            addVertex(point, point.z >= 0 ? 96 : 32);
        });
        glEnd();
    }
    glBegin(GL_TRIANGLE_FAN);
    addVertex(pole, 255);
    AroundCircle(SEGMENTS, [&](float x, float y) {
        addVertex(pole * (1 - CONE_LENGTH) + (east * x + north * y) * CONE_RADIUS, 0);
    });
    glEnd();
}
