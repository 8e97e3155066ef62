#include "engine/settings/profiles/LitImageManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "platform/UserName.h"

#include <QLocale>

namespace {

const LitManagerRegistrar<CLitImageManager> s_imageManagerRegistrar;

constexpr int TEXT_PROFILE = 10591;

} // namespace

CLitImageManager::CLitImageManager()
    : CLitProfileManager(TEXT_PROFILE, QStringLiteral(".vrkHighResSet")),
      CLitKProfileManager(LIT_PATH_HIGH_RESOLUTION) {}

LitRef<CLitProfileProperties> CLitImageManager::NewSet() const {
    return LitMake<CLitImageProperties>();
}

CLitImageProperties* CLitImageManager::GetCurrentProfile(bool registerDefault, bool load) {
    return dynamic_cast<CLitImageProperties*>(
        CLitKProfileManager::GetCurrentProfile(registerDefault, load));
}

QString CLitImageManager::GetInlayText() {
    const CLitImageProperties* const image = GetCurrentProfile();
    if (!image || !image->GetHiResolutionInlay()) return {};
    const QDateTime now = QDateTime::currentDateTime();
    const QLocale locale;
    QStringList parts;
    if (image->GetHiResolutionInlayUserName()) parts.append(platform::userName());
    if (image->GetHiResolutionInlayDate())
        parts.append(locale.toString(now.date(), QLocale::LongFormat));
    if (image->GetHiResolutionInlayHour())
        parts.append(locale.toString(now.time(), QLocale::ShortFormat));
    return parts.join(QStringLiteral(" / "));
}
