/*
 * Offers location, name, BOM id and meta-properties; while updates are disabled, only when all are
 * asked for.
 */
#include "engine/scene/group/LitDummy.h"

#include "Fennix/property/LitModifier.h"

void CLitDummy::GetModifiers(CLitModifierList& list, bool all) {
    if (!IsUpdateEnabled() && !all) return;
    list.push_back(MakeLocationModifier());
    list.push_back(MakeNameModifier());
    list.push_back(MakeBomIdModifier());
    AppendMetaPropertyModifiers(list);
}
