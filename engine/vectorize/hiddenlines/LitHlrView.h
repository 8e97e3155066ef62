#pragma once

#include "engine/vectorize/hiddenlines/LitHlrSegment.h"

#include <QRectF>

class CLit2dWidgetPanel;
class CLitViewport;

/// A copy of what a viewport's camera sees, for any thread to read.
///
/// The picture plane is the xy plane of camera space in a parallel view, and the plane at distance
/// 1 in perspective. Window coordinates are device pixels from the top left corner, with the depth
/// from 0 to 1.
class HlrView {
public:
    /// The viewport must have a camera and a size. The view window is the part of it that the paper
    /// covers; a panel narrows what is kept.
    HlrView(const CLitViewport& viewport, const CLit2dWidgetPanel* panel);

    bool IsPerspective() const { return m_bPerspective; }
    const sglMatrixd& GetWorldToCamera() const { return m_worldToCamera; }
    double GetNear() const { return m_dNear; }

    /// What x and y are divided by to reach the picture plane.
    double GetWeight(const sglVec3d& point) const { return m_bPerspective ? -point.z : 1; }
    /// Onto the picture plane; z stays. The point must lie in the front region.
    sglVec3d Project(const sglVec3d& point) const {
        return m_bPerspective ? sglVec3d{point.x / -point.z, point.y / -point.z, point.z} : point;
    }
    sglVec3d ToWindow(const sglVec3d& point) const;
    /// The length of a pixel on the picture plane.
    double GetPixelSize() const { return m_dPixel; }

    /// On the picture plane, with its top at the lowest y.
    const QRectF& GetViewWindow() const { return m_window; }
    double GetWindowDiagonal() const { return m_dDiagonal; }
    /// Distances on the picture plane below this are rounding errors of the single-precision model.
    double GetTolerance() const { return 1e-6 * m_dDiagonal; }

    /// What can be projected: in perspective, what lies a little in front of the eye or farther.
    const HlrRegion& GetFrontRegion() const { return m_front; }
    /// The part of the picture that is kept: that within the view window and the panel.
    const HlrRegion& GetKeptRegion() const { return m_kept; }
    bool HasPanel() const { return m_bPanel; }

private:
    sglVec2d FromPixel(const QPointF& pixel) const;
    QRectF FromPixels(const QRectF& pixels) const;
    /// The corners are on the picture plane, counter-clockwise.
    void KeepPolygon(std::span<const sglVec2d> corners);
    void KeepRectangle(const QRectF& rect);
    void BuildPanelClipEdges(const CLit2dWidgetPanel& panel, const CLitViewport& viewport);

    bool m_bPerspective;
    bool m_bPanel;
    sglMatrixd m_worldToCamera;
    double m_dNear, m_dFar;
    /// The window's top left corner on the picture plane, and the way from pixel to pixel.
    sglVec2d m_corner, m_step;
    double m_dPixel;
    QRectF m_window;
    double m_dDiagonal;
    HlrRegion m_front, m_kept;
};
