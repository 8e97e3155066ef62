/*
 * Converts the origin of a 2D anchor between its relative form and pixels. Both directions go
 * through PlaceRelativePoint, so they agree on whether owner or sensor decides.
 */
#include "engine/annotations/text/LitScreenAnchors.h"

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitSensor.h"
#include "engine/viewport/LitViewport.h"

namespace {

sglVec2f PlaceRelativePoint(sglVec3f point, const CLitAnchor& anchor, const CLitSensor& sensor,
                            const QSize& size) {
    const auto* const owner = dynamic_cast<const CLitSensor*>(anchor.GetOwner());
    // The sensor steps in where the owner isn't one or declines; the call writes its result into
    // the point.
    if (!owner || !owner->PlaceAnchor2D(point, size.width(), size.height()))
        sensor.PlaceAnchor2D(point, size.width(), size.height());
    return {point.x, point.y};
}

} // namespace

sglVec2f GetAnchorPixel(const CLitAnchor& anchor, const CLitSensor& sensor, const QSize& size) {
    return PlaceRelativePoint(anchor.GetOrigin(), anchor, sensor, size);
}

void MakeAnchorRelative(CLitAnchor& anchor, const CLitSensor& sensor,
                        const CLitViewport* viewport) {
    if (!viewport || !dynamic_cast<const CLitAnchor2D*>(&anchor)) return;
    // The images of (0, 0) and (1, 1) give offset and scale of each axis.
    const sglVec2f corner = PlaceRelativePoint({0, 0, 0}, anchor, sensor, viewport->GetSize());
    const sglVec2f size =
        PlaceRelativePoint({1, 1, 0}, anchor, sensor, viewport->GetSize()) - corner;
    sglVec3f origin = anchor.GetOrigin();
    for (const int axis : {0, 1}) {
        origin[axis] -= corner[axis];
        // With the corner at 100 and a size of 200, pixel 150 becomes 0.25. An axis without extent
        // is just shifted, as dividing would blow it up.
        if (std::abs(size[axis]) > 1e-10f) origin[axis] /= size[axis];
    }
    anchor.SetOrigin(origin);
}

void PutAnchorOnPixel(CLitAnchor& anchor, const QPoint& pixel, const CLitSensor& sensor,
                      const CLitViewport* viewport) {
    const auto flat = LitMake<CLitAnchor2D>();
    flat->SetOwnerHandle(anchor.GetOwnerHandle());
    flat->SetOrigin({float(pixel.x()), float(pixel.y()), 0});
    MakeAnchorRelative(*flat, sensor, viewport);
    // Assigns the frame alone, so id and owner stay.
    anchor.CLitFrame::operator=(*flat);
}
