#include "Products/activex/LitFileNamePath.h"

#include "engine/storage/io/LitDownloads.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "Fennix/net/LitHttpDownload.h"
#include "Fennix/net/LitRemoteFile.h"

#include <QCoreApplication>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <utility>

namespace {

/// How often the window shows how far the download is, in milliseconds.
constexpr int REFRESH_TIME = 50;

/// Threads that mostly wait. The application waits for them when it ends.
QThreadPool& GetDownloadThreads() {
    static QThreadPool* const pool = [] {
        auto* const threads = new QThreadPool(QCoreApplication::instance());
        threads->setMaxThreadCount(16);
        return threads;
    }();
    return *pool;
}

} // namespace

struct CLitFileNamePath::Download {
    LitRef<CLitHttpDownload> m_transfer;
    bool m_bBegun = false;
    std::atomic<bool> m_bDone = false;
    /// Once it is done.
    LitProcessResult m_eResult = LitProcessResult::DONE;

    void Run() {
        m_transfer->Prepare();
        m_eResult = m_transfer->Run();
        m_bDone = true;
    }
};

CLitFileNamePath::CLitFileNamePath(Listener listener) : m_listener(std::move(listener)) {
    m_timer.setInterval(REFRESH_TIME);
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this] { OnTick(); });
}

CLitFileNamePath::~CLitFileNamePath() { Reset(); }

void CLitFileNamePath::Reset() {
    m_timer.stop();
    // First, or it would complain that its folder is gone.
    if (const auto former = std::exchange(m_download, nullptr)) former->m_transfer->Cancel();
    m_folder.reset();
}

void CLitFileNamePath::Open(const QString& address) {
    Reset();
    m_download = std::make_shared<Download>();
    const CLitURI source(address);
    // In a folder of its own the file keeps its name.
    const QString name = LitGetLocalName(source);
    m_folder = CLitIO::CreateWorkFolder(name);
    const QString path = m_folder ? *m_folder + u'/' + name : QString();
    m_download->m_transfer = LitMake<CLitHttpDownload>(source, path);
    m_download->m_transfer->m_isReadable = &CLitIO::IsReadableExtension;
    m_download->m_transfer->m_bTakesPages = CLitIO::MayBePage(source.GetExtension());
    GetDownloadThreads().start([download = m_download] { download->Run(); });
    m_timer.start();
}

void CLitFileNamePath::OnTick() {
    // The listener may open another address.
    const std::shared_ptr<Download> download = m_download;
    const bool isDone = download->m_bDone;
    const std::int64_t bytes = download->m_transfer->GetByteCount();
    if (bytes > 0) {
        if (!std::exchange(download->m_bBegun, true)) m_listener.m_onBegin();
        if (download != m_download) return;
        const std::int64_t total = std::max<std::int64_t>(download->m_transfer->GetTotalSize(), 0);
        m_listener.m_onProgress(std::uint64_t(bytes), std::uint64_t(total));
    }
    if (!isDone || download != m_download) return;
    const std::shared_ptr<const QString> folder = m_folder;
    Reset();
    if (download->m_eResult != LitProcessResult::DONE)
        return m_listener.m_onFailure(download->m_transfer->GetErrorText());
    const QString path = LitNameAsPackage(download->m_transfer->GetLocalPath());
    // What isn't a package needs the files that lie beside it on the server.
    if (CLitIO::GetExtension(path).toLower() != GetPackageExtension())
        LitRemoteFolders::Instance().Add(path, download->m_transfer->GetPlace());
    m_listener.m_onComplete(path);
}
