#pragma once

class CLitFrame;
class CLitViewport;

/// After an edit of the vertical axis: what the document opens with turns with it, unless the
/// animation moves the camera. `former` is what GetVerticalFrame said before.
void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former);
