#pragma once

#include "Fennix/values/LitLink.h"

#include <atomic>
#include <map>

// A document that is saved elsewhere takes its pictures and linked files along, and names them as
// they are called there. The forms of paths and links ask here for these names.

/// The name that a document which is being written gives to a file.
struct LitWrittenFile {
    QString m_name;
    /// The document names it.
    bool m_bWritten = false;
};
/// By the names that the objects know; empty at other times.
inline std::map<QString, LitWrittenFile> g_writtenFiles;

/// For a name that is being written.
inline QString GetWrittenName(const QString& file) {
    const auto known = g_writtenFiles.find(file);
    if (known == g_writtenFiles.end()) return file;
    // Threads write the geometry.
    std::atomic_ref(known->second.m_bWritten).store(true);
    return known->second.m_name;
}

/// What stands after "file://", else the whole text.
inline QString GetLinkedFile(const CLitLink& link) {
    const QString scheme = QStringLiteral("file://");
    const qsizetype place = link.m_strValue.indexOf(scheme);
    return place < 0 ? link.m_strValue : link.m_strValue.mid(place + scheme.size());
}
