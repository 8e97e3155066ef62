/*
 * Keeps the image profiles and decides how much of them goes into a document: the four smoothing
 * values of the current profile. Writing takes the profile as it stands in memory, whereas reading
 * loads it if need be and lays the document's values over it. The text stamped on images is put
 * together from that same profile.
 */
#include "engine/settings/profiles/LitImageManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "platform/UserName.h"

#include <QLocale>

#include <algorithm>

namespace {

const LitManagerRegistrar<CLitImageManager> s_imageManagerRegistrar;

constexpr int TEXT_PROFILE = 10591;

constexpr QStringView SMOOTHING[] = {
    u"ViewportManager.HiResolutionAA", u"ViewportManager.HiResolutionAAType",
    u"ViewportManager.HiResolutionAAPassNumber", u"ViewportManager.HiResolutionAADepthFieldBlur"};
constexpr int MOST_PASSES = 8;
constexpr float LARGEST_BLUR = 10;

} // namespace

// CLitProfileManager is a virtual base, so this class has to construct it itself with the title
// and extension.
CLitImageManager::CLitImageManager()
    : CLitProfileManager(TEXT_PROFILE, QStringLiteral(".vrkHighResSet")),
      CLitKProfileManager(LIT_PATH_HIGH_RESOLUTION) {}

// Sets that the base class creates come from here, which is why the cast in GetCurrentProfile
// finds the type it expects.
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
    // The clock is read once, so date and time still belong together around midnight. With only
    // the user name and the hour switched on, the result is like "anna / 14:05".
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

void CLitImageManager::WriteXml(const platform::XmlElement& element,
                                CLitSaveContext* context) const {
    CLitKProfileManager::WriteXml(element, context);
    // Looks in the map directly, because this const method must not load or register a profile.
    const auto found = GetProfiles().find(GetCurrentProfileName());
    // One that nobody has asked for yet has its first values.
    const LitRef<CLitProfileProperties> profile =
        found != GetProfiles().end() && found->second ? found->second : NewSet();
    const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
    for (const QStringView key : SMOOTHING)
        if (const CLitProperty* const value = profile->FindPropertyByName(key))
            value->WriteXml(element);
}

void CLitImageManager::ReadXml(const platform::XmlElement& element) {
    CLitKProfileManager::ReadXml(element);
    CLitImageProperties* const profile = GetCurrentProfile();
    if (!profile) return;
    for (const QStringView key : SMOOTHING)
        if (CLitProperty* const value = profile->FindPropertyByName(key)) value->ReadXml(element);
    // Values from the document are forced into range: 0 passes become 1 and 20 become 8, while a
    // blur of 25 becomes 10.
    profile->SetHiResolutionAAPassNumber(
        std::clamp(profile->GetHiResolutionAAPassNumber(), 1, MOST_PASSES));
    profile->SetHiResolutionAADepthFieldBlur(
        std::clamp(profile->GetHiResolutionAADepthFieldBlur(), 0.0f, LARGEST_BLUR));
}
