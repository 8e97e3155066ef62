/*
 * Collects the name ids of those properties in the object's neutral set that carry at least one of
 * two save flags; without that set, none.
 */
#include "engine/animation/LitRestingValues.h"

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitPropertySet.h"

std::vector<std::int32_t> LitGetRestingIds(const CLitModifiable& object) {
    std::vector<std::int32_t> ids;
    std::vector<CLitProperty*> values;
    if (object.GetNeutralSet()) object.GetNeutralSet()->GetProperties(values);
    for (const CLitProperty* const value : values)
        if (value->GetFlags() & (LIT_PROP_SAVE | LIT_PROP_SAVE_WITH_NEUTRAL))
            ids.push_back(value->GetNameID());
    return ids;
}
