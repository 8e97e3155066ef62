#pragma once

class CLitBBox;
class CLitViewport;

/// What picking asks of an actor whose bound says nothing of sizes in pixels.
class CLitISizedInPixels {
public:
    /// Around what the viewport shows of it, in world coordinates.
    virtual CLitBBox GetSeenBound(const CLitViewport& viewport) = 0;

protected:
    ~CLitISizedInPixels() = default;
};
