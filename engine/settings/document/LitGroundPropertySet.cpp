/*
 * Expands one list of ground settings twice, into definitions and into the constructor's calls of
 * the setters, so that a new line in the list gets both.
 */
#include "engine/settings/document/LitGroundPropertySet.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_GROUND_SETTING(kind, name, key, label, initial, missing)                               \
    LIT_DEFINE_SETTING(CLitGroundPropertySet, kind, name, key, 93, missing, label)
#include "engine/settings/document/LitGroundPropertySet.def"
// Kept out of the list, so the constructor doesn't create it.
LIT_DEFINE_SETTING(CLitGroundPropertySet, Flag, ViewportRenderGroundReflectBlur,
                   "Viewport.Render.GroundReflect.Blur", 93, true, 11517)

CLitGroundPropertySet::CLitGroundPropertySet() {
#define LIT_GROUND_SETTING(kind, name, key, label, initial, missing) Set##name(initial);
#include "engine/settings/document/LitGroundPropertySet.def"
}
