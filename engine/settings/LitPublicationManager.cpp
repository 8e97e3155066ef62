#include "engine/settings/LitPublicationManager.h"

#include "engine/document/LitManagerRegistrar.h"
#include "engine/settings/LitPublicationProperties.h"

static const LitManagerRegistrar<CLitPublicationManager> s_registrar;

CLitPublicationManager::CLitPublicationManager()
    : CLitProfileManager(10591, QStringLiteral(".vrkPublicationSet")),
      CLitKProfileManager(LIT_PATH_PUBLICATION) {}

LitRef<CLitProfileProperties> CLitPublicationManager::NewSet() const {
    return LitMake<CLitPublicationProperties>();
}
