#pragma once

#include "Fennix/object/LitRef.h"

class CLitFrame;
class CLitNavigator;
class CLitProperty;
class CLitView;
class CLitViewport;

// What becomes of stored cameras when the vertical axis changes. Frames are those of
// GetVerticalFrame.

/// After an edit: what the document opens with turns with the axis, unless the animation moves its
/// camera.
void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former);

/// "Actor.Location" of the view's camera, turned around its target; null if the view doesn't say
/// where that is.
LitRef<CLitProperty> LitTurnCamera(const CLitView& view, CLitNavigator& navigator,
                                   const CLitFrame& former, const CLitFrame& present);
