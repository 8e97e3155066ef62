#pragma once

#include <cstdint>

/// "Text.CalloutAlignment": who decides where a label stands.
enum LitTextAlignment : std::int32_t {
    /// Layouts of the automatic placement
    /// @{
    /// Next to the label's own anchor.
    LIT_ALIGN_PERIMETRIC = 0,
    LIT_ALIGN_CIRCLE = 1,
    LIT_ALIGN_RECTANGLE = 2,
    LIT_ALIGN_BOTTOM = 3,
    LIT_ALIGN_BOTTOM_LEFT = 4,
    LIT_ALIGN_BOTTOM_RIGHT = 5,
    LIT_ALIGN_BOTTOM_TOP = 6,
    LIT_ALIGN_TOP = 7,
    LIT_ALIGN_TOP_LEFT = 8,
    LIT_ALIGN_TOP_RIGHT = 9,
    LIT_ALIGN_LEFT = 10,
    LIT_ALIGN_LEFT_RIGHT = 11,
    LIT_ALIGN_RIGHT = 12,
    LIT_ALIGN_LAYOUT_COUNT,
    /// @}

    /// Keeps its place on the paper while the camera moves.
    LIT_ALIGN_FREE_2D = 1000,
    /// Keeps its place in space.
    LIT_ALIGN_FREE_3D = 1001
};

constexpr bool IsAutomaticAlignment(std::int32_t alignment) {
    return alignment >= 0 && alignment < LIT_ALIGN_LAYOUT_COUNT;
}
