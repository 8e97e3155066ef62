#include "engine/storage/io/LitIO.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/LitNewId.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitDigest.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Folders.h"
#include "platform/Registry.h"
#include "platform/SafeFile.h"
#include "platform/Xml.h"

#include <QCoreApplication>
#include <QDate>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <QSysInfo>
#include <QTemporaryFile>
#include <QtEndian>

#include <array>
#include <map>
#include <optional>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

qsizetype afterLastSeparator(const QString& path) {
    return std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1;
}

QString withSlash(const QString& folder) {
    return folder.isEmpty() || folder.endsWith('/') ? folder : folder + '/';
}

QString& logFolder() {
    static QString folder;
    return folder;
}

/// Says to other programs that a folder is in use, for as long as this one runs.
class FolderLock {
public:
    /// `wait` for others who have it.
    explicit FolderLock(const QString& path, bool wait = false)
        : m_nFile(
              ::open(QFile::encodeName(ToSystemPath(path)), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        if (m_nFile < 0 || ::flock(m_nFile, wait ? LOCK_EX : LOCK_EX | LOCK_NB) == 0) return;
        ::close(m_nFile);
        m_nFile = -1;
    }
    FolderLock(FolderLock&& other) noexcept : m_nFile(std::exchange(other.m_nFile, -1)) {}
    FolderLock& operator=(FolderLock&&) = delete;
    ~FolderLock() {
        if (m_nFile >= 0) ::close(m_nFile);
    }
    explicit operator bool() const { return m_nFile >= 0; }

private:
    int m_nFile;
};

struct WorkFolderEntry {
    std::optional<FolderLock> lock;
    std::weak_ptr<const QString> users;
    /// For which it was made.
    QString document;
};

/// What the program deletes when it ends, unless that was asked for before.
struct TemporaryItems {
    QStringList files;
    QStringList folders;
    std::map<QString, WorkFolderEntry> workFolders;

