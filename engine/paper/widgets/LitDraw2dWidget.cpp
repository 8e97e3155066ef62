/*
 * Places a panel's rectangle and leader in device pixels and draws them over the picture with
 * OpenGL. The mappings turn the panel's units into pixels, and GetPixelRect and GetLeader build on
 * them, so drawing, highlighting, the depth mask and the vector outline agree on the place. Draw
 * picks the work by pass: a highlight, or the leader with the body over it. Shapes come from
 * GetOutline, which subclasses may replace. OpenGL state that is changed on the way is put back by
 * the caller that pushed it, so the order of these steps matters.
 */
#include "engine/paper/widgets/LitDraw2dWidget.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"

#include <numbers>

#include <GL/gl.h>

// Returns the identity for a missing or empty viewport, so callers needn't test for one.
QTransform GetWidgetMapping(LitWidgetUnits units, const CLitViewport* viewport) {
    if (!viewport || viewport->GetSize().isEmpty()) return {};
    switch (units) {
    case LitWidgetUnits::LIT_PERCENT:
        // In a viewport of 800 by 600, 50 percent becomes 400 across and 300 down.
        return QTransform::fromScale(viewport->GetSize().width() / 100.0,
                                     viewport->GetSize().height() / 100.0);
    case LitWidgetUnits::LIT_MILLIMETRES: {
        const double scale = CLitPaperOutputManager::PaperToScreenLength(viewport, 1.0);
        const sglVec2f corner = CLitPaperOutputManager::PaperToScreen(viewport, {0, 0});
        // The sheet's corner is added because the sheet can be moved in the window. With 4 pixels
        // to the millimetre and the corner at (10, 20), the point (5, 5) lands on (30, 40).
        return {scale, 0, 0, scale, corner.x, corner.y};
    }
    default:
        return QTransform::fromScale(viewport->GetPixelRatio(), viewport->GetPixelRatio());
    }
}

QTransform GetLeaderMapping(LitWidgetUnits units, const CLitViewport* viewport) {
    const QTransform own = GetWidgetMapping(units, viewport);
    // The other units have a mapping without a shift, so it suits offsets as it is.
    if (units != LitWidgetUnits::LIT_MILLIMETRES) return own;
    constexpr double PIXEL = 25.4 / 96; // millimetres
    // One pixel is about 0.2646 mm, so 100 pixels are about 26.46 mm, or 105.8 device pixels at 4
    // to the millimetre. The sheet's corner is left out, since an offset must not be shifted by
    // it; the origin already is.
    return QTransform::fromScale(PIXEL * own.m11(), PIXEL * own.m22());
}

CLitDraw2dWidget::CLitDraw2dWidget() { setDisplayListEnabled(false); }

void CLitDraw2dWidget::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDraw2dWidget*>(&source)) {
        LitWidgetData::operator=(*other);
        // The copy refers to the same panel as its source until SetPanel is called.
        m_pPanel = other->m_pPanel;
    }
    CLitDrawModifierAttach::CopyFrom(source);
}

void CLitDraw2dWidget::computeBound() {
    // The widget has no extent in the world. Clearing the mark makes the empty bound count as
    // computed.
    m_bound.setEmpty();
    clearBoundDirty();
}

// Geometry

QTransform CLitDraw2dWidget::GetMapping(const CLitViewport* viewport) const {
    // Without a panel, the numbers are taken as pixels.
    return GetWidgetMapping(m_pPanel ? m_pPanel->GetUnits() : LitWidgetUnits::LIT_PIXELS, viewport);
}

QTransform CLitDraw2dWidget::GetOffsetMapping(const CLitViewport* viewport) const {
    return GetLeaderMapping(m_pPanel ? m_pPanel->GetUnits() : LitWidgetUnits::LIT_PIXELS, viewport);
}

QRectF CLitDraw2dWidget::GetPixelRect(const CLitViewport* viewport) const {
    // Normalizing turns a negative size round: a left of 100 with a width of -30 spans 70 to 100.
    return GetMapping(viewport).mapRect(
        QRectF(GetLeft(), GetTop(), GetWidth(), GetHeight()).normalized());
}

