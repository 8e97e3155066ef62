#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// Size, range and quality of a video of the document's animation.
class CLitVideoCameraProperties : public CLitProfileProperties {
public:
    CLitVideoCameraProperties();
    /// Only what stands below: the copy is a profile of its own.
    CLitVideoCameraProperties(const CLitVideoCameraProperties& other);

    CLitVideoCameraProperties* Clone() const override;

#define LIT_VIDEO_SETTING LIT_DECLARE_SETTING_AS
#include "engine/settings/profiles/LitVideoCameraProperties.def"
};
