#pragma once

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitSensor.h"

#include <algorithm>

class CLitAssyNode;

/// One of the object's anchors lies on another that isn't there: nobody knows where the anchor is
/// in the world.
inline bool AwaitsAnchorOwner(const CLitSensor& object) {
    return std::ranges::any_of(object.GetAnchorMap(), [](const auto& entry) {
        return entry.second->GetOwnerHandle() && !entry.second->GetOwner();
    });
}

/// The other one may still be loaded; otherwise it has gone from its assembly.
bool AwaitsLoadedOwner(CLitAssyNode& object);
