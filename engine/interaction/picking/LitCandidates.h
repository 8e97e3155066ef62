#pragma once

#include <QRect>

#include <vector>

class CLitSensor;
class CLitViewport;

/// A sensor that is drawn in the pick area. Smaller keys are nearer.
struct LitRankedSensor {
    CLitSensor* m_pSensor;
    double m_dKey;
};

/// The actors that may be drawn at the point, the likeliest first: widgets, texts and grids that
/// lie over the scene, then the others by the depth of their boxes. `linksOnly` leaves out parts
/// that have no link.
std::vector<CLitSensor*> CollectCandidates(const CLitViewport& viewport, const QPoint& point,
                                           bool linksOnly, bool meshesOnly);

/// How many hits beyond the wanted ones are compared: "PickingDepth" percent of the candidates, and
/// at least five.
std::size_t GetPickLimit(std::size_t candidates);

/// The candidates that are drawn in the area, nearest first. Equal ones keep their order, except
/// that the widget that is drawn last comes first. It stops after `limit` hits, and at a hit that
/// nothing later could lie over.
std::vector<LitRankedSensor> RankCandidates(CLitViewport& viewport,
                                            const std::vector<CLitSensor*>& candidates,
                                            const QRect& area, std::size_t limit);
