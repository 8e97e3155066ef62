/*
 * Draws the frame of an image area on the screen, as a rectangle or a circle, and works out where
 * its two buttons lie. Draw sets the common GL state, passes the pixel rectangle to the method for
 * the shape and puts the buttons on top last. Both frames shade the surroundings only in the
 * ordinary pass, and both leave the dashed outline and centre cross to one shared method. The
 * buttons are drawn from the same rectangles that the public getters return, so the two agree.
 */
#include "engine/paper/widgets/LitDraw2dWidgetArea.h"

#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <GL/gl.h>

namespace {

// Black at 50 of 255 takes away about a fifth of the light under ordinary alpha blending. Shaded
// pieces must not overlap, or they would darken twice.
const CLitColor AREA_SHADE{0, 0, 0, 50};

} // namespace

CLitDraw2dWidgetArea* CLitDraw2dWidgetArea::Clone() const {
    auto* const copy = CloneAs<CLitDraw2dWidgetArea>();
    // The CopyFrom of the base class carries over the shadow but can't know the shape, so it is
    // copied by hand. A new field of this class needs a line here too.
    copy->m_nShape = m_nShape;
    return copy;
}

QRectF CLitDraw2dWidgetArea::GetCenteredSquare(const QRectF& rect) {
    // A rectangle of 400 by 300 at the origin gives a square of side 300 at (50, 0).
    const double side = std::min(rect.width(), rect.height());
    return {rect.center() - QPointF(side, side) / 2, QSizeF(side, side)};
}

QRectF CLitDraw2dWidgetArea::PlaceButton(const CLitViewport& viewport, const QRectF& button) const {
    return GetWidgetMapping(LitWidgetUnits::LIT_PIXELS, &viewport)
        .mapRect(button)
        .translated(GetPixelRect(&viewport).topRight());
}

QRectF CLitDraw2dWidgetArea::GetFitButton(const CLitViewport& viewport) const {
    return PlaceButton(viewport, {-55, 8, 21, 17});
}

QRectF CLitDraw2dWidgetArea::GetCloseButton(const CLitViewport& viewport, bool large) const {
    // The small one spans x from -29 to -8, five pixels to the right of the fit button, which ends
    // at -34. The large one reaches into the corner and encloses the small one.
    return PlaceButton(viewport, large ? QRectF(-41, 0, 41, 37) : QRectF(-29, 8, 21, 17));
}

void CLitDraw2dWidgetArea::Draw(const CLitDC& dc, const CLitColor&) {
    const CLitViewport* const viewport = dc.GetViewport();
    // The viewport comes from the context passed in, but the mode from the current one.
    if (!viewport || CLitDC::GetCurrent().GetMode() != LitDrawMode::LIT_SCREEN) return;
    const LitFlatDrawing flat(true);
    glEnable(GL_BLEND);
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(1));
    const QRectF rect = GetPixelRect(viewport);
    m_nShape == LIT_AREA_CIRCLE ? DrawCircleFrame(dc, rect) : DrawRectangleFrame(dc, rect);
    DrawButtons(*viewport);
}

void CLitDraw2dWidgetArea::DrawDashedOutline(const QRectF& rect, const QPolygonF& outline,
                                             const CLitColor& color, float width) {
    const double arm = 0.02 * std::min(rect.width(), rect.height());
    const QPointF center = rect.center(), across(arm, 0), down(0, arm);
    // Restores line width and stippling at the end, so that what follows is solid again. The
    // colour is not covered and stays changed.
    glPushAttrib(GL_LINE_BIT);
    ApplyColorGL(AREA_SHADE);
    DrawPoints(GL_LINES, {{center - across, center + across, center - down, center + down}});
    ApplyColorGL(color);
    glLineWidth(ScreenToDrawnPixels(width));
    // The pattern is two on, two off, and the factor stretches it: with a factor of 2, dashes and
    // gaps are four drawn pixels long.
    glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x3333);
    glEnable(GL_LINE_STIPPLE);
    DrawPoints(GL_LINE_LOOP, outline);
    glPopAttrib();
}

