#pragma once

#include <QString>
#include <QTimer>

#include <cstdint>
#include <functional>
#include <memory>

/// Fetches the document that a control is to show from the web, into a file of its own, while the
/// program goes on.
class CLitFileNamePath {
public:
    struct Listener {
        /// The first bytes are there.
        std::function<void()> m_onBegin;
        /// The total is 0 when the server doesn't say.
        std::function<void(std::uint64_t bytes, std::uint64_t total)> m_onProgress;
        /// The file stays as long as somebody keeps its work folder.
        std::function<void(const QString& localFile)> m_onComplete;
        /// The reason is empty when the user knows it already.
        std::function<void(const QString& reason)> m_onFailure;
    };

    explicit CLitFileNamePath(Listener listener);
    /// Ends the download.
    ~CLitFileNamePath();

    /// Another download is cancelled, and nobody hears of it any more.
    void Open(const QString& address);
    void Reset();
    bool IsDownloading() const { return m_download != nullptr; }

private:
    struct Download;

    void OnTick();

    Listener m_listener;
    /// Shared with the thread that does the work.
    std::shared_ptr<Download> m_download;
    /// Where its file lies; null when there can't be such a folder.
    std::shared_ptr<const QString> m_folder;
    QTimer m_timer;
};
