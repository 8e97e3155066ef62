#include "engine/settings/profiles/LitVideoCameraManager.h"

#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitVideoCameraManager> s_videoCameraManagerRegistrar;

CLitVideoCameraManager::CLitVideoCameraManager()
    : CLitProfileManager(10591, QStringLiteral(".vrkVideoCameraSet")),
      CLitKProfileManager(LIT_PATH_VIDEO_CAMERA) {}

LitRef<CLitProfileProperties> CLitVideoCameraManager::NewSet() const {
    return LitMake<CLitVideoCameraProperties>();
}

CLitVideoCameraProperties* CLitVideoCameraManager::GetCurrentProfile(bool registerDefault,
                                                                     bool load) {
    return dynamic_cast<CLitVideoCameraProperties*>(
        CLitKProfileManager::GetCurrentProfile(registerDefault, load));
}
