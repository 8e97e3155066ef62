#pragma once

#include <QString>

#include <memory>

class CLitURI;

/// What the engine asks of the user interface, which installs its own services. Without any, the
/// engine does without.
class CFennixGUIServices {
public:
    virtual ~CFennixGUIServices() = default;

    /// Names a local copy of the resource in `destination`, which may say where it is to be; false
    /// when there is none. A local file is its own copy, and only what derives from this can fetch
    /// others.
    virtual bool DownloadToLocal(const CLitURI& source, CLitURI& destination);
    struct DownloadFailure {
        /// For the user; may be empty.
        QString m_reason;
        bool m_bCancelled = false;
    };
    /// Why the last download gave no copy.
    virtual DownloadFailure GetLastFailure() const { return {}; }
    /// A warning; the user may choose not to see those of the same key again.
    virtual void MessageBox(const QString& text, const QString& key);
    virtual void MessageBoxById(int textId, const QString& key);

    /// Null when none are installed.
    static CFennixGUIServices* Instance();
    /// Services replace those before them. Each window that installed some says null when it goes,
    /// and the last one to do so takes them away.
    static void SetInstance(std::unique_ptr<CFennixGUIServices> services);
};
