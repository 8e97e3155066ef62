#include "engine/storage/io/LitDownloads.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitVRKPackage.h"

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include <cstdint>
#include <cstdio>
#include <map>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

namespace {

/// This program may still show what it has fetched.
bool s_hasFetched = false;

/// Programs that have fetched something share a lock of the cache until they end.
bool LockCache(const QString& cache, int operation) {
    static std::map<QString, int> s_files;
    const auto [file, isNew] = s_files.try_emplace(cache, -1);
    // The folder itself is locked while documents are unpacked there: people may have chosen one
    // folder for both.
    // On a network share, only who may write to a file can lock it for himself alone.
    if (isNew && !cache.isEmpty())
        file->second = ::open(QFile::encodeName(cache + QStringLiteral("/lock")),
                              O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    return ::flock(file->second, operation) == 0;
}

std::int64_t GetFolderSize(const QString& path) {
    std::int64_t size = 0;
    QDirIterator files(path, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext())
        size += files.nextFileInfo().size();
    return size;
}

} // namespace

void LitUseDownloadFolder(const QString& folder) {
    LockCache(CLitPreferences::GetInstance().GetPathFolderCache(), LOCK_SH);
    const bool isFirst = !std::exchange(s_hasFetched, true);
    QDir().mkpath(folder);
    // The files have the times of those on the server.
    ::utimensat(AT_FDCWD, QFile::encodeName(folder), nullptr, 0);
    // Programs that show documents within others don't do so by themselves. This folder is new now.
    if (isFirst) LitDeleteOldDownloads();
}

void LitDeleteOldDownloads() {
    constexpr std::int64_t ENOUGH = std::int64_t(2) << 30;
    static const QRegularExpression ours(QStringLiteral("^[0-9a-f]{24}$"));
    const QString cache = CLitPreferences::GetInstance().GetPathFolderCache();
    if (LockCache(cache, LOCK_EX | LOCK_NB)) {
        const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
        std::int64_t size = 0;
        // The last one used stands first.
        for (const QFileInfo& folder : QDir(cache).entryInfoList(
                 QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Time)) {
            if (!ours.match(folder.fileName()).hasMatch()) continue;
            size += GetFolderSize(folder.filePath());
            if (size > ENOUGH && folder.lastModified() < yesterday)
                CLitIO::DeleteFolder(folder.filePath(), true);
        }
    }
    // Also when nothing was done: who asks for the lock alone has given up the shared one.
    LockCache(cache, s_hasFetched ? LOCK_SH : LOCK_UN);
}

QString LitNameAsPackage(const QString& path) {
    if (CLitIO::GetKnownExtensions().contains(CLitIO::GetExtension(path).toLower())) return path;
    const auto contents = CLitVRKReader::ListContents(path);
    const auto holds = [&contents](const char16_t* entry) {
        return contents.contains(QString::fromUtf16(entry).toLower());
    };
    if (!holds(LIT_ENTRY_XML) && !holds(LIT_ENTRY_GEOMETRY)) return path;
    const QString package = path + u'.' + GetPackageExtension();
    // In place of a former copy.
    return std::rename(QFile::encodeName(path), QFile::encodeName(package)) == 0 ? package : path;
}
