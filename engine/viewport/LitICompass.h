#pragma once

#include <optional>

class CLitProperty;
class CLitViewport;
class QPoint;

/// What viewports and navigators ask of the compass, which implements it.
class CLitICompass {
public:
    /// Each plane by its normal.
    enum Handle { NOTHING, Z_AXIS, Y_AXIS, X_AXIS };
    virtual Handle HitTest(const QPoint& point, const CLitViewport& viewport) const = 0;
    /// The pointer is at this point of the viewport, or at none that counts. Has the viewport
    /// repainted when that changes the highlight. True over a plane.
    virtual bool Hover(const std::optional<QPoint>& point, CLitViewport& viewport) = 0;
    /// The highlight and its tool tip, over the picture that is about to be shown.
    virtual void DrawHover(const CLitViewport& viewport) const = 0;
    /// Settings of the compass, which navigators offer as "Navigator.Compass...."
    /// @{
    virtual void ReadProperty(CLitProperty& property) const = 0;
    virtual void ApplyProperty(const CLitProperty& property) = 0;
    /// Shows or hides it, also when the document is opened again, as a part of the present step.
    virtual void KeepVisibility(bool shown) = 0;
    /// @}

protected:
    ~CLitICompass() = default;
};
