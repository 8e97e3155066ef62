#include "gui/pages/application/LitPageInputSettings.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "platform/Texts.h"

#include <algorithm>

namespace {

constexpr int INPUT_DIALOG = 14248, INPUT_ICON = 13620;
constexpr int TEXT_AUTO_DETECT = 14496, TEXT_DELETE_THUMBNAILS = 14227;
constexpr int TEXT_CLOSE_MODELS = 14228, TEXT_DELETE_TEMPORARY = 14231;
constexpr double DETECTED_HOST_VERSION = -1;

} // namespace

CLitPageInputSettings::CLitPageInputSettings() : CLitPagePreferences(INPUT_DIALOG) {
    SetPageIconId(INPUT_ICON);
    std::vector<int> years;
    CLitIO::ListBlockaraVersions(years, false);
    Row::Items versions = {{DETECTED_HOST_VERSION, platform::text(TEXT_AUTO_DETECT)}};
    for (const int year : years)
        versions.push_back({double(year), QString::number(year)});
    const auto installed = [years](const QVariant& year) {
        return std::ranges::count(years, year.toInt()) ? year.toDouble() : DETECTED_HOST_VERSION;
    };
    AddRows({
        Row::Heading(ID_GENERAL_HEADING),
        Row::Check(ID_CHECK_SOURCE, "IOChecksumVerification"),
        Row::Check(ID_OPEN_PACKAGE, "IOOpenVRKFileIfExist"),
        Row::Check(ID_GENERATE_PACKAGE, "IOVRKAlwaysGenerated"),
        Row::Check(ID_CONSTRUCTION_EDGES, "OutlineComputeSharedEdgesOnLoading"),
        Row::Choice(ID_HOST_VERSION, "IOBlockaraVersion", versions).Converted(installed, installed),
        Row::Button(ID_DELETE_THUMBNAILS, [this] { OnDeleteThumbnailHistory(); }),
        Row::Button(ID_DELETE_TEMPORARY, [this] { OnDeleteTemporaryFiles(); }).Beside(),
    });
}

void CLitPageInputSettings::OnDeleteThumbnailHistory() {
    if (Confirm(TEXT_DELETE_THUMBNAILS))
        CLitIO::DeleteFile(CLitPreferences::GetInstance().GetPathFolderUser() +
                           QStringLiteral("/thumbnails.svi"));
}

void CLitPageInputSettings::OnDeleteTemporaryFiles() {
    if (GetVornic()) return platform::tell(platform::text(TEXT_CLOSE_MODELS));
    const QString folder = CLitPreferences::GetInstance().GetPathFolderWork();
    if (Confirm(TEXT_DELETE_TEMPORARY, folder)) CLitIO::DeleteFolder(folder, true);
}
