#include "platform/Folders.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

namespace platform {
namespace {

QString existing(const QString& folder) {
    if (folder.isEmpty() || !QDir().mkpath(folder)) return {};
    return QDir::cleanPath(folder);
}

} // namespace

QString programFolder() {
    // Asked for before the application object exists (a crash handler, a registrar), Qt can't tell.
    static const QString folder = [] {
        if (QCoreApplication::instance()) return QCoreApplication::applicationDirPath();
        return QFileInfo(QFile::symLinkTarget(QStringLiteral("/proc/self/exe"))).absolutePath();
    }();
    return folder;
}

QString resourcesFolder() {
    static const QString folder = [] {
        const QDir program(programFolder());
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

} // namespace platform
