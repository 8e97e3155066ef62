/*
 * Expands one list of settings twice: into the accessors, and into the constructor's calls that
 * give each setting its first value.
 */
#include "engine/settings/profiles/LitImageProperties.h"

#include "engine/settings/preferences/LitSetting.h"

// Drops the initial value, since the accessors need only the one for a set that lacks the key.
#define LIT_SETTING_AS(kind, name, key, group, initial, missing)                                   \
    LIT_DEFINE_SETTING(CLitImageProperties, kind, name, key, group, missing)
#include "engine/settings/profiles/LitImageProperties.def"

CLitImageProperties::CLitImageProperties() {
#define LIT_SETTING_AS(kind, name, key, group, initial, missing) Set##name(initial);
#include "engine/settings/profiles/LitImageProperties.def"
}

CLitImageProperties::CLitImageProperties(const CLitImageProperties& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties(other) {}

CLitImageProperties* CLitImageProperties::Clone() const { return new CLitImageProperties(*this); }
