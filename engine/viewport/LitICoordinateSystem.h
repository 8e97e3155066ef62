#pragma once

/// What viewports ask of a coordinate-system actor, which implements it.
class CLitICoordinateSystem {
public:
    /// Makes it the one in which the document's coordinates are given.
    virtual void Activate() = 0;

protected:
    ~CLitICoordinateSystem() = default;
};
