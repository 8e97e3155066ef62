/*
 * Registers a preferences page for folders and builds its rows in the constructor. Two folders are
 * read-only texts, two can be chosen through a folder prompt, and the last row shows an
 * environment variable.
 */
#include "gui/pages/application/LitPagePathsSettings.h"

#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int PATHS_DIALOG = 14236, PATHS_ICON = 13624;

const CLitPageRegistrar s_pathsPage(LitPreferencesPlace::ApplicationPaths,
                                    LitPageKey::ApplicationPaths,
                                    CLitPageRegistrar::Make<CLitPagePathsSettings>);

} // namespace

CLitPagePathsSettings::CLitPagePathsSettings() : CLitPagePreferences(PATHS_DIALOG) {
    SetPageIconId(PATHS_ICON);
    const platform::FilePrompt folder{.task = platform::FileTask::ChooseFolder};
    AddRows({
        Row::Text(ID_INSTALL, "PathFolderInstall").ReadOnly(),
        Row::Text(ID_BIN, "PathFolderBin").ReadOnly(),
        Row::Path(ID_USER, "PathFolderUser", ID_BROWSE_USER, folder),
        Row::Path(ID_TEXTURES, "PathFolderTextures", ID_BROWSE_TEXTURES, folder),
        Row::Lines(ID_SEARCH_PATH).ReadOnly(),
    });
    // The row has no settings key to load from, so its text is set here. Without a PATH variable
    // it reads just "PATH=".
    SetValue(ID_SEARCH_PATH, QStringLiteral("PATH=") + qEnvironmentVariable("PATH"));
}
