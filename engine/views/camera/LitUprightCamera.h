#pragma once

#include <functional>

class CLitViewport;

/// Makes a change that may give the vertical axis another direction: another one is chosen, or the
/// coordinate system that gives it turns, is given up or comes back. The camera turns with it where
/// the document opens and in the picture of the animation, unless the animation moves the camera.
/// Views keep the axes that they were made with.
void LitTurnUpright(CLitViewport& viewport, const std::function<void()>& change);
