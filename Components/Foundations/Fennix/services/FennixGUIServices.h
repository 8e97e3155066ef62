#pragma once

#include "Fennix/net/LitURI.h"

#include <functional>
#include <memory>

/// What the engine asks of the user interface, which installs its own services. Without any, the
/// engine does without.
class CFennixGUIServices {
public:
    virtual ~CFennixGUIServices() = default;

    /// Names a local copy of the resource in `destination`, which may say where it is to be: then a
    /// former copy is replaced unasked. False when there is none. A local file is its own copy, and
    /// only what derives from this can fetch others.
    virtual bool DownloadToLocal(const CLitURI& source, CLitURI& destination);
    struct DownloadResult {
        /// Where redirects have led.
        CLitURI m_place;
        /// Why there is no copy, for the user; may be empty.
        QString m_reason;
        /// The user knows already, who has cancelled it or was told.
        bool m_bKnown = false;
        /// There is none since the server sent a web page instead, which a browser can show.
        bool m_bIsPage = false;
        /// The user wants to go on with the former copy.
        bool m_bIsFormerKept = false;
    };
    virtual DownloadResult GetLastDownload() const { return {}; }
    /// Fetches a copy while the program goes on, and calls back from the event loop; with an empty
    /// path when there is none.
    virtual void FetchLater(const CLitURI& source,
                            const std::function<void(const QString& localFile)>& onEnd);
    /// A warning; the user may choose not to see those of the same key again.
    virtual void MessageBox(const QString& text, const QString& key);
    virtual void MessageBoxById(int textId, const QString& key);

    /// Null when none are installed.
    static CFennixGUIServices* Instance();
    /// Services replace those before them. Each window that installed some says null when it goes,
    /// and the last one to do so takes them away.
    static void SetInstance(std::unique_ptr<CFennixGUIServices> services);
};
