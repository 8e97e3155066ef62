#pragma once

#include "sgl/sglVec.h"

#include <cstdint>
#include <span>
#include <vector>

/// Pairs labels with anchors in the plane so that the lines between them are short and don't cross.
class CLitAttacher {
public:
    /// `result[i]` becomes the index of label i's anchor. False when no such pairing was found;
    /// every label then has the anchor of its own index. There are as many anchors as labels.
    static bool Attach(std::span<const sglVec2f> labels, std::span<const sglVec2f> anchors,
                       std::vector<std::int32_t>& result);
};
