/*
 * Works out where the program keeps its files and which language and restrictions apply. The
 * folder setters store a text as given; the getters for the user, work and cache folders create
 * what they answer, and some fall back to a usual place when the text is empty. Those usual places
 * rest on TemporaryFolder, which decides once for each cache location and then stays with it.
 * Installation folders derive from PathFolderInstall, which must be set first. The administrator's
 * texts are read from the machine's registry at each call, and an empty one means that nothing was
 * set.
 */
#include "engine/settings/preferences/LitPreferences.h"

#include "engine/settings/preferences/LitSetting.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitXmlLog.h"

#include "platform/Folders.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <filesystem>
#include <map>

namespace {

using PathSetting = LitSetting<LitSettingProperty::Path>;
using TextSetting = LitSetting<LitSettingProperty::Text>;

// The setting is built on the first call and shared by all preferences; it knows the key, while
// the value lives in the object passed to Get or Set. The functions below work alike.
const PathSetting& InstallSetting() {
    static const PathSetting setting(u"PathFolderInstall", 68);
    return setting;
}
const PathSetting& UserSetting() {
    static const PathSetting setting(u"PathFolderUser", 68);
    return setting;
}
const PathSetting& WorkSetting() {
    static const PathSetting setting(u"PathFolderWork", 68);
    return setting;
}
const PathSetting& CacheSetting() {
    static const PathSetting setting(u"PathFolderCache", 68);
    return setting;
}
const TextSetting& LanguageSetting() {
    static const TextSetting setting(u"Language", 61);
    return setting;
}
const TextSetting& MatchingSetting() {
    static const TextSetting setting(u"DisableMatchingProperties", 61);
    return setting;
}

/// Makes the folder and the one that holds it, for this user alone, and answers it in any case.
QString Existing(const QString& folder) {
    constexpr auto OWNER = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    if (folder.isEmpty()) return folder;
    // The parent comes first, as mkdir makes one level at a time. For /a/b/c, both b and c are
    // made if /a exists; if /a is missing too, nothing is made and the path is answered all the
    // same. Folders that exist keep their permissions.
    for (const QString& path : {QFileInfo(folder).path(), folder})
        if (!QFileInfo::exists(path)) QDir().mkdir(path, OWNER);
    return folder;
}

/// In bytes; 0 where nothing can be written.
std::uintmax_t GetRoom(const QString& folder) {
    std::error_code error;
    // With an error code the call reports a missing folder or drive instead of throwing, and that
    // counts as no room.
    const auto space = std::filesystem::space(QFile::encodeName(folder).toStdString(), error);
    return error || !QFileInfo(folder).isWritable() ? 0 : space.available;
}

/// What the program puts aside while it runs. The users of a computer share the system's temporary
/// folder: whoever has no home that can be written, or has little room there, gets a place that
/// others can't enter.
QString TemporaryFolder() {
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    // It stays where it was when the program began.
    static std::map<QString, QString> s_folders;
    // The usual place is entered at once. A later call with the same cache location finds it, or
    // its replacement, and skips the measuring, so paths handed out earlier stay valid.
    const auto [folder, isNew] =
        s_folders.try_emplace(cache, cache + QStringLiteral("/KavroVornic"));
    if (!isNew) return folder->second;
    QDir().mkpath(cache);
    // Documents are unpacked there.
    constexpr std::uintmax_t MUCH_ROOM = 1 << 30;
    // An existing folder is measured itself, since it may be closed to this user although the one
    // above it is open.
    const std::uintmax_t room = GetRoom(QFileInfo::exists(folder->second) ? folder->second : cache);
    // 1 << 30 bytes are 1 GiB. With 300 MiB here and 200 MiB in the system's temporary folder the
    // usual place stays; with 5 GiB there, the program moves. If neither can be written, both
    // count as 0 and it stays too.
    if (room >= MUCH_ROOM || room >= GetRoom(QDir::tempPath())) return folder->second;
    // Qt replaces the six X with random characters and lets only the owner in. Being static, the
    // folder lasts until the program ends and is then removed with its contents.
    static const QTemporaryDir s_folder(QDir::tempPath() + QStringLiteral("/KavroVornic-XXXXXX"));
    return folder->second = s_folder.path();
}

/// Where a program keeps what its users set up, unless they choose another folder.
/// @{
QString StandardFolder() {
    const QString documents = platform::documentsFolder();
    // Without a documents folder the settings end up among the temporary files, so the callers
    // always have a path to build on.
    return documents.isEmpty() ? TemporaryFolder() : documents + QStringLiteral("/KavroVornic");
}
QString PlayerFolder() {
    const QString own = platform::userFolder();
    return own.isEmpty() ? TemporaryFolder() : own;
}
/// @}

QString GetMachineText(const char* name) {
    // A missing entry and an empty one look the same to the callers: the administrator has set
    // nothing.
    return CLitPreferences::GetMachineRegistryKey().text(QLatin1String(name)).value_or(QString());
}

QString& CurrentLanguage() {
    static QString language = QStringLiteral("ENU");
    return language;
}

} // namespace

