/*
 * Ties the callout settings to their keys and sets each to 0 or false in a new set, the same
 * values that a set without the property gives.
 */
#include "engine/settings/document/LitCalloutPropSet.h"

#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitCalloutPropSet, Count, CalloutMinSize, "CalloutMinSize", 79, 0)
LIT_DEFINE_SETTING(CLitCalloutPropSet, Flag, ShowCalloutExponentX1, "ShowCalloutExponentX1", 0,
                   false)
LIT_DEFINE_SETTING(CLitCalloutPropSet, Flag, CalloutAutoSize, "CalloutAutoSize", 0, false)

CLitCalloutPropSet::CLitCalloutPropSet() {
    SetCalloutMinSize(0);
    SetShowCalloutExponentX1(false);
    SetCalloutAutoSize(false);
}
