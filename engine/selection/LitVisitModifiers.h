#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>

/// Hands `visit` a new modifier for each of the properties that the object has: one looked up after
/// the other where that costs less, else from one list. `ids` ascend; `all` as in GetModifiers.
template <class Visitor>
void LitVisitModifiers(CLitModifiable& object, const std::vector<std::int32_t>& ids, bool all,
                       const Visitor& visit) {
    if (object.PrefersModifierLookup()) {
        for (const std::int32_t id : ids)
            if (const LitRef<CLitIModifier> modifier = object.FindModifier(id, all))
                visit(*modifier);
        return;
    }
    CLitModifierList list;
    object.GetModifiers(list, all);
    for (const LitRef<CLitIModifier>& modifier : list)
        if (modifier && std::ranges::binary_search(ids, modifier->GetPropertyID()))
            visit(*modifier);
}
