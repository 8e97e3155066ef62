#pragma once

#include "platform/Folders.h"

#include <QDir>
#include <QFileInfo>
#include <QProcess>

#include <string>

/// Runs the program beside this file, which shares no code with the player, and answers what it
/// prints.
inline std::string RunDocumentWriter(const char* command, const QString& folder) {
    // The resources beside the program are a link into the checkout.
    const QDir checkout = QFileInfo(QDir(platform::resourcesFolder()).canonicalPath()).dir();
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start("python3", {"-B", checkout.filePath("tests/engine/storage/written/documents.py"),
                              command, folder});
    if (!program.waitForFinished(-1)) return program.errorString().toStdString();
    return program.readAll().toStdString();
}