std::optional<LitLeader> CLitDraw2dWidget::GetLeader(const CLitViewport* viewport) const {
    // A missing attach point ends the leader here, before it is dereferenced below.
    if (m_nAttachKind == LIT_ATTACH_NONE || !m_attachPoint) return {};
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection || !projection->IsInFront(*m_attachPoint)) return {};

    LitLeader leader;
    leader.m_nKind = m_nAttachKind;
    leader.m_bWindow = true;
    leader.m_color = m_lineStyle->m_pLineStroke->m_color;
    // While a tile is drawn, the camera shows that tile alone.
    const LitTile* const tile = LitTile::GetCurrent();
    sglVec2f target = projection->Project(*m_attachPoint);
    // The leader's origin is given for the whole view, so the target must be too; the projection
    // of the tile's camera would put it elsewhere.
    if (tile && tile->m_pFullView) {
        const sglVec3f seen = tile->m_pFullView->GetProjected(*m_attachPoint, true);
        target = {seen.x, seen.y};
    }
    // This is the plain leader: it runs straight from the origin to the target, and its elbow
    // falls together with its start.
    leader.m_end = leader.m_target = {target.x, target.y, 0};
    const QPointF origin = GetMapping(viewport).map(ToPoint(m_arrowOrigin));
    leader.m_start = leader.m_elbow = ToVector(origin);
    if (m_nAttachKind == LIT_ATTACH_USER) {
        // The origin is mapped as a place and the two points as offsets, then they are added. With
        // an origin at (100, 100) and a mapping of 1 to 1, an offset of (10, -20) gives (110, 80).
        const QTransform offsets = GetOffsetMapping(viewport);
        leader.m_start = ToVector(origin + offsets.map(ToPoint(m_positionCenter)));
        leader.m_elbow = ToVector(origin + offsets.map(ToPoint(m_positionMiddle)));
    }
    return leader;
}

// The corners go round the rectangle, so that neighbours in the list are joined by its sides;
// loops and polygons rely on that.
QPolygonF CLitDraw2dWidget::GetCorners(const QRectF& rect) {
    return {{rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()}};
}

QPolygonF CLitDraw2dWidget::GetEllipse(const QRectF& rect, int pointCount) {
    QPolygonF points;
    for (int i = 0; i < pointCount; ++i) {
        // Starts at the right and goes through the bottom, as y points down. Four points in a
        // rectangle of 20 by 10 at the origin are (20, 5), (10, 10), (0, 5) and (10, 0). The first
        // isn't repeated, so whoever draws the outline has to close it.
        const double angle = 2 * std::numbers::pi * i / pointCount;
        points << rect.center() + QPointF(std::cos(angle) * rect.width() / 2,
                                          std::sin(angle) * rect.height() / 2);
    }
    return points;
}

QPolygonF CLitDraw2dWidget::GetOutline(const QRectF& rect) const { return GetCorners(rect); }

void CLitDraw2dWidget::Vectorize(Segments& segments, const CLitFrame&, CLitDC* dc) {
    const CLitViewport* const viewport = dc ? dc->GetViewport() : nullptr;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection || !HasContent()) return;
    // The camera looks along its negative z axis, hence the minus sign. This point fixes the depth
    // at which the pixels are brought back into the world.
    const sglVec3f onNearPlane = projection->GetCameraFrame().PointToGlobal(
        {0, 0, -float(viewport->GetCamera()->GetNear())});
    std::vector<sglVec3f> points;
    for (const QPointF& point : GetOutline(GetPixelRect(viewport)))
        points.push_back(projection->Unproject({float(point.x()), float(point.y())}, onNearPlane));
    LitVectorView({}, viewport).AppendStrip(segments[0], points, true);
}

// Drawing

void CLitDraw2dWidget::Draw(const CLitDC& dc, const CLitColor& color) {
    const CLitViewport* const viewport = dc.GetViewport();
    if (!viewport || !HasContent() || (m_pPanel && m_pPanel->IsReplaced())) return;
    const LitFlatDrawing flat(true);
    // Covers the point size and smoothing that DrawBorder changes and doesn't put back.
    glPushAttrib(GL_POINT_BIT);
    glEnable(GL_BLEND);
    const QRectF rect = GetPixelRect(viewport);
    // The highlight is drawn whatever the opacity, so a fully transparent widget can still be seen
    // to be selected.
    if (dc.m_nPass != LIT_PASS_ORDINARY) {
        DrawHighlight(dc, rect, color);
    } else if (color.m_nAlpha) {
        // Drawn first, so that the body covers the part of the leader beneath it.
        DrawLeader(*viewport, float(color.m_nAlpha) / 255);
        DrawBody(*viewport, rect, color);
    }
    glPopAttrib();
}

// In the tiles of a large image, line ends are sized in the image's pixels: so is the whole leader.
void CLitDraw2dWidget::DrawLeader(const CLitViewport& viewport, float opacity) const {
    std::optional<LitLeader> leader = GetLeader(&viewport);
    if (!leader) return;
    const auto enlargement = float(viewport.GetHighResLineScale());
    // The points grow by the factor by which the projection shrinks, so they stay in place: at a
    // factor of 4, (100, 50) becomes (400, 200) and is drawn at (100, 50) again. What is sized in
    // pixels while drawing is reduced to a quarter.
    for (sglVec3f* point : {&leader->m_start, &leader->m_elbow, &leader->m_target, &leader->m_end})
        *point *= enlargement;
    leader->m_fAlpha = opacity;
    const auto scaleProjection = [](double factor) {
        glMatrixMode(GL_PROJECTION);
        glScaled(factor, factor, 1);
        glMatrixMode(GL_MODELVIEW);
    };
    scaleProjection(1.0 / enlargement);
    CLitRenderer::SmoothLines();
    DrawAttachLine(*leader, *m_lineStyle);
    // The reciprocal undoes the scaling, as the matrix isn't pushed. An early return between the
    // two calls would leave the projection shrunk.
    scaleProjection(enlargement);
}