void CLitPreferences::SetInstallationFolders() {
    // Read once for all the folders below, which keep their texts when the installation folder is
    // changed later. Call this again after such a change.
    const QString install = GetPathFolderInstall();
    SetPathFolderBin(install + QStringLiteral("/Bin"));
    SetPathFolderHelp(install + QStringLiteral("/Help"));
    // The maps come from the platform's resources and not from the installation folder; textures
    // share them.
    const QString maps = platform::resourcesFolder() + QStringLiteral("/maps");
    SetPathFolderMaps(maps);
    SetPathFolderTextures(maps);
    SetPathFolderImages(install + QStringLiteral("/Images"));
    SetPathFolderWidget(install + QStringLiteral("/Images/Widget"));
    SetPathFolderGUI(install + QStringLiteral("/GUI"));
    SetPathFolderHtml(install + QStringLiteral("/Html"));
    SetPathFolderStudio(install + QStringLiteral("/Studio"));
    SetPathFolderProfiles(install + QStringLiteral("/Profiles"));
    SetPathParasolid(install + QStringLiteral("/Parasolid"));
    SetDataPathPathFolderDataPath(GetDataPathFile());
}

void CLitPreferences::SetStandardFolders() {
    const QString own = StandardFolder();
    // LoadChosenFolders recognises this ending and the cache's as the program's own choice.
    // Whoever renames them has to adapt its pattern.
    SetPathFolderWork(TemporaryFolder() + QStringLiteral("/KavroVornicWork"));
    SetPathFolderCache(TemporaryFolder() + QStringLiteral("/KavroVornicCache"));
    SetPathFolderUser(own + QStringLiteral("/User"));
    SetPathFolderThumnails(own);
    // Read back only after it was set: the getter answers nothing while the property is absent. It
    // also creates the folder that the next three share.
    const QString user = GetPathFolderUser();
    SetPathFolderVectorization(user);
    SetPathFolderStyles(user);
    SetPathFolderFilters(user);
}

void CLitPreferences::SetPlayerFolders() {
    const QString former =
        GetRegistryKey().text(QStringLiteral("PathFolderInstallPlayers")).value_or(QString());
    // An empty entry isn't gone, it was never written.
    const bool isGone = !former.isEmpty() && !QFileInfo::exists(former);
    // The player, started by itself and not with a document, or after an update to another folder.
    // A host's arguments say nothing.
    if (CLitAppInfo::Instance().GetKind() == CLitAppInfo::LIT_APP_PLAYER &&
        (QCoreApplication::arguments().size() <= 1 || isGone)) {
        // The parent of the program's folder: D:/App/Bin gives D:/App. It goes into the registry
        // at once, without waiting for SavePreferences.
        SetPathFolderInstallPlayers(QFileInfo(platform::programFolder()).path());
        GetRegistryKey().setValue(QStringLiteral("PathFolderInstallPlayers"),
                                  GetPathFolderInstallPlayers());
    } else {
        // Present, so that loading reads it.
        SetPathFolderInstallPlayers(GetPathFolderInstallPlayers());
    }
    // Unlike the standard programs, a player uses this folder itself, without User below it, and
    // works directly in the temporary folder.
    const QString user = PlayerFolder();
    SetPathFolderUser(user);
    SetPathFolderThumnails(user);
    SetPathFolderWork(TemporaryFolder());
    SetPathFolderCache(TemporaryFolder() + QStringLiteral("/KavroVornicCache"));
}

