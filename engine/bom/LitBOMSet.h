#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// Settings for generating BOM identifiers. The player stores and copies them as profiles, but
/// generates no identifiers.
class CLitBOMSet : public CLitProfileProperties {
public:
    CLitBOMSet();
    /// A setting that the source lacks is copied as zero; the profile's own notes aren't copied.
    CLitBOMSet(const CLitBOMSet& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitBOMSet); }
    CLitBOMSet* Clone() const override { return new CLitBOMSet(*this); }

    void SetDefaults();

#define LIT_BOM_SETTING LIT_DECLARE_SETTING
#include "engine/bom/LitBOMSet.def"
#undef LIT_BOM_SETTING
};
