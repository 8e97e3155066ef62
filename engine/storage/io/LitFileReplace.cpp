/*
 * Puts a finished file in the place of an older one by renaming it. ReplaceFile flushes the
 * content before the rename and the folder after it, as the new name could otherwise reach the
 * disk ahead of its data. CommitFile ends a QSaveFile first and calls ReplaceFile only if that was
 * written under another name.
 */
#include "engine/storage/io/LitFileReplace.h"

#include "platform/SafeFile.h"

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

QString FollowLink(const QString& path) {
    const QFileInfo file(path);
    if (!file.isSymLink()) return path;
    // A dangling link has no canonical path, so the target written in the link is taken.
    return file.exists() ? file.canonicalFilePath() : file.symLinkTarget();
}

bool IsWriteProtected(const QString& path) {
    const QFileInfo file(path);
    constexpr auto anybody = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    // Root may write despite mode 0444, hence the look at the bits themselves.
    return file.exists() && (!file.isWritable() || !(file.permissions() & anybody));
}

bool FlushToDisk(QFileDevice& file) {
    return file.flush() && (fsync(file.handle()) == 0 || errno == EINVAL || errno == EROFS);
}

void StartFlush(QFileDevice& file) { sync_file_range(file.handle(), 0, 0, SYNC_FILE_RANGE_WRITE); }

bool CommitFile(QSaveFile& file, const QString& path) {
    // A cancelled QSaveFile fails in commit, so the old file stays.
    if (!FlushToDisk(file)) file.cancelWriting();
    platform::keepGroup(file, path);
    if (!file.commit()) return false;
    const QString written = file.fileName();
    if (written == path || ReplaceFile(written, path)) return true;
    QFile::remove(written);
    return false;
}

bool ReplaceFile(const QString& newFile, const QString& file) {
    if (IsWriteProtected(file)) return false;
    {
        QFile written(newFile);
        if (!written.open(QIODevice::ReadWrite) || !FlushToDisk(written)) return false;
        platform::keepGroup(written, file);
        // A private document stays private.
        if (QFile::exists(file)) written.setPermissions(QFile::permissions(file));
    }
    if (std::rename(QFile::encodeName(newFile), QFile::encodeName(file)) != 0) return false;
    // The new name must outlast a power failure, too.
    const int folder =
        open(QFile::encodeName(QFileInfo(file).absolutePath()), O_RDONLY | O_CLOEXEC);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
    return true;
}
