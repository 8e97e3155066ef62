#pragma once

/// What viewports and the scene manager ask of a coordinate-system actor, which implements it.
class CLitICoordinateSystem {
public:
    /// Makes it the one in which the document's coordinates are given.
    virtual void Activate() = 0;
    /// The active one is drawn differently.
    virtual void SetCurrent(bool on) = 0;

protected:
    ~CLitICoordinateSystem() = default;
};
