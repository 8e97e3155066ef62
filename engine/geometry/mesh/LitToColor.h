#pragma once

#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <algorithm>

/// From components between 0 and 1, as the scene graph has them; 0 for what is no number.
inline CLitColor LitToColor(const sglVec4f& color) {
    const auto toByte = [](float component) {
        return component > 0 ? std::uint8_t(std::min(component, 1.0f) * 255 + 0.5f)
                             : std::uint8_t(0);
    };
    return {toByte(color.x), toByte(color.y), toByte(color.z), toByte(color.w)};
}
