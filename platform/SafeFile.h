#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

class QFileDevice;
class QIODevice;

namespace platform {

/// Replaces a file as a whole: writes beside it, flushes to the disk, then renames. After a failure
/// (false, with the reason) the old file stands as it was.
/// @{
bool saveFile(const QString& path, const QByteArray& content, QString* reason = nullptr);
/// `write` fills the new file, and answers whether it could.
bool saveFile(const QString& path, const std::function<bool(QIODevice&)>& write,
              QString* reason = nullptr);
/// @}

/// What takes a file's place belongs to the same group, where the user may choose that. Before the
/// permissions are set: they let the group in.
void keepGroup(QFileDevice& written, const QString& former);

/// Where something is written beside a file for a while: under its name, with the mark behind it.
/// The whole name may leave no room for more, and who writes there adds a little, too: of a long
/// one a part stays, with a hash.
QString passingPath(const QString& path, const QString& mark);

} // namespace platform
