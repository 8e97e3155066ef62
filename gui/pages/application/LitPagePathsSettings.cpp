#include "gui/pages/application/LitPagePathsSettings.h"

#include "engine/document/core/LitCommandLine.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "gui/pages/LitPageRegistrar.h"

#include <QDir>

namespace {

constexpr int PATHS_DIALOG = 14236, PATHS_ICON = 13624;
constexpr int NO_TIME_LIMIT = -1;

const CLitPageRegistrar s_pathsPage(LitPreferencesPlace::ApplicationPaths,
                                    LitPageKey::ApplicationPaths,
                                    CLitPageRegistrar::Make<CLitPagePathsSettings>);

/// Runs the two tools of the converter's installation.
void SetUpConverterEnvironment() {
    const QString converter = CLitPreferences::GetInstance().GetPathFolderInstall() + "/Tarvik";
    const QString tools = converter + "/win_b64/code/bin/", name = "KavroConverter_win_b64_6_11";
    const QString data = QDir(CLitIO::GetCommonDataFolder()).filePath("QuillonMerquel");
    RunProgram(
        {tools + "settrvenv.exe", "-e", name, "-desktop", "no", "-a", "global", "-p", converter},
        false, NO_TIME_LIMIT);
    RunProgram({tools + "chtrvenv", "-e", name, "-a", "global", "-d", data + "/TRVEnv", "-var",
                "TRVUserSettingPath=" + data + "/InterOp/TRVSettings"},
               false, NO_TIME_LIMIT);
}

} // namespace

CLitPagePathsSettings::CLitPagePathsSettings() : CLitPagePreferences(PATHS_DIALOG) {
    SetPageIconId(PATHS_ICON);
    const platform::FilePrompt folder{.task = platform::FileTask::ChooseFolder};
    AddRows({
        Row::Text(ID_INSTALL, "PathFolderInstall").ReadOnly(),
        Row::Text(ID_BIN, "PathFolderBin").ReadOnly(),
        Row::Text(ID_HTML, "PathFolderHtml").ReadOnly(),
        Row::Path(ID_PARASOLID, "PathParasolid", ID_BROWSE_PARASOLID, folder),
        Row::Path(ID_USER, "PathFolderUser", ID_BROWSE_USER, folder),
        Row::Path(ID_TEXTURES, "PathFolderTextures", ID_BROWSE_TEXTURES, folder),
        Row::Check(ID_DEFAULT_ENVIRONMENT).OnChange([this] {
            if (GetValue(ID_DEFAULT_ENVIRONMENT).toBool()) SetUpConverterEnvironment();
        }),
        Row::Lines(ID_SEARCH_PATH).ReadOnly(),
    });
    SetValue(ID_SEARCH_PATH, QStringLiteral("PATH=") + qEnvironmentVariable("PATH"));
}

void CLitPagePathsSettings::LoadValues() {
    CLitPagePreferences::LoadValues();
    SetValue(ID_DEFAULT_ENVIRONMENT, CLitPreferences::GetTRVDefaultEnvironment());
}

void CLitPagePathsSettings::SaveValues() {
    CLitPagePreferences::SaveValues();
    const bool on = GetValue(ID_DEFAULT_ENVIRONMENT).toBool();
    if (on != CLitPreferences::GetTRVDefaultEnvironment())
        CLitPreferences::SetTRVDefaultEnvironment(on);
}
