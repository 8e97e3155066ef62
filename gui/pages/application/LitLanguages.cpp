/*
 * Finds language folders that match the running version and loads the interface texts from one of
 * them. The search and the folder naming share one rule: the program's prefix followed by a code
 * of three letters.
 */
#include "gui/pages/application/LitLanguages.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Languages.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFile>

namespace {

constexpr int LANGUAGE_CODE_LENGTH = 3;

// Only the first line is compared, and it must equal the version exactly. A folder without a
// readable file doesn't fit.
bool IsForThisVersion(const QDir& language) {
    QFile file(language.filePath(QStringLiteral("version")));
    return file.open(QFile::ReadOnly) &&
           QString::fromUtf8(file.readLine()).trimmed() == CLitAppInfo::Instance().GetVersion();
}

} // namespace

void FindLanguageLibraries(const QString& prefix, QStringList& folders, const QString& code) {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    QStringList places = {CLitIO::GetModuleFolder(),
                          preferences.GetPathFolderInstallPlayers() + QStringLiteral("/Bin"),
                          preferences.GetPathFolderBin()};
    places.removeDuplicates();
    // An empty path would make QDir search the current directory.
    places.removeAll(QString());
    const QString pattern = prefix + (code.isEmpty() ? QString(LANGUAGE_CODE_LENGTH, u'?') : code);
    for (const QDir place : places)
        for (const QString& name : place.entryList({pattern}, QDir::Dirs))
            if (IsForThisVersion(place.filePath(name))) folders << place.filePath(name);
}

QString GetLanguageOfFolder(const QString& folder) { return folder.right(LANGUAGE_CODE_LENGTH); }

void LoadInterfaceLanguage(const QString& prefix) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString code = preferences.GetLanguage();
    if (platform::setTextLanguage(code)) return;
    QStringList folders;
    FindLanguageLibraries(prefix, folders, code);
    // Without a preferred language, several candidates leave the choice open, so none is loaded.
    if (folders.isEmpty() || (code.isEmpty() && folders.size() > 1)) return;
    platform::useTextsOf(folders.first(), GetLanguageOfFolder(folders.first()));
    // The only language found becomes the preferred one, so it no longer depends on being the only
    // one.
    if (code.isEmpty()) preferences.SetLanguage(platform::textLanguage());
}