void CLitPreferences::LoadChosenFolders() {
    // Earlier versions also stored the folders that they had found themselves.
    static const QRegularExpression found(
        QStringLiteral("/KavroVornic(-\\w{6})?(/KavroVornic(Work|Cache))?$"));
    // Both folders follow the same rule. The pattern passes over /KavroVornic,
    // /KavroVornic-aB3dE9/KavroVornicCache and the like at the end of a path, but
    // D:/Jobs/KavroVornicWork counts as chosen, since no KavroVornic folder holds it.
    for (const auto& [setting, key] : {std::pair(&WorkSetting(), "PathFolderWork"),
                                       std::pair(&CacheSetting(), "PathFolderCache")}) {
        const QString folder = GetRegistryKey().text(QLatin1String(key)).value_or(QString());
        if (found.match(folder).hasMatch()) continue;
        // Created before it is examined, so a chosen folder that was deleted comes back. If it
        // can't be made or written, or the entry is empty, the value already set stays.
        const QFileInfo chosen(Existing(folder));
        if (chosen.isDir() && chosen.isWritable()) setting->Set(*this, folder);
    }
}

QString CLitPreferences::GetPathFolderInstall() const {
    const QString folder = InstallSetting().Get(*this).replace('\\', '/');
    return folder.isEmpty() ? folder : QDir::cleanPath(folder);
}
void CLitPreferences::SetPathFolderInstall(const QString& folder) {
    InstallSetting().Set(*this, folder);
}

QString CLitPreferences::GetPathFolderUser() const {
    // Absent and empty differ: without the property nothing is answered or created, while a blank
    // text stands for the usual folder.
    if (!HasProperty(UserSetting().GetID())) return {};
    const QString chosen = UserSetting().Get(*this).trimmed();
    if (!chosen.isEmpty()) return Existing(platform::typedFolder(chosen));
    // Whoever clears the name wants the usual folder back.
    return Existing(CLitAppInfo::Instance().IsPlayerProgram()
                        ? PlayerFolder()
                        : StandardFolder() + QStringLiteral("/User"));
}
QString CLitPreferences::GetPathFolderWork() const {
    // Documents are opened without preferences, too: by the programs that make or convert them.
    const QString folder = WorkSetting().Get(*this);
    return Existing(folder.isEmpty() ? TemporaryFolder() + QStringLiteral("/KavroVornicWork")
                                     : folder);
}
// No usual folder steps in here; an empty text stays empty and nothing is created.
QString CLitPreferences::GetPathFolderCache() const { return Existing(CacheSetting().Get(*this)); }
void CLitPreferences::SetPathFolderUser(const QString& folder) { UserSetting().Set(*this, folder); }
void CLitPreferences::SetPathFolderWork(const QString& folder) { WorkSetting().Set(*this, folder); }
void CLitPreferences::SetPathFolderCache(const QString& folder) {
    CacheSetting().Set(*this, folder);
}

QString CLitPreferences::GetDataPathFile() const {
    // The environment comes before all else, provided that it names an existing file. A wrong name
    // is logged and the search goes on below.
    const QString named = qEnvironmentVariable("Kavro_VORNIC_DATAPATH_PATH");
    if (QFileInfo(named).isFile()) return named;
    if (!named.isEmpty())
        CLitXmlLog::Instance().WriteMessage(
            QStringLiteral("Data path not found Kavro_VORNIC_DATAPATH_PATH = %1'\n").arg(named));

    // A property with a text wins. One that is empty leads to the administrator's file, even if
    // that is empty as well; the special folder is the answer only when there is neither a
    // property nor an administrator's file.
    const auto* const own = Find<CLitPropPath>(u"DataPath.PathFolderDataPath");
    if (own && !own->GetValue().isEmpty()) return own->GetValue();
    const QString installed = GetInstallDataPathFile();
    if (own || !installed.isEmpty()) return installed;
    return CLitIO::GetSpecialFolder() + QStringLiteral("DataPath.xml");
}

