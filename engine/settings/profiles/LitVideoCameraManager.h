#pragma once

#include "engine/settings/profiles/LitKProfileManager.h"
#include "engine/settings/profiles/LitVideoCameraProperties.h"

/// The settings of videos.
class CLitVideoCameraManager : public CLitKProfileManager {
public:
    CLitVideoCameraManager();

    CLitVideoCameraProperties* GetCurrentProfile(bool registerDefault = true,
                                                 bool load = true) override;

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
