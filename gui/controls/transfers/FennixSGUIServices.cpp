#include "gui/controls/transfers/FennixSGUIServices.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/net/LitFTPTransfer.h"
#include "Fennix/net/LitHttpDownload.h"
#include "Fennix/net/LitRemoteFile.h"
#include "gui/controls/transfers/LitDlgProcessThread.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// Null for a scheme that can't be fetched.
LitRef<CLitDataTransfer> CreateDownload(const CLitURI& source, const QString& path) {
    switch (source.GetScheme()) {
    case LIT_SCHEME_FTP:
        return LitMake<CLitFTPTransfer>(source, path);
    case LIT_SCHEME_HTTP:
    case LIT_SCHEME_HTTPS:
        return LitMake<CLitHttpDownload>(source, path);
    default:
        return {};
    }
}

bool RunWithProgress(const LitRef<CLitDataTransfer>& transfer) {
    const LitProcessResult prepared = transfer->Prepare();
    if (prepared != LitProcessResult::DONE) return prepared == LitProcessResult::UP_TO_DATE;
    CLitDlgProcessThread dialog;
    dialog.SetProcess(transfer);
    return dialog.DoModal() == LIT_ID_OK;
}

} // namespace

bool CFennixSGUIServices::DownloadToLocal(const CLitURI& source, CLitURI& destination) {
    m_lastFailure = {};
    if (source.GetKind() != LIT_URI_URL)
        return CFennixGUIServices::DownloadToLocal(source, destination);
    QString path = destination.GetKind() == LIT_URI_LOCAL ? destination.ToString() : QString();
    if (path.isEmpty())
        path = LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(), source);
    const LitRef<CLitDataTransfer> transfer = CreateDownload(source, path);
    if (path.isEmpty() || !transfer) return false;
    destination = CLitURI(path);
    const QString folder = QFileInfo(path).path();
    QDir().mkpath(folder);

    if (RunWithProgress(transfer)) {
        destination = CLitURI(transfer->GetLocalPath());
        return true;
    }
    // A cancelled transfer may still be running, and isn't to be looked into.
    m_lastFailure.m_bCancelled = transfer->IsCancelled();
    if (m_lastFailure.m_bCancelled) return false;
    m_lastFailure.m_reason = transfer->GetErrorText();
    // Only if it is empty.
    QDir().rmdir(folder);
    return false;
}

void CFennixSGUIServices::MessageBox(const QString& text, const QString& key) {
    platform::ask({.text = text, .rememberAs = key});
}

void CFennixSGUIServices::MessageBoxById(int textId, const QString& key) {
    MessageBox(platform::text(textId), key);
}
