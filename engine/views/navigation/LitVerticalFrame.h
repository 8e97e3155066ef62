#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/views/navigation/LitNavigator.h"

/// At the world's origin, with the navigator's vertical axis as Z.
inline CLitFrame GetVerticalFrame(const CLitNavigator& navigator) {
    return {{}, navigator.GetUpAxis(), navigator.GetFrontAxis()};
}

/// What is chosen as vertical now is the shown view's alone.
bool LitIsVerticalOfView(CLitViewport& viewport);
/// With the document's vertical axis, also while a view with an axis of its own is shown.
CLitFrame GetVerticalFrameAtRest(CLitViewport& viewport);

/// At the world's origin, with one of its axes up: a mode of the navigator.
CLitFrame LitGetWorldAxes(std::int32_t mode);
/// Of the world's vertical axes, as a mode of the navigator.
std::int32_t LitFindNearestAxis(const sglVec3f& vertical);

/// At the whole scene, the vertical axis up.
inline void LookFromCorner(CLitNavigator& navigator) {
    navigator.LookAlong(GetVerticalFrame(navigator).VectorToGlobal({-1, -1, -1}), 1);
}
