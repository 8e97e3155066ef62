#pragma once

#include "sgl/sglVec.h"

class CLitAnchor;
class CLitSensor;
class CLitViewport;
class QPoint;
class QSize;

/// The origin of a 2D anchor is relative to the panel that owns it, or else to what its sensor says
/// (CLitSensor::PlaceAnchor2D). Returns it in pixels of a viewport of that size.
sglVec2f GetAnchorPixel(const CLitAnchor& anchor, const CLitSensor& sensor, const QSize& size);

/// The way back, for a 2D anchor that a drag has put on a pixel. Other anchors stay as they are, as
/// do all without a viewport.
void MakeAnchorRelative(CLitAnchor& anchor, const CLitSensor& sensor, const CLitViewport* viewport);
/// Gives an anchor of either kind the origin of a 2D anchor at that pixel.
void PutAnchorOnPixel(CLitAnchor& anchor, const QPoint& pixel, const CLitSensor& sensor,
                      const CLitViewport* viewport);
