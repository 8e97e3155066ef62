#pragma once

#include "Fennix/net/LitDataTransfer.h"

/// Moves a file from or to an FTP server. A download that fails or is cancelled changes no
/// local file. Passive mode is tried first, then active mode.
class CLitFTPTransfer : public CLitDataTransfer {
public:
    /// The address holds server, port, remote path and login.
    CLitFTPTransfer(const CLitURI& address, const QString& localPath)
        : CLitDataTransfer(address, localPath) {}

    /// False uploads.
    bool m_bDownload = true;
    bool m_bBinary = true;
    bool m_bAskBeforeReplacing = true;
    /// The answer was no.
    bool m_bIsFormerKept = false;
    /// In milliseconds.
    int m_nConnectionTimeout = LIT_SERVER_PATIENCE;

protected:
    LitProcessResult Transfer() override;
    void OnStatus(LitConnectionStatus status, const QString& text) override;

private:
    LitProcessResult OpenForUpload(QFile& file);
    LitProcessResult Copy(QFile& file);
    LitProcessResult SetError(const LitRequest& request, CURLcode code);

    bool m_bLoggedIn = false;
};
