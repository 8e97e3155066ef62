#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// The ground under the model: place, look, mirror and shadows.
class CLitGroundPropertySet : public virtual CLitPropertySet {
public:
    /// In the place of a path: the texture that comes with the program.
    static constexpr QLatin1StringView GROUND_TEXTURE{"%QM%"};

    CLitGroundPropertySet();

#define LIT_GROUND_SETTING LIT_DECLARE_SETTING_AS
#include "engine/settings/document/LitGroundPropertySet.def"
    /// Only in sets where somebody has set it; otherwise it is on.
    LIT_DECLARE_SETTING(Flag, ViewportRenderGroundReflectBlur)
};
