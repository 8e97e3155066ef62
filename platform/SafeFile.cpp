#include "platform/SafeFile.h"

#include <QSaveFile>

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace platform {

bool saveFile(const QString& path, const QByteArray& content, QString* reason) {
    QSaveFile file(path);
    bool saved = file.open(QIODevice::WriteOnly);
    QString error = file.errorString();
    if (saved) {
        errno = 0;
        saved = file.write(content) == content.size() && file.flush();
        error = QString::fromLocal8Bit(std::strerror(errno));
    }
    // A full disk may show only here; file systems that can't flush say so and are no failure.
    if (saved && ::fsync(file.handle()) != 0 && errno != EINVAL && errno != EROFS) {
        error = QString::fromLocal8Bit(std::strerror(errno));
        saved = false;
    }
    if (saved) {
        saved = file.commit();
        error = file.errorString();
    } else if (file.isOpen()) {
        file.cancelWriting();
    }
    if (!saved && reason) *reason = error;
    return saved;
}

} // namespace platform
