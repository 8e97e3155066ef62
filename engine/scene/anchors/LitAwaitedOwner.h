#pragma once

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitSensor.h"

#include <algorithm>

class CLitAssyNode;

/// While a branch is added, the parts that an object is anchored to may not have been placed yet.
void PlaceAnchorOwners(const CLitSensor& object);

/// The anchor lies on an object that isn't there.
inline bool LacksOwner(const CLitAnchor& anchor) {
    return anchor.GetOwnerHandle() && !anchor.GetOwner();
}

/// Nor does anybody know where one of the object's anchors is in the world.
inline bool LacksPlace(const CLitSensor& object) {
    return std::ranges::any_of(object.GetAnchorMap(), [](const auto& entry) {
        return LacksOwner(*entry.second) && !entry.second->FindOwnerFrame();
    });
}

/// The anchor lies on nothing, or on an object that has been deleted, which it keeps for undo.
bool IsFree(const CLitAnchor& anchor);

/// That holds for one of the object's anchors.
inline bool AwaitsAnchorOwner(const CLitSensor& object) {
    return std::ranges::any_of(object.GetAnchorMap(),
                               [](const auto& entry) { return LacksOwner(*entry.second); });
}

/// The other one may still be loaded; otherwise it has gone from its assembly.
/// @{
bool AwaitsLoadedOwner(CLitAssyNode& object);
bool AwaitsLoadedOwner(CLitAssyNode& object, const CLitAnchor& anchor);
/// @}
