#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "sgl/nodes/sglCamera.h"

#include <QRectF>

#include <optional>

class CLitViewport;

/// Converts between the world, a viewport's window and its paper as the camera stands now, without
/// OpenGL. Window points are device pixels from the top left corner; paper points are fractions of
/// the sheet from its top left corner.
class LitViewProjection {
public:
    /// Empty for null, and for a viewport without a camera or a size.
    static std::optional<LitViewProjection> Of(const CLitViewport* viewport);

    const CLitViewport& GetViewport() const { return *m_pViewport; }
    const CLitFrame& GetCameraFrame() const { return m_camera; }

    /// False for what a perspective camera has beside or behind it: such points have no image.
    bool IsInFront(const sglVec3f& point) const;
    sglVec2f Project(const sglVec3f& point) const;
    /// The point that is seen there and lies as deep as the reference.
    sglVec3f Unproject(const sglVec2f& windowPoint, const sglVec3f& reference) const;
    /// The point itself; where the eye has passed it, one at a depth at which things are seen.
    sglVec3f FindSeenDepth(const sglVec3f& point) const;
    /// In the world, at the depth of the point.
    float GetPixelLength(const sglVec3f& point) const;

    /// The sheet in the window; the whole window in a document without paper.
    const QRectF& GetPaperExtent() const { return m_paper; }
    sglVec2f WindowToPaper(const sglVec2f& windowPoint) const;
    sglVec2f PaperToWindow(const sglVec2f& paperPoint) const;
    /// What the camera would show on its near plane if the window were that rectangle.
    sglWindow GetFrustum(const QRectF& area) const;

private:
    explicit LitViewProjection(const CLitViewport& viewport);

    /// How much larger than on the near plane things are at the point of the camera's coordinates.
    double GetEnlargement(const sglVec3f& seen) const;
    sglVec2d ToNearPlane(double x, double y) const;

    const CLitViewport* m_pViewport;
    CLitFrame m_camera;
    sglWindow m_frustum;
    /// Distance of the near plane; 0 without perspective.
    double m_dNear;
    QSizeF m_size;
    QRectF m_paper;
};