void CLitDraw2dWidgetArea::DrawRectangleFrame(const CLitDC& dc, const QRectF& rect) const {
    const bool ordinary = dc.m_nPass == LIT_PASS_ORDINARY;
    if (ordinary) {
        // Uniting with the frame keeps the four strips from getting negative sizes when the frame
        // sticks out of the viewport. The left and right strips take the full height, the top and
        // bottom ones only the frame's width, so no corner is shaded twice.
        const QRectF all = QRectF(QPointF(), dc.GetViewport()->GetSize()) | rect;
        for (const QRectF& outside :
             {QRectF(all.topLeft(), QPointF(rect.left(), all.bottom())),
              QRectF(QPointF(rect.right(), all.top()), all.bottomRight()),
              QRectF(QPointF(rect.left(), all.top()), rect.topRight()),
              QRectF(rect.bottomLeft(), QPointF(rect.right(), all.bottom()))})
            LitFlatDrawing::DrawRect(outside, AREA_SHADE);
    }
    DrawDashedOutline(rect, GetCorners(rect.adjusted(0, -1, 1, 0)),
                      dc.m_nPass == LIT_PASS_HIGHLIGHT ? CLitColor(237, 174, 57, 255)
                                                       : CLitColor(255, 0, 0, 255),
                      ordinary ? 1 : 1.5f);

    const auto drawSize = [&](float size, const QPointF& place) {
        constexpr int TEXT_HEIGHT = 12;
        DrawTextAt(dc.GetViewport(), ToVector(place), QString::number(size, 'f', 0),
                   {255, 255, 255, 255}, TEXT_HEIGHT, false, false);
    };
    const double gap = ScreenToDrawnPixels(5);
    drawSize(GetWidth(), {rect.center().x(), rect.top() - gap});
    drawSize(GetHeight(), {rect.right() + gap, rect.center().y()});
}

void CLitDraw2dWidgetArea::DrawCircleFrame(const CLitDC& dc, const QRectF& rect) const {
    constexpr int POINT_COUNT = 120;
    const QPolygonF circle = GetEllipse(GetCenteredSquare(rect), POINT_COUNT);
    const bool ordinary = dc.m_nPass == LIT_PASS_ORDINARY;
    ApplyColorGL(AREA_SHADE);
    if (ordinary) {
        // Far enough to cover the viewport from wherever the circle lies.
        const QRectF all = QRectF(QPointF(), dc.GetViewport()->GetSize()) | rect;
        // The centre lies within the united rectangle, so no corner is farther away than its
        // diagonal, which is shorter than width plus height: 1000 against 1400 for 800 by 600.
        const double reach = all.width() + all.height();
        const QPolygonF outer = GetEllipse(
            {rect.center() - QPointF(reach, reach), QSizeF(2 * reach, 2 * reach)}, POINT_COUNT);
        QPolygonF ring;
        // Runs one step past the last point, and the modulo returns to the first pair, which
        // closes the ring.
        for (int i = 0; i <= POINT_COUNT; ++i)
            ring << circle[i % POINT_COUNT] << outer[i % POINT_COUNT];
        DrawPoints(GL_QUAD_STRIP, ring);
    } else {
        DrawPoints(GL_LINE_LOOP, GetCorners(rect));
    }
    CLitRenderer::SmoothLines();
    DrawDashedOutline(rect, circle,
                      dc.m_nPass == LIT_PASS_HIGHLIGHT ? CLitColor(170, 0, 170, 255)
                                                       : CLitColor(255, 0, 255, 255),
                      ordinary ? 1.5f : 1.85f);
}

// A frame on the one that fits, a cross on the one that closes.
void CLitDraw2dWidgetArea::DrawButtons(const CLitViewport& viewport) const {
    const QRectF fit = GetFitButton(viewport), close = GetCloseButton(viewport, false);
    for (const QRectF& button : {fit, close})
        LitFlatDrawing::DrawRect(button, {64, 64, 64, 160});
    const double inset = ScreenToDrawnPixels(4);
    const QMarginsF margins(inset, inset, inset, inset);
    // Where a screen pixel is one drawn pixel, the 21 by 17 button shrinks to 13 by 9, so the
    // cross is 9 by 9 in its middle.
    const QRectF cross = GetCenteredSquare(close - margins);
    glColor4ub(255, 255, 255, 255);
    DrawPoints(GL_LINE_LOOP, GetCorners(fit - margins));
    CLitRenderer::SmoothLines();
    DrawPoints(GL_LINES,
               {{cross.topLeft(), cross.bottomRight(), cross.topRight(), cross.bottomLeft()}});
}
