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
/// that have no link; `hidden` asks for those behind the surface that is seen there too.
std::vector<CLitSensor*> CollectCandidates(const CLitViewport& viewport, const QPoint& point,
                                           bool linksOnly, bool meshesOnly, bool hidden);

/// The candidates that are drawn in the area, nearest first. Equal ones keep their order, except
/// that the widget that is drawn last comes first. Parts may be missing that lie behind the first
/// sensor that hasn't been put aside.
std::vector<LitRankedSensor> RankCandidates(CLitViewport& viewport,
                                            const std::vector<CLitSensor*>& candidates,
                                            const QRect& area);
