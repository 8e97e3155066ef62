#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// Size, quality and contents of an image written from the 3D view.
class CLitImageProperties : public CLitProfileProperties {
public:
    CLitImageProperties();
    CLitImageProperties(const CLitImageProperties& other);

    CLitImageProperties* Clone() const override;

#define LIT_SETTING LIT_DECLARE_SETTING
#define LIT_SETTING_AS LIT_DECLARE_SETTING_AS
#include "engine/settings/profiles/LitImageProperties.def"
};
