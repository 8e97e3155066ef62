/*
 * Copies a viewport's camera into plain numbers and half spaces. The constructor first derives the
 * corner and the pixel step on the picture plane, which the conversions from pixels need, then the
 * view window, and last the kept region. That region starts as the front region and gains a half
 * space for each side of the window and of the panel, so each addition can only narrow it.
 */
#include "engine/vectorize/hiddenlines/LitHlrView.h"

#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"

#include <cassert>
#include <numbers>

HlrView::HlrView(const CLitViewport& viewport, const CLit2dWidgetPanel* panel) : m_bPanel(panel) {
    constexpr double LEAST_DEPTH = 0.01;
    assert(viewport.GetCamera() && !viewport.GetSize().isEmpty());
    const CLitCamera& camera = *viewport.GetCamera();
    m_bPerspective = camera.IsPerspective();
    m_worldToCamera = sglMatrixd(camera.GetFrame().GetInverseMatrix());
    m_dNear = camera.GetNear();
    m_dFar = camera.GetFar();

    const QSize size = viewport.GetSize();
    const sglWindow& frustum = camera.GetFrustum();
    const double distance = m_bPerspective ? m_dNear : 1;
    // The division takes the frustum from the near plane to distance 1. With near 0.1, sides at
    // -0.05 and 0.05 and 1000 pixels across, the step is 0.001.
    m_corner = sglVec2d{frustum.left, frustum.top} / distance;
    m_step = sglVec2d{(frustum.right - frustum.left) / size.width(),
                      (frustum.bottom - frustum.top) / size.height()} /
             distance;
    m_dPixel = -m_step.y;

    const CLitIPaper* const paper = viewport.GetPaper();
    m_window = FromPixels(paper ? paper->GetPaperExtent(viewport) : QRectF({}, size));
    m_dDiagonal = std::hypot(m_window.width(), m_window.height());

    // A model in small units may lie nearer than the usual limit as a whole.
    if (m_bPerspective) m_front.push_back({{0, 0, -1}, -std::min(LEAST_DEPTH, m_dNear)});
    m_kept = m_front;
    KeepRectangle(m_window);
    if (panel) BuildPanelClipEdges(*panel, viewport);
}

sglVec3d HlrView::ToWindow(const sglVec3d& point) const {
    const sglVec3d flat = Project(point);
    // In perspective the result is linear in 1 / z, which keeps straight lines straight in the
    // window. With near 1 and far 100, a point 2 away gets 1 / 99 * 100 / 2 = 0.505.
    const double depth = (-point.z - m_dNear) / (m_dFar - m_dNear);
    return {(flat.x - m_corner.x) / m_step.x, (flat.y - m_corner.y) / m_step.y,
            m_bPerspective ? depth * m_dFar / -point.z : depth};
}

sglVec2d HlrView::FromPixel(const QPointF& pixel) const {
    return m_corner + sglVec2d{pixel.x() * m_step.x, pixel.y() * m_step.y};
}

// Pixel rows count downwards and y grows upwards, so the lower pixel edge becomes the top of the
// result and its height stays positive.
QRectF HlrView::FromPixels(const QRectF& pixels) const {
    const sglVec2d low = FromPixel(pixels.bottomLeft()), high = FromPixel(pixels.topRight());
    return {QPointF(low.x, low.y), QPointF(high.x, high.y)};
}

// Each normal points to the left of its side, which is inward for this order of corners. In
// perspective the plane passes through the eye: the height is that of the projected point times
// its depth, so the sign is right without projecting.
void HlrView::KeepPolygon(std::span<const sglVec2d> corners) {
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const sglVec2d along = corners[(i + 1) % corners.size()] - corners[i];
        const sglVec2d inward{-along.y, along.x};
        const double offset = -inward.dot(corners[i]);
        m_kept.push_back(m_bPerspective ? HlrHalfSpace{{inward.x, inward.y, -offset}, 0}
                                        : HlrHalfSpace{{inward.x, inward.y, 0}, offset});
    }
}

void HlrView::KeepRectangle(const QRectF& rect) {
    const sglVec2d corners[] = {{rect.left(), rect.top()},
                                {rect.right(), rect.top()},
                                {rect.right(), rect.bottom()},
                                {rect.left(), rect.bottom()}};
    KeepPolygon(corners);
}

void HlrView::BuildPanelClipEdges(const CLit2dWidgetPanel& panel, const CLitViewport& viewport) {
    constexpr double CIRCLE_STEP = 0.2; // radians
    if (!panel.GetDrawable2d()) return;
    const QRectF rect = FromPixels(panel.GetDrawable2d()->GetPixelRect(&viewport));
    const auto* const area = dynamic_cast<const CLit2dWidgetArea*>(&panel);
    if (!area || area->GetShape() == LIT_AREA_RECTANGLE) return KeepRectangle(rect);

    const sglVec2d center{rect.center().x(), rect.center().y()};
    const double radius = std::min(rect.width(), rect.height()) / 2;
    std::vector<sglVec2d> corners;
    // The 32 corners lie on the circle, and their sides cut inside it by up to 0.5 percent of the
    // radius.
    for (double angle = 0; angle < 2 * std::numbers::pi; angle += CIRCLE_STEP)
        corners.push_back(center + sglVec2d{std::cos(angle), std::sin(angle)} * radius);
    KeepPolygon(corners);
}
