/*
 * Carries out the work on files and folders: finding, copying, deleting, reading text, fetching
 * resources and marking what was fetched. When a path isn't there as spelled, FindPath climbs to a
 * folder that exists and comes back down by comparing names, for which listNames keeps folder
 * listings. Two things outlive a call: those listings, one table per thread, and the set of
 * missing paths, which PathExists consults while it is switched on.
 */
#include "engine/storage/io/LitIO.h"

#include "Fennix/net/LitURI.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/SafeFile.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QSet>
#include <QStandardPaths>
#include <QStringDecoder>
#include <QUrl>

#include <sys/xattr.h>

namespace {

/// Where the desktop keeps the address that a file came from.
constexpr char originAttribute[] = "user.xdg.origin.url";

/// Paths found missing; null while nobody wants them kept.
std::unique_ptr<QSet<QString>>& missingPaths() {
    static std::unique_ptr<QSet<QString>> paths;
    return paths;
}

void setOrigin(const QString& path, const QByteArray& address) {
    // A file system without attributes keeps no mark, but it still starts nothing by itself.
    setxattr(QFile::encodeName(path), originAttribute, address.constData(), address.size(), 0);
    // Mode 0755 becomes 0644, for instance; the read and write bits stay.
    QFile::setPermissions(path, QFile::permissions(path) & ~(QFile::ExeOwner | QFile::ExeUser |
                                                             QFile::ExeGroup | QFile::ExeOther));
}

/// What names are compared by. Other systems write an accent as a character of its own.
QString getKey(const QString& name) {
    // An "e" followed by the combining accent U+0301 becomes the single character U+00E9, so both
    // spellings give the same key.
    return name.normalized(QString::NormalizationForm_C).toLower();
}

/// The names in a folder, by their keys.
const QHash<QString, QString>& listNames(const QString& folder) {
    // A listing counts as long as the folder's modification time is the same, since adding,
    // removing or renaming an entry changes that time. The reference returned holds until the next
    // call on this thread, which may clear or rearrange the table; FindPath therefore finishes its
    // recursion before it asks for names.
    struct Names {
        QDateTime m_modified;
        QHash<QString, QString> m_names;
    };
    constexpr qsizetype maxFolders = 100;
    // A document may refer to thousands of files that are missing.
    static thread_local QHash<QString, Names> s_folders;
    const QDateTime modified = QFileInfo(folder).lastModified();
    if (const auto known = s_folders.constFind(folder);
        known != s_folders.constEnd() && known->m_modified == modified)
        return known->m_names;
    if (s_folders.size() >= maxFolders) s_folders.clear();
    Names& listed = s_folders[folder];
    listed = {modified, {}};
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    // Names that differ only in case share a key, and the last one stored wins. The reversed order
    // makes that the first by name, so the choice doesn't depend on how the disk lists them.
    for (const QString& name : QDir(folder).entryList(all, QDir::Name | QDir::Reversed))
        listed.m_names[getKey(name)] = name;
    return listed.m_names;
}

bool isLocal(const CLitURI& resource) {
    return resource.GetKind() == LIT_URI_LOCAL || resource.GetKind() == LIT_URI_UNC;
}

} // namespace

bool CLitIO::PathExists(const QString& path) {
    auto& missing = missingPaths();
    if (missing && missing->contains(path)) return false;

    QElapsedTimer timer;
    timer.start();
    if (::PathExists(path)) return true;

    // An ordinary miss is not logged, only one whose answer took a second or more.
    if (timer.elapsed() >= 1000)
        CLitXmlLog::Instance().WriteMessage("CLitIO::PathExists() : NOT exist '" + path + "' !");
    if (missing) missing->insert(path);
    return false;
}

QString CLitIO::FindPath(const QString& path) {
    if (path.isEmpty() || ::PathExists(path)) return path;
    const QString place = ToSystemPath(path);
    const QString name = GetFileName(place);
    // The folder is resolved first, by the same rules. For "Parts/Gear.prt" where "parts/gear.prt"
    // exists, the inner call turns "Parts" into "parts", and then "gear.prt" is found in its
    // listing. A bare name ends the recursion at ".".
    const QString folder = FindPath(GetFolder(place));
    if (name.isEmpty() || folder.isEmpty()) return {};
    const QHash<QString, QString>& names = listNames(folder);
    // The name as given goes first, so a file really called "a%20b.png" is preferred to "a b.png".
    for (const QString& spelled : {name, QUrl::fromPercentEncoding(name.toUtf8())})
        if (const QString found = names.value(getKey(spelled)); !found.isEmpty())
            return (folder.endsWith(u'/') ? folder : folder + u'/') + found;
    return {};
}

void CLitIO::SetMissingPathCache(bool on) {
    // Switching it on again starts with an empty set, which also forgets paths that have come into
    // being since.
    missingPaths() = on ? std::make_unique<QSet<QString>>() : nullptr;
}

bool CLitIO::FolderExists(const QString& path) {
    return !path.isEmpty() && QFileInfo(ToSystemPath(path)).isDir();
}

