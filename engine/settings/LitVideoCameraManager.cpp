#include "engine/settings/LitVideoCameraManager.h"

#include "engine/document/LitManagerRegistrar.h"
#include "engine/settings/LitVideoCameraProperties.h"

static const LitManagerRegistrar<CLitVideoCameraManager> s_registrar;

CLitVideoCameraManager::CLitVideoCameraManager()
    : CLitProfileManager(10591, QStringLiteral(".vrkVideoCameraSet")),
      CLitKProfileManager(LIT_PATH_VIDEO_CAMERA) {}

LitRef<CLitProfileProperties> CLitVideoCameraManager::NewSet() const {
    return LitMake<CLitVideoCameraProperties>();
}
