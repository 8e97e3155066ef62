#pragma once

#include "Fennix/object/LitRef.h"

#include <functional>
#include <vector>

class CLitProperty;
class CLitView;
class CLitViewport;

/// Makes a change that may give the vertical axis another direction: another one is chosen, or the
/// coordinate system that gives it turns, is given up or comes back. The camera turns with it where
/// the document opens and in the animation. Views keep the axes that they were made with.
void LitTurnUpright(CLitViewport& viewport, const std::function<void()>& change);

/// What the view's camera has once the view gets that value of the viewport: the settings of the
/// document change the vertical axis of views, too. Nothing for a camera that stays as it is.
std::vector<LitRef<CLitProperty>> LitTurnCamera(CLitView& view, CLitViewport& viewport,
                                                const CLitProperty& value);
