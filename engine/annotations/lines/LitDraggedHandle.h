#pragma once

#include "engine/geometry/math/LitAxis.h"

#include <QPoint>

#include <optional>

class CLitAnchor;
class CLitActor;
class CLitViewport;

/// The pointer while it drags a handle in a document's current viewport. The selection manager
/// keeps the handle under the pointer, so the handle says where that is.
struct LitDraggedHandle {
    /// Empty without a handle, a document or a viewport with a camera.
    static std::optional<LitDraggedHandle> Find(const CLitActor& actor, const CLitAnchor* handle);

    /// Where a point of the world is seen, in device pixels from the top left corner.
    sglVec2f Project(const sglVec3f& point) const;
    QPoint GetPixel() const;

    CLitViewport& m_viewport;
    /// In the world.
    sglVec3f m_point;
    /// From the viewer through that point.
    CLitAxis m_ray;
};

/// Gives the axes of a frame, which have length 1, the lengths of the former ones. Those are the
/// scale of the product that the object stands in.
void KeepScale(CLitFrame& frame, const CLitFrame& former);

/// What lies under a pixel, apart from the actor itself and from labels: what its handle is dropped
/// on. May return null, as it does for cutting planes, whose rectangles reach far beyond the parts.
CLitActor* PickDropTarget(CLitActor& dragged, const QPoint& pixel);

/// The place on the target under a pixel, in the world; for a measurement what its tool would take
/// there, such as a corner nearby.
/// Empty when nothing is seen there.
std::optional<sglVec3f> FindDropPoint(const CLitActor& dragged, CLitActor& target,
                                      const QPoint& pixel);