void CLitDraw2dWidget::DrawPoints(unsigned primitive, const QPolygonF& points) {
    glBegin(primitive);
    for (const QPointF& point : points)
        glVertex2d(point.x(), point.y());
    glEnd();
}

// GL_POLYGON needs a convex outline; a subclass with another shape has to fill it in its own way.
void CLitDraw2dWidget::DrawRect(const QRectF& rect) { DrawPoints(GL_POLYGON, GetOutline(rect)); }

void CLitDraw2dWidget::DrawBorder(const QRectF& rect, float opacity) const {
    DrawBorder(*m_border, GetOutline(rect), opacity);
}

void CLitDraw2dWidget::DrawBorder(const CLitDrawLineStyle& style, const QPolygonF& outline,
                                  float opacity) {
    if (!style.m_bBorder) return;
    const float width = style.ApplyBorderStrokeGL(opacity);
    CLitRenderer::SmoothLines();
    DrawPoints(GL_LINE_LOOP, outline);
    // Keeps a dash pattern of the stroke from reaching what is drawn next.
    glDisable(GL_LINE_STIPPLE);
    // Wide lines leave notches at the corners.
    if (outline.size() != 4 || width <= 2) return;
    glEnable(GL_POINT_SMOOTH);
    DrawPoints(GL_POINTS, outline);
}

CLitColor CLitDraw2dWidget::GetPassColor(const CLitDC& dc) {
    // The viewport is used unchecked, so the context must have one; Draw returns early without it.
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(dc.GetViewport()->GetVornic());
    if (dc.m_nPass == LIT_PASS_SELECTION) return settings.GetSelectionColor();
    if (dc.m_nPass == LIT_PASS_HIGHLIGHT) return settings.GetHighLightColor();
    return {255, 128, 0, 255};
}

void CLitDraw2dWidget::DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor&) {
    DrawOutline(dc, rect);
}

void CLitDraw2dWidget::DrawOutline(const CLitDC& dc, const QRectF& rect) {
    // Blending, line and point settings return at the end, but the current colour is not among
    // them and stays that of the pass.
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_LINE_BIT | GL_POINT_BIT);
    ApplyColorGL(GetPassColor(dc));
    const float width = ScreenToDrawnPixels(2);
    glLineWidth(width);
    glPointSize(width);
    glDisable(GL_LINE_STIPPLE);
    if (dc.m_nPass == LIT_PASS_HIGHLIGHT) {
        glDisable(GL_BLEND);
        glEnable(GL_LINE_STIPPLE);
        // The pattern has two bits on and two off, stretched by the width: at 2 pixels, dashes and
        // gaps of 4.
        glLineStipple(qRound(width), 0x3333);
    }
    // The plain corners are used instead of GetOutline, so the frame is a rectangle even around a
    // widget of another shape.
    DrawPoints(GL_LINE_LOOP, GetCorners(rect));
    glEnable(GL_POINT_SMOOTH);
    DrawPoints(GL_POINTS, GetCorners(rect));
    glPopAttrib();
}

void CLitDraw2dWidget::WriteDepthMask(const QTransform& place) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    if (!viewport || !HasContent()) return;
    glPushAttrib(GL_VIEWPORT_BIT);
    // Any depth is mapped to 0, the nearest. The range belongs to the viewport attributes pushed
    // above and returns with them.
    glDepthRange(0, 0);
    {
        const LitFlatDrawing flat(true);
        // OpenGL writes no depth while the depth test is off, so it is turned on and made to pass
        // whatever is there already. The colour mask then leaves the picture untouched.
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_ALWAYS);
        glDepthMask(GL_TRUE);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        // Fragments with an alpha of 0 are dropped before they write depth, so the scene remains
        // visible through clear parts. The opaque white below lets an untextured shape pass.
        glEnable(GL_ALPHA_TEST);
        glAlphaFunc(GL_GREATER, 0);
        glColor4ub(255, 255, 255, 255);
        // The shift comes before the scaling, so it isn't scaled itself: with a factor of 2 and a
        // shift of 10, x = 5 lands on 20. Rotation or shear in `place` is not applied.
        glTranslated(place.dx(), place.dy(), 0);
        glScaled(place.m11(), place.m22(), 1);
        DrawRect(GetPixelRect(viewport));
    }
    glPopAttrib();
}
