#pragma once

#include "engine/document/core/LitForwardRef.h"

class CLitProperty;
class CLitQuery;
class CLitViewport;
class QPoint;

/// What viewports ask of the compass, which implements it.
class CLitICompass {
public:
    enum Handle { NOTHING, Z_AXIS, Y_AXIS, X_AXIS, ALIGN, ALIGN_UPRIGHT };
    /// The viewport's context is current.
    virtual Handle HitTest(const QPoint& point, const CLitViewport& viewport) const = 0;
    /// Settings of the compass, which navigators offer as "Navigator.Compass...."
    /// @{
    virtual void ReadProperty(CLitProperty& property) const = 0;
    virtual void ApplyProperty(const CLitProperty& property) = 0;
    /// @}
    /// The tool that aligns the compass with what the user picks.
    virtual LitForwardRef<CLitQuery> MakeAlignQuery(bool upright) const = 0;

protected:
    ~CLitICompass() = default;
};
