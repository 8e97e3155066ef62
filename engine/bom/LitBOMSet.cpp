/*
 * Expands the list in LitBOMSet.def three times here, for accessors, copying and defaults, so a
 * setting added to the list reaches all three.
 */
#include "engine/bom/LitBOMSet.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_BOM_SETTING(kind, name, value)                                                         \
    LIT_DEFINE_SETTING(CLitBOMSet, kind, name, "BOM." #name, LIT_NO_GROUP)
#include "engine/bom/LitBOMSet.def"
#undef LIT_BOM_SETTING

CLitBOMSet::CLitBOMSet() { SetDefaults(); }

CLitBOMSet::CLitBOMSet(const CLitBOMSet& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties() {
    // The bases are built afresh, so only the owner and the listed settings are carried over.
    SetOwner(other.GetOwner());
#define LIT_BOM_SETTING(kind, name, value) Set##name(other.Get##name());
#include "engine/bom/LitBOMSet.def"
#undef LIT_BOM_SETTING
}

void CLitBOMSet::SetDefaults() {
#define LIT_BOM_SETTING(kind, name, value) Set##name(value);
#include "engine/bom/LitBOMSet.def"
#undef LIT_BOM_SETTING
}
