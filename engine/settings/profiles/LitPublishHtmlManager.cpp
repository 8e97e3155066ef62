#include "engine/settings/profiles/LitPublishHtmlManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/settings/profiles/LitPublishHtmlProperties.h"

static const LitManagerRegistrar<CLitPublishHtmlManager> s_publishHtmlManagerRegistrar;

CLitPublishHtmlManager::CLitPublishHtmlManager()
    : CLitProfileManager(10591, QStringLiteral(".vrkPublishHtmlSet")),
      CLitKProfileManager(LIT_PATH_PUBLISH_HTML) {}

LitRef<CLitProfileProperties> CLitPublishHtmlManager::NewSet() const {
    return LitMake<CLitPublishHtmlProperties>();
}
