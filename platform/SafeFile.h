#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

/// Replaces a file as a whole: writes beside it, flushes to the disk, then renames. After a failure
/// (false, with the reason) the old file stands as it was.
bool saveFile(const QString& path, const QByteArray& content, QString* reason = nullptr);

} // namespace platform
