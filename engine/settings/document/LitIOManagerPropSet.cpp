/*
 * Makes the definitions and the constructor's first values from one list of settings. The feature
 * filter isn't in that list and has its accessors written by hand.
 */
#include "engine/settings/document/LitIOManagerPropSet.h"

#include "engine/settings/document/LitFeatureFilter.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitSetting.h"

// The name of the setting is also its key; LIT_SETTING_AS takes a key that differs.
#define LIT_SETTING(kind, name, group, initial, missing)                                           \
    LIT_DEFINE_SETTING(CLitIOManagerPropSet, kind, name, #name, group, missing)
#define LIT_SETTING_AS(kind, name, key, group, initial, missing)                                   \
    LIT_DEFINE_SETTING(CLitIOManagerPropSet, kind, name, key, group, missing)
#include "engine/settings/document/LitIOManagerPropSet.def"

namespace {

// Made on the first call and then shared by the getter and the setter, so both use the same key.
const LitSetting<CLitProp<CLitFeatureFilter>>& FeaturesFilterSetting() {
    static const LitSetting<CLitProp<CLitFeatureFilter>> setting(u"IOFeaturesFilter", LIT_NO_GROUP);
    return setting;
}

} // namespace

CLitIOManagerPropSet::CLitIOManagerPropSet() {
#define LIT_SETTING(kind, name, group, initial, missing) Set##name(initial);
#include "engine/settings/document/LitIOManagerPropSet.def"
    SetIOFeaturesFilter({});
}

// The fallback is looked up at each call, so an empty IOLanguage follows later changes of the
// program's language.
QString CLitIOManagerPropSet::GetEffectiveLanguage() const {
    const QString language = GetIOLanguage();
    return language.isEmpty() ? CLitPreferences::GetInstance().GetLanguage() : language;
}

CLitFeatureFilter CLitIOManagerPropSet::GetIOFeaturesFilter() const {
    return FeaturesFilterSetting().Get(*this);
}
void CLitIOManagerPropSet::SetIOFeaturesFilter(const CLitFeatureFilter& filter) {
    FeaturesFilterSetting().Set(*this, filter);
}
