#pragma once

#include "engine/settings/LitKProfileManager.h"

/// The settings of videos.
class CLitVideoCameraManager : public CLitKProfileManager {
public:
    CLitVideoCameraManager();

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
