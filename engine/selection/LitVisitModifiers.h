#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>

/// The ids in the order in which objects of the class list their properties.
std::vector<std::int32_t> LitSortAsListed(CLitModifiable& object, std::vector<std::int32_t> ids);

/// Hands `visit` a new modifier for each of the properties that the object has, in the order in
/// which it lists them: one looked up after the other where that costs less, else from one list.
/// `ids` ascend; `all` as in GetModifiers. Those that are `known`, in the order of their ids,
/// needn't be looked up again.
///
/// An object is filled in this order, so whatever changes other properties is listed before them.
template <class Visitor>
void LitVisitModifiers(CLitModifiable& object, const std::vector<std::int32_t>& ids, bool all,
                       const Visitor& visit, const CLitModifierList& known = {}) {
    if (object.PrefersModifierLookup()) {
        for (const std::int32_t id : LitSortAsListed(object, ids)) {
            const auto place =
                std::ranges::lower_bound(known, id, {}, &CLitIModifier::GetPropertyID);
            const bool isKnown = place != known.end() && (*place)->GetPropertyID() == id;
            if (const LitRef<CLitIModifier> modifier =
                    isKnown ? *place : object.FindModifier(id, all))
                visit(*modifier);
        }
        return;
    }
    CLitModifierList list;
    object.GetModifiers(list, all);
    for (const LitRef<CLitIModifier>& modifier : list)
        if (modifier && std::ranges::binary_search(ids, modifier->GetPropertyID()))
            visit(*modifier);
}
