#pragma once

#include "sgl/sglVec.h"

#include <QRect>

#include <optional>
#include <vector>

class CLitCamera;
class CLitViewport;

/// Along the view axis, of a value between 0 and 1 in the depth buffer.
double GetDistanceAtDepth(const CLitCamera& camera, double depth);

/// What the picture shows around a pixel, by its depths.
class LitSeenArea {
public:
    /// The viewport has a camera.
    LitSeenArea(const CLitViewport& viewport, const QPoint& middle, int reach);

    /// Along the view axis, of a pixel within reach; infinite where nothing is drawn.
    double GetDistance(const QPoint& pixel) const;
    /// In the world, at that distance.
    double GetPixelLength(double distance) const;
    /// False for what is hidden and for what is cut away: the surface that is drawn there lies in
    /// front of the point, or behind it. Points beside the window count as shown.
    bool Shows(const sglVec3f& point) const;
    /// True for what is hidden, but not for what is cut away, or lies beside all that is drawn.
    bool Hides(const sglVec3f& point) const;
    /// False when all that is drawn within reach lies in front of that distance.
    bool ReachesTo(double distance) const;

private:
    /// Along the view axis, a point and the surfaces that are drawn right around it.
    struct Place {
        double m_dDistance, m_dNearest, m_dFarthest;
    };
    /// None beside the window.
    std::optional<Place> FindPlace(const sglVec3f& point) const;

    const CLitViewport& m_viewport;
    QRect m_area;
    std::vector<double> m_distances;
};
