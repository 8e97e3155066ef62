#pragma once

#include "sgl/sglVec.h"

#include <optional>

class CLitAxis;
class CLitViewport;
struct CLitIntersectResult;

/// An object beside the model that knows which of its points lies under the pointer.
class CLitIRayTarget {
public:
    /// In the world. The result gets what lies under the pointer, and the point that this snaps to.
    /// Returns what is measured there, which may lie beside the pointer; empty when there is none.
    virtual std::optional<sglVec3f> FindPointOnRay(const CLitAxis& ray,
                                                   const CLitViewport& viewport,
                                                   CLitIntersectResult& result) const = 0;

protected:
    ~CLitIRayTarget() = default;
};
