#pragma once

#include "engine/settings/document/LitPaperProperties.h"
#include "engine/settings/profiles/LitHLRSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// How a view becomes a vector illustration: hidden lines, colour regions, shadows, hot spots, and
/// the paper that it is laid out on.
class CLitVectorizeProperties : public CLitProfileProperties, public CLitPaperProperties {
public:
    CLitVectorizeProperties();
    /// Exactly the other's properties, also "Profile.Modifiable".
    CLitVectorizeProperties(const CLitVectorizeProperties& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorizeProperties); }
    CLitVectorizeProperties* Clone() const override { return new CLitVectorizeProperties(*this); }

    LitHLRSettings GetHLRSettings() const;
    void SetHLRSettings(const LitHLRSettings& settings);
    LitColorRegionSettings GetRegionSettings() const;
    void SetRegionSettings(const LitColorRegionSettings& settings);

#define LIT_HLR_SETTING LIT_DECLARE_SETTING_AS
#define LIT_REGION_SETTING LIT_DECLARE_SETTING_AS
#define LIT_VECTORIZE_SETTING LIT_DECLARE_SETTING_AS
#include "engine/settings/profiles/LitVectorizeProperties.def"
};
