#include "platform/SafeFile.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QSaveFile>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace platform {

/// `former` is the file whose place it takes in the end.
static bool replaceFile(const QString& path, const QString& former,
                        const std::function<bool(QIODevice&)>& write, QString* reason) {
    QSaveFile file(path);
    bool saved = file.open(QIODevice::WriteOnly);
    QString error = file.errorString();
    if (saved) {
        errno = 0;
        saved = write(file) && file.flush();
        error = QString::fromLocal8Bit(std::strerror(errno));
    }
    // A full disk may show only here; file systems that can't flush say so and are no failure.
    if (saved && ::fsync(file.handle()) != 0 && errno != EINVAL && errno != EROFS) {
        error = QString::fromLocal8Bit(std::strerror(errno));
        saved = false;
    }
    if (saved) {
        keepGroup(file, former);
        saved = file.commit();
        error = file.errorString();
    } else if (file.isOpen()) {
        file.cancelWriting();
    }
    if (!saved && reason) *reason = error;
    return saved;
}

bool saveFile(const QString& path, const QByteArray& content, QString* reason) {
    return saveFile(
        path, [&content](QIODevice& file) { return file.write(content) == content.size(); },
        reason);
}

bool saveFile(const QString& path, const std::function<bool(QIODevice&)>& write, QString* reason) {
    if (passingPath(path, {}) == path) return replaceFile(path, path, write, reason);
    // The name that QSaveFile writes under would be too long. What a link stands for is replaced.
    const QString former = QFileInfo(path).canonicalFilePath();
    const QString target = former.isEmpty() ? path : former;
    const QString written = passingPath(target, {});
    if (!replaceFile(written, target, write, reason)) return false;
    if (!former.isEmpty()) QFile::setPermissions(written, QFile::permissions(former));
    if (std::rename(QFile::encodeName(written), QFile::encodeName(target)) == 0) return true;
    if (reason) *reason = QString::fromLocal8Bit(std::strerror(errno));
    QFile::remove(written);
    return false;
}

void keepGroup(QFileDevice& written, const QString& former) {
    struct stat status;
    if (::stat(QFile::encodeName(former), &status) == 0)
        std::ignore = ::fchown(written.handle(), uid_t(-1), status.st_gid);
}

QString passingPath(const QString& path, const QString& mark) {
    constexpr qsizetype longest = 240; // of the 255 bytes that file systems take
    constexpr qsizetype recognisable = 40;
    const QString name = QFileInfo(path).fileName();
    if (QFile::encodeName(name + mark).size() <= longest) return path + mark;
    const QByteArray hash = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha1);
    return path.chopped(name.size()) + name.left(recognisable) + u'.' +
           QString::fromLatin1(hash.toHex()) + mark;
}

} // namespace platform
