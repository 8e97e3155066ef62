#pragma once

#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class QRectF;

/// Background of a label's text ("Text.Bk").
enum LitBackgroundShape : std::int32_t {
    /// For leaders that begin at no label.
    LIT_BACKGROUND_UNSET = -1,
    LIT_BACKGROUND_NONE = 0,
    LIT_BACKGROUND_RECTANGLE = 1,
    LIT_BACKGROUND_SQUARE = 2,
    LIT_BACKGROUND_CIRCLE = 3,
    LIT_BACKGROUND_ELLIPSE = 4,
    LIT_BACKGROUND_RHOMBUS = 5
};

/// The convex outline of a shape around a text's box, counter-clockwise with y upwards. That of the
/// box itself for LIT_BACKGROUND_NONE; empty for what is no shape.
std::vector<sglVec2f> GetBackgroundOutline(std::int32_t shape, const QRectF& box);