bool CLitIO::IsReadOnlyFile(const QString& path) {
    const QFileInfo file(ToSystemPath(path));
    // This looks at the owner's write bit, not at whether this process may write. A folder or a
    // missing file gives false.
    return file.isFile() && !(file.permissions() & QFile::WriteOwner);
}

bool CLitIO::CreateFolder(const QString& path, bool withParents) {
    if (path.isEmpty()) return false;
    const QString folder = ToSystemPath(path);
    return withParents ? QDir().mkpath(folder) : QDir().mkdir(folder);
}

bool CLitIO::CopyFile(const QString& source, const QString& target) {
    QFile from(ToSystemPath(source));
    const auto copy = [&from](QIODevice& to) {
        constexpr qint64 pieceSize = 1 << 20;
        while (true) {
            const QByteArray piece = from.read(pieceSize);
            // An empty piece comes at the end of the file and after a read error alike; the error
            // state tells them apart, so that a broken read isn't reported as a complete copy.
            if (piece.isEmpty()) return from.error() == QFile::NoError;
            if (to.write(piece) != piece.size()) return false;
        }
    };
    const QString to = ToSystemPath(target);
    if (!from.open(QIODevice::ReadOnly) || !platform::saveFile(to, copy)) return false;
    // Some shares have no permissions to set.
    QFile::setPermissions(to, from.permissions() | QFile::WriteOwner);
    return true;
}

bool CLitIO::MoveFile(const QString& path, const QString& newPath) {
    return PathExists(path) && QFile::rename(ToSystemPath(path), ToSystemPath(newPath));
}

bool CLitIO::DeleteFile(const QString& path) {
    return !path.isEmpty() && QFile::remove(ToSystemPath(path));
}

void CLitIO::DeleteFolder(const QString& path, bool recursive) {
    // No name would stand for the current folder.
    if (path.isEmpty()) return;
    const QString folder = ToSystemPath(path);
    // Without `recursive`, a folder that still holds something stays, as rmdir takes empty ones
    // only. A link is kept from the recursive branch so that the files in the folder it points to
    // survive.
    if (!recursive || QFileInfo(folder).isSymLink())
        QDir().rmdir(folder);
    else
        QDir(folder).removeRecursively();
}

bool CLitIO::ReadTextFile(const QString& path, QString& text, int length) {
    QFile file(ToSystemPath(path));
    if (!file.open(QIODevice::ReadOnly)) return false;
    // Keeps a character that two pieces share.
    QStringDecoder decode(QStringDecoder::System);
    while (true) {
        // With a length of 4096, a file of 10000 bytes comes as 4096, 4096 and 1808 bytes, and the
        // empty piece after them ends the loop. With 0 the second readAll is the empty one.
        const QByteArray piece = length > 0 ? file.read(length) : file.readAll();
        if (piece.isEmpty()) return true;
        text += decode(piece);
    }
}

bool CLitIO::DownloadResource(const CLitURI& resource, CLitURI& local) {
    if (isLocal(resource)) {
        local = resource;
        return true;
    }
    CFennixGUIServices* services = CFennixGUIServices::Instance();
    if (!services) return false;
    // The address ends up in the log and in the mark on the file, so passwords are taken out
    // before either is written.
    const QString address = HidePasswords(resource.ToString());
    if (!services->DownloadToLocal(resource, local)) {
        CLitXmlLog::Instance().WriteMessage("Cannot download resource '" + address + "' !");
        return false;
    }
    MarkAsDownloaded(local.ToString(), address);
    return true;
}

QString CLitIO::UnescapeCachedFileName(const QString& path) {
    const QFileInfo file(ToSystemPath(path));
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    const QString name =
        QString::fromUtf8(QByteArray::fromPercentEncoding(file.fileName().toUtf8()));
    // The decoded name must still be a plain name: "a%2Fb.vrk" would become "a/b.vrk" and point
    // into another folder. Such files, those with nothing to decode and those outside the user's
    // cache keep their path.
    if (name == file.fileName() || name.contains('/') || name.contains('\\') ||
        !file.absoluteFilePath().startsWith(cache + '/'))
        return path;
    const QString target = file.absolutePath() + '/' + name;
    return CopyFile(file.absoluteFilePath(), target) ? target : path;
}

void CLitIO::MarkAsDownloaded(const QString& path, const QString& address) {
    setOrigin(ToSystemPath(path), address.toUtf8());
}

void CLitIO::CopyDownloadMark(const QString& from, const QString& to) {
    const QByteArray source = QFile::encodeName(ToSystemPath(from));
    // A call with no buffer only asks for the size. The second call must deliver exactly that many
    // bytes, so an attribute that changed in between isn't handed on in part.
    const ssize_t size = getxattr(source, originAttribute, nullptr, 0);
    if (size <= 0) return;
    QByteArray address(size, '\0');
    if (getxattr(source, originAttribute, address.data(), address.size()) == size)
        setOrigin(ToSystemPath(to), address);
}
