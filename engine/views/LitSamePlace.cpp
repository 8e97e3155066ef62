/*
 * Tells which values say where an object is, and compares two values of one object: locations with
 * a tolerance, all else by the comparison that the history uses.
 */
#include "engine/views/LitSamePlace.h"

#include "engine/commands/history/LitObjectState.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitProperty.h"

#include <algorithm>

bool LitIsPlace(const CLitProperty& value) {
    return dynamic_cast<const CLitPropLocation*>(&value) ||
           dynamic_cast<const CLitPropAnchor*>(&value) || value.GetName() == u"Text.Position" ||
           value.GetName() == u"Text.Callout2D";
}

bool LitIsSamePlace(const CLitModifiable& object, const CLitProperty& place,
                    const CLitProperty* other) {
    // An exact match needs no tolerance.
    if (place.IsEqual(other)) return true;
    constexpr float SMALLEST = 1e-5f, PART_OF_DISTANCE = 1e-6f;
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const float distance = group ? std::max(group->GetLocalFrame().GetOrigin().length(),
                                            group->GetWorldFrame().GetOrigin().length())
                                 : 0;
    // Floats get coarser the larger they are. A group 1000 units from the farther origin gets 1000
    // * 1e-6 = 1e-3; below 10 units, and for whatever isn't a group, 1e-5 holds.
    return place.IsEqual(other, std::max(SMALLEST, distance * PART_OF_DISTANCE));
}

bool LitIsSameValue(const CLitModifiable& object, const CLitProperty& value,
                    const CLitProperty* other) {
    if (dynamic_cast<const CLitPropLocation*>(&value)) return LitIsSamePlace(object, value, other);
    return other && LitObjectState::HaveSameValue(value, *other);
}
