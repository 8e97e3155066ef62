#pragma once

#include "engine/document/LitForwardRef.h"

class CLitQuery;
class CLitViewport;
class QPoint;

/// What viewports ask of the compass, which implements it.
class CLitICompass {
public:
    enum Handle { NOTHING, Z_AXIS, Y_AXIS, X_AXIS, ALIGN, ALIGN_UPRIGHT };
    /// The viewport's context is current.
    virtual Handle HitTest(const QPoint& point, const CLitViewport& viewport) const = 0;
    /// The tool that aligns the compass with what the user picks.
    virtual LitForwardRef<CLitQuery> MakeAlignQuery(bool upright) const = 0;

protected:
    ~CLitICompass() = default;
};
