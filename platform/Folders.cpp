/*
 * Finds the folders that the program reads from and writes to, mostly by asking QStandardPaths.
 * The two that depend on where the program lies are worked out once and kept; the others are asked
 * for at each call.
 */
#include "platform/Folders.h"

#include "platform/SharedLibrary.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

namespace platform {
namespace {

// Makes the folder with its parents; empty when the system names none or it can't be made.
QString existing(const QString& folder) {
    if (folder.isEmpty() || !QDir().mkpath(folder)) return {};
    return QDir::cleanPath(folder);
}

} // namespace

QString programFolder() {
    // The engine's own folder: inside another program, the executable is the host's.
    static const QString folder =
        QFileInfo(QString::fromStdString(SharedLibrary::pathOf(&folder))).absolutePath();
    return folder;
}

QString resourcesFolder() {
    static const QString folder = [] {
        const QDir program(programFolder());
        // The first place that exists wins. With none, the path beside the program is returned all
        // the same, so it may not exist.
        for (const char* place : {"resources", "../resources", "../share/KavroVornic"})
            if (program.exists(QLatin1String(place)))
                return QDir::cleanPath(program.absoluteFilePath(QLatin1String(place)));
        return program.absoluteFilePath(QStringLiteral("resources"));
    }();
    return folder;
}

QString userFolder() {
    return existing(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                    QStringLiteral("/KavroVornic"));
}

QString temporaryFolder() { return QDir::cleanPath(QDir::tempPath()); }

QString documentsFolder() {
    return existing(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
}

QString picturesFolder() {
    return existing(QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
}

QString commonDataFolder() {
    const QStringList shared =
        QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation);
    return shared.isEmpty() ? QString() : QDir::cleanPath(shared.last());
}

QString typedFolder(const QString& name) {
    // For "~" `mid(2)` leaves nothing, which gives the home itself; "~/Music" leaves "Music" in
    // it. "~old" is a plain name there.
    const bool isTilde = name == u'~' || name.startsWith(u"~/");
    return QDir::home().absoluteFilePath(isTilde ? name.mid(2) : name);
}

} // namespace platform
