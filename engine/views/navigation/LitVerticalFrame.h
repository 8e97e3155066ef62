#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/views/navigation/LitNavigator.h"

/// At the world's origin, with the navigator's vertical axis as Z.
inline CLitFrame GetVerticalFrame(const CLitNavigator& navigator) {
    return {{}, navigator.GetUpAxis(), navigator.GetFrontAxis()};
}
