#pragma once

class CLitFrame;
class CLitViewport;

/// After an edit of the vertical axis: what the document opens with turns with it, unless the
/// animation moves the camera. `former` is what GetVerticalFrame said before.
void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former);
/// The same after another coordinate system was chosen, or none, whatever view is shown: `former`
/// is what GetVerticalFrameAtRest said. Prepared views keep the axis that they had from the system.
void LitKeepCameraUprightAtRest(CLitViewport& viewport, const CLitFrame& former);
