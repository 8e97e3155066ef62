/*
 * Expands one .def list with two meanings of LIT_SETTING: first to define each setting with its
 * value when missing, then to set its initial value in the constructor.
 */
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_SETTING(kind, name, group, initial, missing)                                           \
    LIT_DEFINE_SETTING(CLitVornicPropertiesMiscellaneous, kind, name, #name, group, missing)
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.def"

CLitVornicPropertiesMiscellaneous::CLitVornicPropertiesMiscellaneous() {
#define LIT_SETTING(kind, name, group, initial, missing) Set##name(initial);
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.def"
}