QString CLitPreferences::GetInstallDataPathFile() {
    return GetMachineText("DataPath.PathFolderDataPathInstall");
}

QString ToLanguageCode(const QString& text) {
    struct Language {
        const char* code;
        std::initializer_list<const char*> locales;
    };
    static const Language LANGUAGES[] = {{"ENU", {"1033", "3081", "4105", "6153", "5129"}},
                                         {"FRA", {"1036", "2060", "3084", "4108"}},
                                         {"DEU", {"1031", "3079", "2055"}},
                                         {"ESP", {"1034", "2058", "3082"}},
                                         {"ITA", {"1040", "2064"}}};
    // Any three characters pass as a code, known or not, and empty stays empty, so that callers
    // can tell that no language was set.
    if (text.isEmpty() || text.size() == 3) return text;
    // The number may stand inside a longer text, as 2055 in "LCID 2055", which gives DEU. The
    // first list with a match wins; 1041 is in none of them and ends as ENU.
    for (const Language& language : LANGUAGES)
        for (const char* locale : language.locales)
            if (text.contains(QLatin1String(locale))) return QLatin1String(language.code);
    return QStringLiteral("ENU");
}

QString CLitPreferences::GetLanguage() {
    const QString stored = LanguageSetting().Get(*this);
    // The installation's language is answered but not stored, so these preferences keep following
    // it.
    if (stored.isEmpty()) return GetInstallLanguage();
    const QString language = CurrentLanguage() = ToLanguageCode(stored);
    // A number is replaced by its code in the preferences: a stored 1036 becomes FRA, and the next
    // call finds that. This is why the method isn't const.
    if (language != stored) SetLanguage(language);
    return language;
}
void CLitPreferences::SetLanguage(const QString& language) {
    LanguageSetting().Set(*this, language);
}

QString CLitPreferences::GetInstallLanguage() {
    // Empty when the machine has no entry, as ToLanguageCode passes an empty text through.
    return CurrentLanguage() = ToLanguageCode(GetMachineText("InstallLangID"));
}

QString CLitPreferences::GetDisableMatchingProperties() {
    return GetMachineText("DisableMatchingProperties");
}
QString CLitPreferences::GetDisableDocumentPropertiesPages() {
    return GetMachineText("DisableDocumentPropertiesPages");
}
QString CLitPreferences::GetDisableDefaultDocumentPropertiesPages() {
    return GetMachineText("DisableDefaultDocumentPropertiesPages");
}
QString CLitPreferences::GetDisableApplicationPreferencesPages() {
    return GetMachineText("DisableApplicationPreferencesPages");
}

QString CLitPreferences::GetEffectiveDisableMatchingProperties() const {
    const QString machine = GetDisableMatchingProperties();
    // While the administrator has an expression, one set by the user is kept but has no effect
    // here.
    return machine.isEmpty() ? MatchingSetting().Get(*this) : machine;
}
void CLitPreferences::SetDisableMatchingProperties(const QString& expression) {
    MatchingSetting().Set(*this, expression);
}

void CLitPreferences::SetDisabledPages() {
    const auto set = [this](QStringView key, const QString& pages) {
        // Empty texts are written as well, so that a restriction which the administrator has
        // lifted doesn't linger in the property.
        TextSetting(key, 63).Set(*this, pages);
    };
    set(u"DisableDocumentPropertiesPages", GetDisableDocumentPropertiesPages());
    set(u"DisableDefaultDocumentPropertiesPages", GetDisableDefaultDocumentPropertiesPages());
    set(u"DisableApplicationPreferencesPages", GetDisableApplicationPreferencesPages());
}
