#pragma once

class CLitAxis;
class CLitViewport;
struct CLitIntersectResult;

/// An object beside the model that knows which of its points lies under the pointer.
class CLitIRayTarget {
public:
    /// In the world: that point, and the one that the pointer snaps to. False when there is none.
    virtual bool FindPointOnRay(const CLitAxis& ray, const CLitViewport& viewport,
                                CLitIntersectResult& result) const = 0;

protected:
    ~CLitIRayTarget() = default;
};
