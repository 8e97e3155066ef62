#pragma once

class CLitFrame;
class CLitViewport;

/// After an edit of the vertical axis: what the document opens with turns with it, unless the
/// animation moves the camera. `former` is what GetVerticalFrame said before.
void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former);
/// The same after another coordinate system was chosen, or none, whatever view is shown: `former`
/// is what GetVerticalFrameAtRest said. The picture of the animation turns, too.
void LitKeepCameraUprightAtRest(CLitViewport& viewport, const CLitFrame& former);
/// The coordinate system with that frame is given up. Views that had their vertical axis from it,
/// also the shown one, get the nearest of the world's.
void LitKeepAxisOf(const CLitFrame& system, CLitViewport& viewport);
