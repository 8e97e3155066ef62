#include "engine/settings/profiles/LitVectorizeProperties.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_VECTORIZE_SETTING(kind, name, key, initial, missing)                                   \
    LIT_DEFINE_SETTING(CLitVectorizeProperties, kind, name, key, LIT_NO_GROUP, missing)
#define LIT_HLR_SETTING LIT_VECTORIZE_SETTING
#define LIT_REGION_SETTING LIT_VECTORIZE_SETTING
#include "engine/settings/profiles/LitVectorizeProperties.def"

CLitVectorizeProperties::CLitVectorizeProperties() {
    SetHLRSettings({});
    SetRegionSettings({});
#define LIT_VECTORIZE_SETTING(kind, name, key, initial, missing) Set##name(initial);
#include "engine/settings/profiles/LitVectorizeProperties.def"
}

CLitVectorizeProperties::CLitVectorizeProperties(const CLitVectorizeProperties& other)
    : CLitObject(),
      CLitPropertySet(),
      CLitPaperFormatProperties(),
      CLitProfileProperties(),
      CLitPaperProperties() {
    CLitProfileProperties::CopyFrom(other);
    CLitPropertySet::Assign(other);
}

LitHLRSettings CLitVectorizeProperties::GetHLRSettings() const {
    LitHLRSettings settings;
#define LIT_HLR_SETTING(kind, name, key, field, missing) settings.field = Get##name();
#include "engine/settings/profiles/LitVectorizeProperties.def"
    return settings;
}

void CLitVectorizeProperties::SetHLRSettings(const LitHLRSettings& settings) {
#define LIT_HLR_SETTING(kind, name, key, field, missing) Set##name(settings.field);
#include "engine/settings/profiles/LitVectorizeProperties.def"
}

LitColorRegionSettings CLitVectorizeProperties::GetRegionSettings() const {
    LitColorRegionSettings settings;
#define LIT_REGION_SETTING(kind, name, key, field, missing) settings.field = Get##name();
#include "engine/settings/profiles/LitVectorizeProperties.def"
    return settings;
}

void CLitVectorizeProperties::SetRegionSettings(const LitColorRegionSettings& settings) {
#define LIT_REGION_SETTING(kind, name, key, field, missing) Set##name(settings.field);
#include "engine/settings/profiles/LitVectorizeProperties.def"
}