    ~TemporaryItems() {
        deleteFiles();
        deleteFolders();
    }
    void deleteFiles() {
        for (const QString& file : std::exchange(files, {}))
            CLitIO::DeleteFile(file);
    }
    void deleteFolders() {
        for (const QString& folder : std::exchange(folders, {}))
            CLitIO::DeleteFolder(folder, true);
        while (!workFolders.empty())
            deleteWorkFolder(workFolders.begin()->first);
    }
    void deleteWorkFolder(const QString& path) {
        const auto folder = workFolders.extract(path);
        if (folder) CLitIO::DeleteFolder(folder.key(), true);
    }
};

TemporaryItems& temporaryItems() {
    static TemporaryItems items;
    return items;
}

constexpr QDir::Filters realFolders = QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks;

/// Stands in the names of work folders. Several computers may have the same home, and no other one
/// sees what is locked here.
const QString& computerMark() {
    static const QString mark =
        MD5HexString(QSysInfo::machineHostName() + QLatin1String(QSysInfo::machineUniqueId()))
            .left(8);
    return mark;
}

/// Folders of programs that ended before they could take them away. They are looked for once.
void deleteForgottenWorkFolders(const QString& parent) {
    // Earlier versions gave them no mark.
    static const QRegularExpression ours(QStringLiteral("(_[0-9a-f]{8})?_[0-9a-f]{16}$"));
    static QSet<QString> s_tidied;
    if (s_tidied.contains(parent)) return;
    s_tidied.insert(parent);
    // Other computers may never come back, as virtual ones do that have a new name each day. No
    // document stays open for so long.
    const QDateTime longAgo = QDateTime::currentDateTime().addMonths(-2);
    // Nobody is about to lock a new one.
    const FolderLock creating(parent, true);
    for (const QFileInfo& entry : QDir(parent).entryInfoList(realFolders)) {
        const QRegularExpressionMatch name = ours.match(entry.fileName());
        const bool mayBeOpenElsewhere = name.hasCaptured(1) &&
                                        name.captured(1) != u'_' + computerMark() &&
                                        entry.lastModified() > longAgo;
        if (name.hasMatch() && !mayBeOpenElsewhere && FolderLock(entry.filePath()))
            CLitIO::DeleteFolder(entry.filePath(), true);
    }
}

/// A document may have thousands of folders, each with a lock, which is an open file. Desktops
/// allow 1024 of these to programs that don't ask for more.
void makeRoomForLocks() {
    // Programs that are started from here, or have this one within them, go by the usual number.
    constexpr std::size_t few = 100;
    constexpr rlim_t enough = 1 << 16;
    rlimit files = {};
    if (temporaryItems().workFolders.size() < few || ::getrlimit(RLIMIT_NOFILE, &files) != 0 ||
        files.rlim_cur >= enough)
        return;
    files.rlim_cur = std::min(files.rlim_max, enough);
    ::setrlimit(RLIMIT_NOFILE, &files);
}

bool makeWorkFolder(const QString& path, std::optional<FolderLock>& lock) {
    const QString parent = CLitIO::GetFolder(path);
    // For this user alone, as the preferences make it.
    QDir().mkdir(parent, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    if (!CLitIO::CreateFolder(parent, true)) return false;
    // Nobody looks for forgotten ones between the next two steps.
    const FolderLock creating(parent, true);
    if (!CLitIO::CreateFolder(path)) return false;
    makeRoomForLocks();
    lock.emplace(path);
    return true;
}

using ProgramVersion = std::array<int, 4>;

/// What the version resource of a program file says.
std::optional<ProgramVersion> readProgramVersion(const QString& path) {
    // Signature and layout of the resource's fixed part: two words follow, then the file's version.
    static const QByteArray signature("\xBD\x04\xEF\xFE\0\0\1\0", 8);
    QFile file(ToSystemPath(path));
    if (!file.open(QIODevice::ReadOnly)) return {};
    const uchar* bytes = file.map(0, file.size());
    if (!bytes) return {};
    const auto content = QByteArray::fromRawData(reinterpret_cast<const char*>(bytes), file.size());
    const qsizetype at = content.indexOf(signature);
    if (at < 0 || at + 16 > content.size()) return {};
    const auto high = qFromLittleEndian<quint32>(bytes + at + 8);
    const auto low = qFromLittleEndian<quint32>(bytes + at + 12);
    return ProgramVersion{int(high >> 16), int(high & 0xFFFF), int(low >> 16), int(low & 0xFFFF)};
}

/// The drawing and its style sheets, by file name. Empty when it can't be read.
std::map<QString, QByteArray> ReadDrawing(const QString& path) {
    std::map<QString, QByteArray> files;
    for (const QString& file : QStringList(path) + LitListOwnStyleSheets(path))
        if (QFile source(file);
            std::size_t(source.size()) <= platform::XmlDocument::maxFileSize() &&
            source.open(QFile::ReadOnly))
            files[CLitIO::GetFileName(file)] = source.readAll();
    if (!files.contains(CLitIO::GetFileName(path))) files.clear();
    return files;
}

/// What the document shows, by the paths of the files, which may have gone or changed since.
class ShownPictures {
public:
    /// By the paths of drawings, their files by name.
    using Drawings = std::map<QString, std::map<QString, QByteArray>>;

    ShownPictures(CLitVornic& core, const Drawings& drawings)
        : m_core(core), m_drawings(drawings) {}

    bool Has(const QString& path) const { return m_drawings.contains(path) || FindImage(path); }

    /// The file holds something else by now.
    bool IsOverwritten(const QString& path, const QString& reference) const {
        if (const auto files = m_drawings.find(path); files != m_drawings.end())
            return ReadDrawing(path) != files->second;
        const LitRef<CLitImage> image = FindImage(path, reference);
        return image && image->GetPath() == path && image->IsOutdated();
    }

    /// Writes a picture as it is shown, each once. Returns the new file; empty when there is none.
    QString Write(const QString& path, const QString& reference) {
        if (const auto files = m_drawings.find(path); files != m_drawings.end())
            return WriteOnce(&files->second, path, [&files](const QString& folder) {
                return std::ranges::all_of(files->second, [&folder](const auto& file) {
                    return platform::saveFile(folder + u'/' + file.first, file.second);
                });
            });
        const LitRef<CLitImage> image = FindImage(path, reference);
        if (!image) return {};
        // Targa files are only read.
        const bool isTarga = path.endsWith(u".tga", Qt::CaseInsensitive);
        const QString name = isTarga ? path + QStringLiteral(".png") : path;
        return WriteOnce(image.get(), name, [&](const QString& folder) {
            const LitRef<CLitBufferColor> pixels = image->CreateColorBuffer();
            return pixels && pixels->SaveImage(folder + u'/' + CLitIO::GetFileName(name));
        });
    }

private:
    LitRef<CLitImage> FindImage(const QString& path) const {
        const CLitTextureManager* const textures = m_core.GetTextureManager();
        return textures ? textures->FindImage(path) : nullptr;
    }

    LitRef<CLitImage> FindImage(const QString& path, const QString& reference) const {
        const LitRef<CLitImage> image = FindImage(path);
        return image ? image : FindImage(reference);
    }

    template <class Function>
    QString WriteOnce(const void* picture, const QString& path, Function write) {
        const auto [file, isNew] = m_written.try_emplace(picture);
        if (!isNew) return file->second;
        const QString folder =
            m_core.GetWorkFolder() + QStringLiteral("/shown_") + CLitIO::NewIdString(8);
        if (CLitIO::CreateFolder(folder) && write(folder))
            file->second = folder + u'/' + CLitIO::GetFileName(path);
        return file->second;
    }

    CLitVornic& m_core;
    const Drawings& m_drawings;
    std::map<const void*, QString> m_written;
};

/// Pictures that a loose document has found in its folder and still shows, though somebody has
/// taken them away: where they lay, by their references.
std::map<QString, QString> ListLostPictures(const CLitVornic& core, const ShownPictures& shown) {
    const CLitIOManager& io = *core.GetIOManager();
    const QString document = io.GetNamingPath(), folder = CLitIO::GetFolder(document);
    std::map<QString, QString> lost;
    // Other files aren't the document's own: what lies beside a package, anywhere else, or in the
    // user's folder, below which everything lies.
    const QString home = QDir::homePath();
    if (CLitIO::GetExtension(document).toLower() == GetPackageExtension() || folder == home ||
        LitIsInFolder(home, folder))
        return lost;
    std::vector<QString> references;
    if (core.GetSceneManager()) core.GetSceneManager()->CollectFileReferences(references);
    for (const QString& reference : references) {
        if (reference.isEmpty() || io.HasResource(reference)) continue;
        const QString path = QString(reference).replace(u'\\', u'/');
        for (const QString& place : {path, QDir::cleanPath(folder + u'/' + path),
                                     folder + u'/' + CLitIO::GetFileName(path)}) {
            if (!LitIsInFolder(place, folder) || !shown.Has(place)) continue;
            if (!QFileInfo(LitFindPicture(io, reference, LIT_MISSING_IGNORED)).isFile())
                lost[reference] = place;
            break;
        }
    }
    return lost;
}

} // namespace

QString CLitIO::GetExtension(const QString& path, bool compound) {
    return CLitURI(GetFileName(path)).GetExtension(compound);
}

QString CLitIO::RemoveExtension(const QString& path, bool compound) {
    const qsizetype length = GetExtension(path, compound).size();
    return length || path.endsWith('.') ? path.chopped(length + 1) : path;
}

QString CLitIO::GetFileName(const QString& path) { return path.mid(afterLastSeparator(path)); }

QString CLitIO::GetFileTitle(const QString& path) { return RemoveExtension(GetFileName(path)); }

QString CLitIO::GetFolder(const QString& path) {
    const qsizetype end = afterLastSeparator(path);
    if (end == 0) return QStringLiteral(".");
    return end == 1 ? QStringLiteral("/") : path.left(end - 1);
}

void CLitIO::KeepAfter(const QString& marker, QString& text) {
    const qsizetype at = text.indexOf(marker);
    if (at >= 0) text.remove(0, at + marker.size());
}

QString CLitIO::CollapseBackslashes(const QString& path) { return ::CollapseBackslashes(path); }

QString CLitIO::CleanName(const QString& text) {
    QString name;
    for (const QChar c : text)
        if (c.isLetterOrNumber() || QStringView(u"-._").contains(c))
            name += c;
        else
            name += QStringLiteral("%1").arg(c.unicode(), 4, 16, QChar('0'));
    return name;
}

QString CLitIO::GetSpecialFolder() {
    const auto chosen = platform::RegistryKey::currentUser()
                            .subkey("Software\\Quillon Merquel\\KavroVornic\\Preferences")
                            .text("PathFolderUser");
    if (chosen && !chosen->isEmpty()) return withSlash(ToSystemPath(*chosen));
    return GetDocumentsFolder() + "/KavroVornic/User/";
}

QString CLitIO::GetTempFolder() { return withSlash(platform::temporaryFolder()); }
QString CLitIO::GetDocumentsFolder() { return platform::documentsFolder(); }
QString CLitIO::GetPicturesFolder() { return platform::picturesFolder(); }
QString CLitIO::GetCommonDataFolder() { return platform::commonDataFolder(); }
QString CLitIO::GetModuleFolder() { return platform::programFolder(); }

QString CLitIO::GetLogPath() {
    const QString folder = FolderExists(logFolder()) ? withSlash(logFolder()) : GetTempFolder();
    const QString program = QFile::symLinkTarget(QStringLiteral("/proc/self/exe"));
    return folder + GetFileTitle(program) + "Log.xml";
}

void CLitIO::OpenLog() {
    CLitXmlLog& log = CLitXmlLog::Instance();
    if (log.IsOpen() && GetFolder(log.GetPath()) == GetFolder(GetLogPath())) return;
    log.Open(GetLogPath());
    qAddPostRoutine([] { CLitXmlLog::Instance().Close(); });
}

void CLitIO::SetLogFolder(const QString& folder) { logFolder() = ToSystemPath(folder); }

bool CLitIO::MatchesProgramVersion(const QString& path, bool allFour) {
    const auto version = readProgramVersion(path);
    if (!version) return false;
    const QStringList expected = CLitAppInfo::Instance().GetVersion().split('.');
    for (int i = 0; i < (allFour ? 4 : 3); ++i)
        if (expected.value(i).toInt() != (*version)[i]) return false;
    return true;
}

void CLitIO::ListBlockaraVersions(std::vector<int>& years, bool skipRegistration) {
    for (int year = 2006; year <= QDate::currentDate().year() + 4; ++year) {
        const QString name = "Blockara " + QString::number(year);
        const auto registered = platform::RegistryKey::localMachine()
                                    .subkey("SOFTWARE\\Blockara\\" + name)
                                    .text("Folder");
        if (!registered && !skipRegistration) continue;
        // Programs are installed side by side.
        const QString folder = registered ? *registered : GetModuleFolder() + "/../" + name;
        const auto version = readProgramVersion(folder + "/Blockara.exe");
        if (version && version->front() == year - 1992) years.push_back(year);
    }
}

QString CLitIO::NewIdString(int bytes) {
    return ::NewIdString(bytes > 0 ? std::min(bytes, 16) : 4);
}

QString CLitIO::NewTempFileName(bool keep) {
    QTemporaryFile file(GetTempFolder() + "vrkXXXXXX.tmp");
    if (!file.open()) return {};
    file.setAutoRemove(!keep);
    return file.fileName();
}

QString CLitIO::MakeTempFilePath(const QString& prefix, const QString& extension) {
    QTemporaryFile file(GetTempFolder() + CleanName(prefix) + "XXXXXX." + extension);
    return file.open() ? file.fileName() : QString();
}

QString CLitIO::BuildNodeIdentifier(const QString& text, IdentifierTable& used,
                                    IdentifierKind kind) {
    const bool isTooLong = IdentifierMode() == 2 && text.size() > 16;
    const QString identifier =
        MakeIdentifier(QStringLiteral("AIP").at(kind), isTooLong ? MD5HexString(text) : text);
    const auto [taken, isNew] = used.try_emplace(identifier, 1);
    if (isNew) return identifier;

    // The table may grow below: its entries stay where they are, iterators don't.
    int& next = taken->second;
    while (true) {
        const QString numbered = identifier + QString::number(next++);
        if (used.try_emplace(numbered, 1).second) return numbered;
    }
}

std::int32_t& CLitIO::IdentifierMode() {
    static std::int32_t mode = 0;
    return mode;
}

void CLitIO::RegisterTemporaryFile(const QString& path) { temporaryItems().files << path; }
void CLitIO::RegisterTemporaryFolder(const QString& path) { temporaryItems().folders << path; }
void CLitIO::DeleteTemporaryFiles() { temporaryItems().deleteFiles(); }
void CLitIO::DeleteTemporaryFolders() { temporaryItems().deleteFolders(); }

CLitIO::WorkFolder CLitIO::CreateWorkFolder(const QString& document) {
    const QString parent = CLitPreferences::GetInstance().GetPathFolderWork();
    // Cleaned, a letter takes up to four bytes, and the system has room for 255.
    constexpr int ENOUGH_LETTERS = 30;
    const QString title = CleanName(GetFileTitle(document).left(ENOUGH_LETTERS));
    const QString folder = parent + u'/' + title + u'_' + computerMark() + u'_' + NewIdString(8);
    deleteForgottenWorkFolders(parent);
    WorkFolderEntry entry;
    if (!makeWorkFolder(folder, entry.lock)) return {};
    // What came in a package may lead to what lies beside that.
    const WorkFolder created(new QString(folder), [around = FindWorkFolder(document)](auto* path) {
        temporaryItems().deleteWorkFolder(*path);
        delete path;
    });
    entry.users = created;
    entry.document = FindUnpackedDocument(document);
    temporaryItems().workFolders.emplace(folder, std::move(entry));
    return created;
}

bool CLitIO::RestoreWorkFolder(const QString& path) {
    if (FolderExists(path)) return true;
    const auto folder = temporaryItems().workFolders.find(path);
    return folder != temporaryItems().workFolders.end() &&
           makeWorkFolder(path, folder->second.lock);
}

void CLitIO::DeleteForgottenWorkFolders() {
    deleteForgottenWorkFolders(CLitPreferences::GetInstance().GetPathFolderWork());
    // Programs that find no room in the user's home have theirs there.
    const QDir shared(QDir::tempPath());
    for (const QFileInfo& folder :
         shared.entryInfoList({QStringLiteral("KavroVornic-??????")}, realFolders))
        if (folder.ownerId() == ::geteuid()) deleteForgottenWorkFolders(folder.filePath());
}

static const WorkFolderEntry* findWorkFolder(const QString& file) {
    const QString place = LitGetRealPath(file);
    // Also a hidden one, as a package may bring it.
    for (const auto& [path, folder] : temporaryItems().workFolders) {
        // The system is asked only about those that may be it: there are thousands.
        if (!place.contains(CLitIO::GetFileName(path))) continue;
        if (const QString real = LitGetRealPath(path);
            !real.isEmpty() && place.startsWith(real + u'/'))
            return &folder;
    }
    return nullptr;
}

CLitIO::WorkFolder CLitIO::FindWorkFolder(const QString& file) {
    const WorkFolderEntry* const folder = findWorkFolder(file);
    return folder ? folder->users.lock() : nullptr;
}

QString CLitIO::FindUnpackedDocument(const QString& file) {
    const WorkFolderEntry* const folder = findWorkFolder(file);
    if (!folder) return file;
    const QString package = LitGetPackageOfFolder(GetFolder(file));
    return package.isEmpty() ? folder->document : FindUnpackedDocument(package);
}

QString CLitIOManager::CreateWorkFolder(const QString& file) {
    CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder(file);
    if (!folder) return {};
    m_workFolders.push_back(std::move(folder));
    return *m_workFolders.back();
}

void CLitIOManager::SetSavedPath(const QString& path) {
    for (const auto& [reference, file] : std::exchange(m_savedLinks, {}))
        SetResource(reference, file);
    const QString former = GetDocumentPath(), package = CLitIO::FindUnpackedDocument(former);
    const QString place = CLitIO::FindUnpackedDocument(path);
    if (path == former) return;
    m_projectFiles.m_product = GetNamingPath();
    for (const CLitIO::WorkFolder& folder : m_workFolders) {
        const auto entry = temporaryItems().workFolders.find(*folder);
        if (entry != temporaryItems().workFolders.end() && entry->second.document == package)
            entry->second.document = place;
        LitMovePackageOfFolder(*folder, former, place);
    }
    SetDocumentPath(path);
}

void CLitIOManager::RestoreFiles() {
    for (const CLitIO::WorkFolder& folder : m_workFolders)
        CLitIO::RestoreWorkFolder(*folder);
    m_packedFiles.RestoreUnpacked(m_knownPasswords);
    ShownPictures shown(*m_pVornic, m_drawings);
    for (const auto& [reference, place] : ListLostPictures(*m_pVornic, shown))
        m_resources[reference] = place;
    for (auto& [reference, file] : m_resources) {
        auto missing = m_missingFiles.find(reference);
        if (missing != m_missingFiles.end() && QFileInfo(missing->second).isReadable()) {
            file = missing->second;
            m_missingFiles.erase(missing);
            missing = m_missingFiles.end();
        }
        const bool isThere = QFileInfo(file).isReadable();
        // A drawing comes back with its style sheets, also when only these are gone.
        if (file.isEmpty() || (isThere && LitListMissingStyleSheets(file).isEmpty())) continue;
        QString copy = m_packedFiles.Restore(reference, m_knownPasswords);
        // What no package holds is written as it is shown.
        if (copy.isEmpty() && !isThere)
            copy = shown.Write(missing == m_missingFiles.end() ? file : missing->second, reference);
        if (copy.isEmpty() || (isThere && (!LitListMissingStyleSheets(copy).isEmpty() ||
                                           !LitIsSameDrawing(file, copy))))
            continue;
        m_missingFiles.try_emplace(reference, file);
        file = copy;
    }
}

QString CLitIOManager::FindAsShown(const QString& reference, const QString& file) const {
    ShownPictures shown(*m_pVornic, m_drawings);
    const QString copy =
        shown.IsOverwritten(file, reference) ? shown.Write(file, reference) : QString();
    return copy.isEmpty() ? file : copy;
}

void CLitIOManager::KeepDrawing(const QString& file) {
    if (auto files = ReadDrawing(file); !files.empty()) m_drawings[file] = std::move(files);
}

QString CLitIOManager::GetPictureFolder() {
    if (m_pathList.isEmpty()) return m_pVornic->GetWorkFolder();
    CLitIO::RestoreWorkFolder(m_pathList.front());
    return m_pathList.front();
}

void CLitIOManager::KeepWorkFolder(const QString& file) {
    if (CLitIO::WorkFolder folder = CLitIO::FindWorkFolder(file))
        m_workFolders.push_back(std::move(folder));
}
