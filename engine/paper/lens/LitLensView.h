#pragma once

#include "engine/render/gl/LitTile.h"
#include "sgl/sglVec.h"

#include <QRectF>

#include <optional>
#include <utility>

class CLitBBox;
class CLitCamera;
class CLitViewport;

/// Where the lens lies in its viewport, in device pixels from the top left corner.
struct LitLensCircle {
    QPointF m_center;
    double m_dRadius = 0;
    /// Device pixels in a pixel of an ordinary screen, in which the handles are measured.
    double m_dPixelRatio = 1;

    QRectF GetSquare() const;
    bool Contains(const QPointF& pixel) const;
    /// From the centre, in pixels of an ordinary screen with y upwards.
    QPointF ToLocal(const QPointF& pixel) const;
    double GetLocalRadius() const { return m_dRadius / m_dPixelRatio; }
    /// The pixel at an angle, counter-clockwise from the right, and a margin beyond the rim.
    QPointF GetRimPoint(double angle, double margin = 0) const;
    /// Of a pixel around the centre, from 0 to 2 pi.
    double GetAngle(const QPointF& pixel) const;
    /// How many sides make a polygon look like this circle.
    int GetSegmentCount() const;
};

/// The part of the scene that a lens looks at, for the viewport's present camera. The same in all
/// tiles of a large image.
class LitLensView {
public:
    /// The viewport has a camera and a size. The point of interest is seen in the middle of the
    /// lens; without one, what lies under it. A scale below 1 magnifies.
    LitLensView(const CLitViewport& viewport, const LitLensCircle& circle,
                const std::optional<sglVec3f>& interest, double scale);

    /// Whether any of a box may be seen in the lens's square.
    bool Meets(const CLitBBox& box) const;
    /// How far from the eye, along the view, the sides of a box are seen in the lens's square: the
    /// least and the greatest distance. Empty where none is.
    std::optional<std::pair<double, double>> GetDepths(const CLitBBox& box) const;
    /// Origin and direction of the ray that the middle of the lens looks along.
    std::pair<sglVec3f, sglVec3f> GetFocusRay() const;
    /// Where the ordinary picture shows a point; empty behind the eye.
    std::optional<QPointF> Project(const sglVec3f& point) const;
    /// Where the lens would show it, were it large enough.
    std::optional<QPointF> ProjectThrough(const sglVec3f& point) const;
    /// The lens's square in the render target, counted from the bottom and cut to the target.
    QRect GetTargetSquare() const;
    /// A pixel of the viewport in the render target, counted from the bottom.
    QPointF ToTarget(const QPointF& pixel) const;

    /// The camera looks through the lens while this lives.
    class Scope {
    public:
        explicit Scope(const LitLensView& view);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        CLitCamera& m_camera;
        const sglWindow m_frustum;
        const LitTile* const m_pFormerTile;
        LitTile m_tile;
    };

private:
    QPointF ToNearPlane(const QPointF& pixel) const;
    std::optional<QPointF> ToNearPlane(const sglVec3f& point) const;
    QPointF ToPixel(const QPointF& onNearPlane) const;

    CLitCamera& m_camera;
    const LitLensCircle m_circle;
    const QSize m_size;
    const double m_dScale;
    /// What the render target shows: on the near plane, and in the viewport's pixels.
    const sglWindow m_frustum, m_pixels;
    /// On the near plane
    /// @{
    QPointF m_center, m_focus, m_halfSize;
    /// @}
};
