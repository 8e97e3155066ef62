/*
 * Registers the view manager through a static object and narrows the profiles of its base to view
 * properties.
 */
#include "engine/views/LitViewManager.h"

#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitViewManager> s_viewManagerRegistrar;

constexpr int TEXT_PROFILE = 10591;

// The profile manager is a virtual base, so the most derived class has to initialise it.
CLitViewManager::CLitViewManager()
    : CLitProfileManager(TEXT_PROFILE, QStringLiteral(".vrkViewSet")),
      CLitKProfileManager(LIT_PATH_VIEW_PROFILE) {}

LitRef<CLitProfileProperties> CLitViewManager::NewSet() const {
    return LitMake<CLitViewProperties>();
}

// Null also when the current profile is of another type.
CLitViewProperties* CLitViewManager::GetCurrentProfile(bool registerDefault, bool load) {
    return dynamic_cast<CLitViewProperties*>(
        CLitKProfileManager::GetCurrentProfile(registerDefault, load));
}
