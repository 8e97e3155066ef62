#pragma once

#include "sgl/sglVec.h"

class CLitViewport;
class QPoint;
struct CLitIntersectResult;

/// A grid that points snap to.
class CLitISnapGrid {
public:
    /// The node next to where the cursor's ray meets the grid; false when it doesn't.
    virtual bool SnapCursorToNode(const QPoint& position, CLitIntersectResult& result,
                                  CLitViewport* viewport) = 0;
    /// The node next to a point.
    virtual bool SnapPointToNode(const sglVec3f& point, CLitIntersectResult& result) = 0;

    /// The grid may show where a point snaps.
    virtual void SetSnapReticule(bool on) = 0;
    /// Shown at the next frame.
    virtual void SetSnappedPoint(const sglVec3f& point) = 0;

protected:
    ~CLitISnapGrid() = default;
};
