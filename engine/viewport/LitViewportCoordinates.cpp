/*
 * Converts between window pixels and scene space for picking. ScreenToWorld turns a pixel into a
 * ray from the camera's frustum and frame, while ReadDistances turns the depths of the last drawn
 * picture into distances from the camera. ReadPointAtPixel joins the two into a scene point, and
 * ReadPointNearPixel repeats that on rings around a pixel that shows nothing. Pixels count from
 * the top left, in device pixels.
 */
#include "engine/geometry/math/LitAxis.h"
#include "engine/render/gl/LitRC.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitSeenArea.h"
#include "engine/viewport/LitViewport.h"

#include <QWindow>

#include <cmath>
#include <numbers>

// Pixels on the screen and points of the scene.

QSize CLitViewport::GetSize() const {
    return m_renderContext ? m_renderContext->GetSize() : QSize(0, 0);
}

double CLitViewport::GetPixelRatio() const { return m_pWindow ? m_pWindow->devicePixelRatio() : 1; }

bool CLitViewport::IsWithinClick(const QPoint& first, const QPoint& second) const {
    // Scaled by the pixel ratio: at a ratio of 2, moves shorter than 10 device pixels still count
    // as one click.
    constexpr double REACH = 5;
    const QPoint way = second - first;
    return std::hypot(way.x(), way.y()) < REACH * GetPixelRatio();
}

double CLitViewport::GetAspect() const {
    const QSize size = GetSize();
    return size.height() > 0 ? double(size.width()) / size.height() : 0;
}

std::optional<QPoint> CLitViewport::GetCursorPos() const {
    if (!m_pWindow) return {};
    // Qt maps in logical pixels. Scaling as QPointF keeps fractions until the rounding: (3, 5) at
    // a ratio of 1.5 becomes (5, 8).
    return (QPointF(m_pWindow->mapFromGlobal(QCursor::pos())) * m_pWindow->devicePixelRatio())
        .toPoint();
}

std::optional<CLitViewport::Ray> CLitViewport::ScreenToWorld(const QPoint& pixel) const {
    const CLitCamera* const camera = GetCamera();
    const QSize size = GetSize();
    if (!camera || size.isEmpty()) return {};
    // What the picture shows, zoom and pan of the paper included.
    const sglWindow& window = camera->GetFrustum();
    // Linear across the window: from -1 to 1 over 200 pixels, pixel 50 gives -0.5. The next line
    // starts at the top because pixel rows grow downwards.
    const double right = window.left + (window.right - window.left) * pixel.x() / size.width();
    const double up = window.top - (window.top - window.bottom) * pixel.y() / size.height();

    const CLitFrame& frame = camera->GetFrame();
    const sglVec3f view = camera->GetViewDirection();
    const sglVec3f offset = frame.GetXAxis() * float(right) + frame.GetYAxis() * float(up);
    // In perspective the offset lies on the near plane, so it is stretched to the length of the
    // view vector: near 2 and length 10 multiply it by 5.
    if (camera->IsPerspective())
        return Ray{frame.GetOrigin(), view + offset * (view.length() / float(camera->GetNear()))};
    // What is seen may begin behind the eye.
    const float behind = float(std::max(-camera->GetNear(), 0.0));
    return Ray{frame.GetOrigin() + offset + frame.GetZAxis() * behind, view};
}

CLitAxis CLitViewport::GetPickAxis(const QPoint& pixel) const {
    const std::optional<Ray> ray = ScreenToWorld(pixel);
    return ray ? CLitAxis(ray->m_origin, ray->m_direction) : CLitAxis();
}

std::vector<float> CLitViewport::ReadDepths(const QRect& pixels) const {
    // OpenGL counts rows from the bottom. In a height of 100, rows 10 to 14 become 85 to 89.
    const QRect fromBottom({pixels.x(), GetSize().height() - 1 - pixels.bottom()}, pixels.size());
    std::vector<float> depths;
    if (IsInspectorActive()) depths = m_inspector->ReadPickDepths(fromBottom);
    return depths.empty() ? m_renderContext->ReadDepths(fromBottom) : depths;
}

std::vector<double> CLitViewport::ReadDistances(const QRect& pixels) const {
    std::vector<double> distances(std::size_t(pixels.width()) * pixels.height(),
                                  std::numeric_limits<double>::infinity());
    const CLitCamera* const camera = GetCamera();
    const QRect drawn = pixels.intersected({{}, m_pictureSize});
    // Depths belong to the size that was drawn last; after a resize every distance stays infinite.
    if (!camera || m_pictureSize != GetSize() || drawn.isEmpty()) return distances;
    const LitCurrentRC current(m_renderContext.get());
    if (!current) return distances;
    const std::vector<float> depths = ReadDepths(drawn);
    for (std::size_t i = 0; i < depths.size(); ++i) {
        const double depth = depths[i];
        // Depths at either end of the range leave infinity, which callers take as nothing drawn.
        if (!(depth > 0 && depth < 1)) continue;
        // Depths start with the bottom row: at width 4, index 5 is the second column, one row
        // above the bottom.
        const int x = drawn.x() + int(i) % drawn.width(),
                  y = drawn.bottom() - int(i) / drawn.width();
        // Indexed by the requested rectangle, not the clipped one, so parts outside the picture
        // keep their infinity.
        distances[std::size_t((y - pixels.y()) * pixels.width() + x - pixels.x())] =
            GetDistanceAtDepth(*camera, depth);
    }
    return distances;
}

bool CLitViewport::ReadPointAtPixel(const QPoint& pixel, sglVec3f& point) const {
    const std::optional<Ray> ray = ScreenToWorld(pixel);
    if (!ray) return false;
    const CLitCamera& camera = *GetCamera();
    const sglVec3f direction = ray->m_direction.normalized();
    double distance = ReadDistances({pixel, QSize(1, 1)}).front();
    // When nothing is drawn, the point is still set, halfway through the visible range (near 2,
    // far 10 gives 6), and the result is false. Without a ray it is left untouched.
    const bool isDrawn = std::isfinite(distance);
    if (!isDrawn)
        distance = std::max(camera.GetNear(), 0.0) + (camera.GetFar() - camera.GetNear()) / 2;
    else if (camera.IsPerspective())
        // The ray leaves the view axis.
        distance /= std::abs(direction.dot(camera.GetFrame().GetZAxis().normalized()));
    point = ray->m_origin + direction * float(distance);
    return isDrawn;
}

bool CLitViewport::ReadPointNearPixel(const QPoint& pixel, sglVec3f& point, float radius, int rings,
                                      int sectors) const {
    if (ReadPointAtPixel(pixel, point)) return true;
    if (rings < 1 || sectors < 1) return false;
    // The centre was tried already, and the outermost ring stays inside the radius: radius 8 with
    // 4 rings searches at 2, 4 and 6 pixels.
    for (int ring = 1; ring < rings; ++ring)
        for (int sector = 0; sector < sectors; ++sector) {
            const double angle = 2 * std::numbers::pi * sector / sectors;
            const double distance = double(radius) * ring / rings;
            const QPoint neighbour(int(std::cos(angle) * distance + pixel.x()),
                                   int(std::sin(angle) * distance + pixel.y()));
            sglVec3f found;
            if (!ReadPointAtPixel(neighbour, found)) continue;
            // Below the pixel itself, as deep as the neighbour.
            const Ray ray = *ScreenToWorld(pixel);
            const sglVec3f direction = ray.m_direction.normalized();
            point = ray.m_origin + direction * direction.dot(found - ray.m_origin);
            return true;
        }
    return false;
}
