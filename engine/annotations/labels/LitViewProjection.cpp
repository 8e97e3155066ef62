/*
 * Converts points between world, window and paper by plain arithmetic on the camera's frame and
 * frustum. Project and Unproject both go through the camera's coordinates, where it looks along
 * negative z, and both let GetEnlargement account for perspective. Frame, frustum and sizes are
 * copied at construction, so an object must be made anew when the camera or the window changes;
 * the viewport must outlive it, since FindSeenDepth still asks its camera.
 */
#include "engine/annotations/labels/LitViewProjection.h"

#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"

// The only way to get an object; the methods rely on these checks when they divide by the window's
// size.
std::optional<LitViewProjection> LitViewProjection::Of(const CLitViewport* viewport) {
    if (!viewport || !viewport->GetCamera() || viewport->GetSize().isEmpty()) return {};
    return LitViewProjection(*viewport);
}

LitViewProjection::LitViewProjection(const CLitViewport& viewport)
    : m_pViewport(&viewport),
      m_camera(viewport.GetCamera()->GetFrame()),
      m_frustum(viewport.GetCamera()->GetFrustum()),
      m_dNear(viewport.GetCamera()->IsPerspective() ? viewport.GetCamera()->GetNear() : 0),
      m_size(viewport.GetSize()) {
    if (const CLitIPaper* const paper = viewport.GetPaper())
        m_paper = paper->GetPaperExtent(viewport);
    // With this fallback the sheet always has a size, and WindowToPaper can't divide by zero.
    if (m_paper.isEmpty()) m_paper = {{0, 0}, m_size};
}

// With the near plane at 2, a point at z = -10 gives 5. The result is 0 in the plane of the eye
// and negative behind it; without perspective it is 1 everywhere.
double LitViewProjection::GetEnlargement(const sglVec3f& seen) const {
    return m_dNear > 0 ? -seen.z / m_dNear : 1;
}

// Window y grows downwards and the frustum's upwards, hence the subtraction from the top. For x
// from -1 to 1 and a width of 800, pixel 600 gives 0.5.
sglVec2d LitViewProjection::ToNearPlane(double x, double y) const {
    return {m_frustum.left + (m_frustum.right - m_frustum.left) * x / m_size.width(),
            m_frustum.top - (m_frustum.top - m_frustum.bottom) * y / m_size.height()};
}

bool LitViewProjection::IsInFront(const sglVec3f& point) const {
    return GetEnlargement(m_camera.PointToLocal(point)) > 0;
}

sglVec2f LitViewProjection::Project(const sglVec3f& point) const {
    const sglVec3f seen = m_camera.PointToLocal(point);
    const double enlargement = GetEnlargement(seen);
    // A point in the plane of the eye has no image. One behind it does get a result, but a
    // mirrored one, so IsInFront has to be asked first.
    if (enlargement == 0) return {};
    const double x = (seen.x / enlargement - m_frustum.left) / (m_frustum.right - m_frustum.left);
    const double y = (m_frustum.top - seen.y / enlargement) / (m_frustum.top - m_frustum.bottom);
    return {float(x * m_size.width()), float(y * m_size.height())};
}

sglVec3f LitViewProjection::Unproject(const sglVec2f& windowPoint,
                                      const sglVec3f& reference) const {
    const sglVec3f seen = m_camera.PointToLocal(reference);
    const sglVec2d place = ToNearPlane(windowPoint.x, windowPoint.y) * GetEnlargement(seen);
    return m_camera.PointToGlobal({float(place.x), float(place.y), seen.z});
}

// Stricter than IsInFront: a point between the eye and the near plane is refused too. If the
// camera's target fails as well, the middle of the depth range serves: near 1 and far 99 give z =
// -50.
sglVec3f LitViewProjection::FindSeenDepth(const sglVec3f& point) const {
    const CLitCamera& camera = *m_pViewport->GetCamera();
    // What the user looks at comes next.
    for (const sglVec3f& candidate : {point, camera.GetTargetPosition()})
        if (-m_camera.PointToLocal(candidate).z > camera.GetNear()) return candidate;
    return m_camera.PointToGlobal({0, 0, -float(camera.GetNear() + camera.GetFar()) / 2});
}

// A frustum 2 wide in a window of 1000 pixels gives 0.01 at an enlargement of 5. The absolute
// value keeps the length positive behind the eye.
float LitViewProjection::GetPixelLength(const sglVec3f& point) const {
    return float(std::abs(GetEnlargement(m_camera.PointToLocal(point))) *
                 (m_frustum.right - m_frustum.left) / m_size.width());
}

sglVec2f LitViewProjection::WindowToPaper(const sglVec2f& windowPoint) const {
    return {float((windowPoint.x - m_paper.x()) / m_paper.width()),
            float((windowPoint.y - m_paper.y()) / m_paper.height())};
}

sglVec2f LitViewProjection::PaperToWindow(const sglVec2f& paperPoint) const {
    return {float(m_paper.x() + paperPoint.x * m_paper.width()),
            float(m_paper.y() + paperPoint.y * m_paper.height())};
}

sglWindow LitViewProjection::GetFrustum(const QRectF& area) const {
    const sglVec2d topLeft = ToNearPlane(area.left(), area.top());
    const sglVec2d bottomRight = ToNearPlane(area.right(), area.bottom());
    return {topLeft.x, bottomRight.x, bottomRight.y, topLeft.y};
}
