/*
 * Fetches remote files as local copies, either while the user waits behind a progress dialog or in
 * the background, and shows messages. Both routes take their transfer from CreateDownload, which
 * picks it by the scheme of the source. What they can't fetch goes to the base class: sources that
 * aren't URLs in DownloadToLocal, schemes without a transfer in FetchLater. DownloadToLocal leaves
 * the details of its outcome in m_lastDownload, which the next call resets.
 */
#include "gui/controls/transfers/FennixSGUIServices.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDownloads.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/net/LitFTPTransfer.h"
#include "Fennix/net/LitHttpDownload.h"
#include "Fennix/net/LitRemoteFile.h"
#include "gui/controls/transfers/LitBackgroundDownloads.h"
#include "gui/controls/transfers/LitDlgProcessThread.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// Null for a scheme that can't be fetched.
LitRef<CLitDataTransfer> CreateDownload(const CLitURI& source, const QString& path,
                                        bool takesName) {
    switch (source.GetScheme()) {
    case LIT_SCHEME_FTP:
        return LitMake<CLitFTPTransfer>(source, path);
    case LIT_SCHEME_HTTP:
    case LIT_SCHEME_HTTPS: {
        const auto download = LitMake<CLitHttpDownload>(source, path);
        // The check of extensions is handed over only for a place in the cache; a path that the
        // caller has named goes without it.
        if (takesName) download->m_isReadable = &CLitIO::IsReadableExtension;
        download->m_bTakesPages = CLitIO::MayBePage(source.GetExtension());
        return download;
    }
    default:
        return {};
    }
}

bool RunWithProgress(const LitRef<CLitDataTransfer>& transfer) {
    // A server that doesn't answer at once is waited for in the dialog, where it can be given up.
    constexpr std::chrono::milliseconds PATIENCE(500);
    CLitDlgProcessThread dialog;
    dialog.SetProcess(transfer);
    // An empty result means that the time ran out. It counts as DONE, so that the dialog opens and
    // the waiting goes on there.
    const auto prepared = transfer->PrepareWithin(PATIENCE).value_or(LitProcessResult::DONE);
    // UP_TO_DATE needs no dialog and is a success; any other result here is a failure. The dialog
    // then goes without having started its worker.
    if (prepared != LitProcessResult::DONE) return prepared == LitProcessResult::UP_TO_DATE;
    return dialog.DoModal() == LIT_ID_OK;
}

} // namespace

bool CFennixSGUIServices::DownloadToLocal(const CLitURI& source, CLitURI& destination) {
    // Reset first, so that the early returns below don't leave the details of an earlier download.
    m_lastDownload = {};
    if (source.GetKind() != LIT_URI_URL)
        return CFennixGUIServices::DownloadToLocal(source, destination);
    QString path = destination.GetKind() == LIT_URI_LOCAL ? destination.ToString() : QString();
    // True when the caller has named no local file; the copy then goes into the cache folder.
    const bool isPlaceOurs = path.isEmpty();
    if (isPlaceOurs)
        path = LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(), source);
    const LitRef<CLitDataTransfer> transfer = CreateDownload(source, path, isPlaceOurs);
    if (!transfer) return false;
    auto* const ftp = dynamic_cast<CLitFTPTransfer*>(transfer.get());
    if (ftp) ftp->m_bAskBeforeReplacing = isPlaceOurs;
    // Set before the transfer runs, so the caller has the intended path even after a failure.
    destination = CLitURI(path);
    const QString folder = QFileInfo(path).path();
    LitUseDownloadFolder(folder);

    if (RunWithProgress(transfer)) {
        const QString& copy = transfer->GetLocalPath();
        // The path is read back from the transfer. Only a copy in the cache may get another name
        // through LitNameAsPackage; a path from the caller is left alone.
        destination = CLitURI(isPlaceOurs ? LitNameAsPackage(copy) : copy);
        m_lastDownload.m_place = transfer->GetPlace();
        m_lastDownload.m_bIsFormerKept = ftp && ftp->m_bIsFormerKept;
        return true;
    }
    // A cancelled transfer may still be running, and isn't to be looked into.
    m_lastDownload.m_bKnown = transfer->IsCancelled();
    if (m_lastDownload.m_bKnown) return false;
    const auto* const http = dynamic_cast<const CLitHttpDownload*>(transfer.get());
    m_lastDownload.m_bIsPage = http && http->HasMetPage();
    m_lastDownload.m_reason = transfer->GetErrorText();
    // Without a text there is nothing to tell the user, so the failure counts as known, as a
    // cancelled one does.
    m_lastDownload.m_bKnown = m_lastDownload.m_reason.isEmpty();
    // Only if it is empty.
    QDir().rmdir(folder);
    return false;
}

void CFennixSGUIServices::FetchLater(const CLitURI& source,
                                     const std::function<void(const QString&)>& onEnd) {
    const QString path =
        LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(), source);
    const LitRef<CLitDataTransfer> transfer = CreateDownload(source, path, true);
    if (!transfer) return CFennixGUIServices::FetchLater(source, onEnd);
    transfer->m_bTellsUser = false;
    // Nobody sees it, and others wait for their turn.
    if (auto* const http = dynamic_cast<CLitHttpDownload*>(transfer.get()))
        http->m_nPatience = LIT_SERVER_PATIENCE;
    // Nobody is there to answer a question.
    if (auto* const ftp = dynamic_cast<CLitFTPTransfer*>(transfer.get()))
        ftp->m_bAskBeforeReplacing = false;
    LitUseDownloadFolder(QFileInfo(path).path());
    // Returns at once; onEnd is called later from the event loop.
    CLitBackgroundDownloads::Instance().Start(transfer, onEnd);
}

void CFennixSGUIServices::MessageBox(const QString& text, const QString& key) {
    platform::ask({.text = text, .rememberAs = key});
}

void CFennixSGUIServices::MessageBoxById(int textId, const QString& key) {
    MessageBox(platform::text(textId), key);
}
