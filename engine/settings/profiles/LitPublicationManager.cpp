#include "engine/settings/profiles/LitPublicationManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/settings/profiles/LitPublicationProperties.h"

static const LitManagerRegistrar<CLitPublicationManager> s_publicationManagerRegistrar;

CLitPublicationManager::CLitPublicationManager()
    : CLitProfileManager(10591, QStringLiteral(".vrkPublicationSet")),
      CLitKProfileManager(LIT_PATH_PUBLICATION) {}

LitRef<CLitProfileProperties> CLitPublicationManager::NewSet() const {
    return LitMake<CLitPublicationProperties>();
}
