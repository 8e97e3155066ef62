#pragma once

#include "Fennix/values/LitLink.h"

#include <atomic>
#include <functional>
#include <map>
#include <set>
#include <utility>

class CLitProperty;

// A document that is saved elsewhere takes its pictures and linked files along, and names them as
// they are called there. The forms of paths and links ask here for these names.

/// The names that one save gives to files. They hold while this lives.
class LitWrittenFiles {
public:
    LitWrittenFiles() : m_pFormer(std::exchange(s_pPresent, this)) {}
    ~LitWrittenFiles() { s_pPresent = m_pFormer; }
    LitWrittenFiles(const LitWrittenFiles&) = delete;
    LitWrittenFiles& operator=(const LitWrittenFiles&) = delete;

    /// By the name that the objects know.
    void SetName(const QString& file, const QString& name) { m_names[file] = {name}; }
    /// Null when the document doesn't name the file.
    const QString* FindWritten(const QString& file) const {
        const auto known = m_names.find(file);
        return known != m_names.end() && known->second.m_bWritten ? &known->second.m_name : nullptr;
    }

    static bool HasNames() { return s_pPresent && !s_pPresent->m_names.empty(); }
    /// As it will be written, if it is.
    static QString GetName(const QString& file) {
        if (!HasNames()) return file;
        const auto known = s_pPresent->m_names.find(file);
        return known == s_pPresent->m_names.end() ? file : known->second.m_name;
    }
    /// For a name that is being written.
    static QString Write(const QString& file) {
        if (!HasNames()) return file;
        const auto known = s_pPresent->m_names.find(file);
        if (known == s_pPresent->m_names.end()) return file;
        // Threads write the geometry.
        std::atomic_ref(known->second.m_bWritten).store(true);
        return known->second.m_name;
    }
    /// For a link that is being written, and whose file doesn't come along.
    static QString NameOutside(const QString& file) {
        return s_pPresent && s_pPresent->m_nameOutside && !file.isEmpty()
                   ? s_pPresent->m_nameOutside(file)
                   : file;
    }
    std::function<QString(const QString& file)> m_nameOutside;
    /// Files of packed links that the user doesn't want in the document, by the names that the
    /// objects know.
    std::set<QString> m_leftOut;
    static bool IsLeftOut(const QString& file) {
        return s_pPresent && s_pPresent->m_leftOut.contains(file);
    }

private:
    struct Name {
        QString m_name;
        bool m_bWritten = false;
    };
    static inline LitWrittenFiles* s_pPresent = nullptr;

    LitWrittenFiles* const m_pFormer;
    std::map<QString, Name> m_names;
};

/// What stands after "file://", or the whole text of a link without a scheme. Empty for a link that
/// leads to no file.
inline QString GetLinkedFile(const CLitLink& link) {
    const QString scheme = QStringLiteral("file://");
    if (link.m_strValue.startsWith(scheme, Qt::CaseInsensitive))
        return link.m_strValue.mid(scheme.size());
    return link.m_strValue.contains(u"://") ? QString() : link.m_strValue;
}

/// The file that a document takes along for the value: that of a path, or of a packed link. Empty
/// for all others, and for null.
QString GetFileAlong(const CLitProperty* value);
