/*
 * Moves one file to or from an FTP server with libcurl. Transfer settles whether a local file may
 * be replaced, opens the file, lets Copy move the bytes, and then renames or removes a download's
 * partial file. Copy repeats the request with new logins while the server denies them, and once
 * more in active mode if passive mode fails. OnStatus, called by way of Watch, sets m_bLoggedIn,
 * by which Copy and SetError tell trouble before the login from trouble after it.
 */
#include "Fennix/net/LitFTPTransfer.h"

#include "Fennix/net/LitLogins.h"
#include "platform/Texts.h"

#include <cstdio>

namespace {

enum FtpText {
    TEXT_FTP_RETRIEVING = 10057,
    TEXT_FTP_FROM = 10070,
    TEXT_FTP_REMOTE_NOT_OPENED = 10075,
    TEXT_FTP_ASKING = 10076,
    TEXT_FTP_TO = 10077,
    TEXT_FTP_NOT_ATTEMPTED = 10078,
    TEXT_FTP_NOT_CONNECTED = 10079,
    TEXT_FTP_REPLACE = 10082,
    TEXT_FTP_UPLOAD_NOT_OPENED = 10085,
    TEXT_FTP_UPLOAD_TITLE = 10086,
    TEXT_FTP_RESUME_FAILED = 10088,
    TEXT_FTP_NO_RESUME = 10090,
    TEXT_FTP_SEEK_FAILED = 10091,
    TEXT_FTP_DOWNLOAD_FAILED = 10094,
    TEXT_FTP_UPLOADING = 10102,
    TEXT_FTP_UPLOAD_FAILED = 10104
};

/// After the login these mean that the data connection couldn't be made.
bool IsPassiveModeFailure(CURLcode code) {
    // The last two codes can also come from the first connection to the server, so Copy asks for
    // m_bLoggedIn as well.
    return code == CURLE_FTP_WEIRD_PASV_REPLY || code == CURLE_FTP_WEIRD_227_FORMAT ||
           code == CURLE_FTP_CANT_GET_HOST || code == CURLE_COULDNT_CONNECT ||
           code == CURLE_OPERATION_TIMEDOUT;
}

} // namespace

LitProcessResult CLitFTPTransfer::Transfer() {
    if (!m_bDownload) Show(&CLitProgressHandler::SetTitle, platform::text(TEXT_FTP_UPLOAD_TITLE));
    Show(&CLitProgressHandler::SetRange, 0, 100);
    Show(&CLitProgressHandler::OpenAnimation);
    if (m_bDownload && m_bAskBeforeReplacing && QFile::exists(m_localPath) &&
        platform::ask({.text = platform::text(TEXT_FTP_REPLACE, {m_localPath}),
                       .buttons = platform::PromptButtons::YesNo,
                       .icon = platform::PromptIcon::Question}) != platform::PromptAnswer::Yes) {
        // The result is the same as for a file that needs no fetching; this flag tells the two
        // apart.
        m_bIsFormerKept = true;
        return LitProcessResult::UP_TO_DATE;
    }

    QFile file;
    // What is to be resumed isn't the whole file.
    if (m_bDownload && m_nResumeOffset > 0)
        std::rename(QFile::encodeName(m_localPath), QFile::encodeName(GetPartialPath()));
    std::optional<LitProcessResult> opened;
    // Nothing comes back when another player gave up fetching the same file; the next round opens
    // the path afresh. OpenForUpload gives a result at once.
    while (!opened)
        opened = m_bDownload ? OpenForDownload(file, TEXT_FTP_SEEK_FAILED) : OpenForUpload(file);
    if (opened != LitProcessResult::DONE) return *opened;
    Show(&CLitProgressHandler::SetLine2,
         platform::text(m_bDownload ? TEXT_FTP_FROM : TEXT_FTP_TO,
                        {m_address.GetPath(), m_address.GetServer()}));
    const LitProcessResult result = Copy(file);
    if (!m_bDownload) return result;
    // Copy also returns DONE when it was cancelled after some bytes had moved. Without the second
    // test, that fragment would get the name of the finished file.
    if (result == LitProcessResult::DONE && !IsCancelled())
        return KeepDownload(file) ? result : LitProcessResult::FILE_ERROR;
    QFile::remove(file.fileName()); // before others may write there
    return result;
}

LitProcessResult CLitFTPTransfer::OpenForUpload(QFile& file) {
    file.setFileName(m_localPath);
    // Starts behind what the server already has, so that only the rest is read and sent.
    if (!file.open(QFile::ReadOnly) || !file.seek(m_nResumeOffset)) {
        platform::tell(platform::text(TEXT_FTP_UPLOAD_NOT_OPENED, {file.errorString()}));
        return LitProcessResult::FILE_ERROR;
    }
    // The whole size, resumed part included, because OnProgress adds the offset to the bytes
    // moved.
    m_nTotalSize = file.size();
    return LitProcessResult::DONE;
}

LitProcessResult CLitFTPTransfer::Copy(QFile& file) {
    LitRequest request(m_address, m_proxy);
    Watch(request);
    request.Set(CURLOPT_CONNECTTIMEOUT_MS, long(m_nConnectionTimeout));
    request.Set(CURLOPT_TRANSFERTEXT, long(!m_bBinary));
    request.Set(CURLOPT_UPLOAD, long(!m_bDownload));
    // A download has the server skip the first bytes. An upload is already positioned by
    // OpenForUpload, so the server only has to append.
    if (m_bDownload)
        request.Set(CURLOPT_RESUME_FROM_LARGE, curl_off_t(m_nResumeOffset));
    else
        request.Set(CURLOPT_APPEND, long(m_nResumeOffset > 0));

    // What was sent may still be on its way.
    if (m_bDownload) request.m_nLongestSilence = LIT_LONGEST_PAUSE;

    request.m_onData = [&](QByteArrayView piece) {
        // The length is asked for at the first piece and covers only what is still to come: offset
        // 300 and 700 to come make 1000. A negative length leaves the total unknown. Starting the
        // clock here keeps connecting and login out of the rates.
        if (m_nBytes == 0) {
            if (const std::int64_t rest = request.GetContentLength(); rest >= 0)
                m_nTotalSize = m_nResumeOffset + rest;
            BeginCopy(TEXT_FTP_RETRIEVING);
        }
        // A short write ends the transfer, and its reason stays in file.error() for the test after
        // the request.
        if (IsCancelled() || file.write(piece.data(), piece.size()) != piece.size()) return false;
        AddBytes(piece.size());
        return true;
    };
    request.m_onUpload = [&](char* buffer, qint64 size) {
        if (m_nBytes == 0) BeginCopy(TEXT_FTP_UPLOADING);
        // Both a cancellation and a read error give -1, while 0 is the end of the file; neither
        // may be counted as progress.
        const qint64 count = IsCancelled() ? -1 : file.read(buffer, size);
        if (count > 0) AddBytes(count);
        return count;
    };

    platform::Login login = LitLogins::Instance().GetForServer(m_address);
    request.SetLogin(login);
    CURLcode code = request.Perform();
    // Each round offers the login that was just refused, along with the server's reply. Giving no
    // answer cancels the whole transfer, not just the question.
    while (code == CURLE_LOGIN_DENIED && !IsCancelled()) {
        // Servers refuse also for reasons that no other login mends.
        const auto typed = LitLogins::Instance().AskForServer(m_address, login, m_nLoginsCancelled,
                                                              request.GetLastReply());
        if (!typed) {
            Cancel();
            break;
        }
        login = *typed;
        request.SetLogin(login);
        code = request.Perform();
    }
    // Repeated only while no byte has moved, since the file then still stands at the resume
    // offset. Setting FTPPORT makes curl switch from passive to active mode.
    if (m_bLoggedIn && m_nBytes == 0 && IsPassiveModeFailure(code) && !IsCancelled()) {
        // The server connects to the address that we reached it from.
        request.Set(CURLOPT_FTPPORT, "-");
        code = request.Perform();
    }
    // Transfer looks at IsCancelled itself to tell this DONE from a complete one.
    if (IsCancelled()) return m_nBytes > 0 ? LitProcessResult::DONE : LitProcessResult::CANCELLED;
    // Comes before curl's code, which would only say that the callback broke off and not why.
    if (file.error() != QFile::NoError)
        return Fail(LitProcessResult::FILE_ERROR, TEXT_FTP_DOWNLOAD_FAILED, file.errorString());
    return code == CURLE_OK ? LitProcessResult::DONE : SetError(request, code);
}

LitProcessResult CLitFTPTransfer::SetError(const LitRequest& request, CURLcode code) {
    constexpr long FIRST_REFUSAL = 400;
    // FTP replies from 400 up are refusals, so for a 550 the server's own words are shown. Below
    // that, curl's description says more.
    const QString detail = request.GetStatus() >= FIRST_REFUSAL ? u'\n' + request.GetLastReply()
                                                                : request.DescribeError(code);
    if (code == CURLE_FAILED_INIT)
        return Fail(LitProcessResult::NETWORK_ERROR, TEXT_FTP_NOT_ATTEMPTED, detail);
    // Both resume failures are tested before the byte count, so that they keep their own texts and
    // result even if something has moved.
    if (code == CURLE_FTP_COULDNT_USE_REST)
        return Fail(LitProcessResult::CANCELLED, TEXT_FTP_NO_RESUME, detail);
    if (code == CURLE_BAD_DOWNLOAD_RESUME)
        return Fail(LitProcessResult::CANCELLED, TEXT_FTP_RESUME_FAILED, detail);
    if (m_nBytes > 0)
        return Fail(LitProcessResult::FILE_ERROR,
                    m_bDownload ? TEXT_FTP_DOWNLOAD_FAILED : TEXT_FTP_UPLOAD_FAILED, detail);
    return Fail(LitProcessResult::NETWORK_ERROR,
                m_bLoggedIn ? TEXT_FTP_REMOTE_NOT_OPENED : TEXT_FTP_NOT_CONNECTED, detail);
}

void CLitFTPTransfer::OnStatus(LitConnectionStatus status, const QString& text) {
    // In the order of the steps.
    constexpr int TEXTS[] = {10072, 10073, 10074, 10071};
    // A repeated request connects again, but the steps are shown only until the first login.
    // REDIRECTED has no entry in TEXTS, which the status indexes, so it must be turned away here.
    if (m_bLoggedIn || status == LitConnectionStatus::REDIRECTED) return;
    SetStatusText(TEXTS[int(status)], {text});
    if (status != LitConnectionStatus::CONNECTED) return;
    // Stays set for the repeated request, and SetError then reports that the remote file couldn't
    // be opened rather than a failed connection.
    m_bLoggedIn = true;
    Show(&CLitProgressHandler::PlayAnimation);
    SetStatusText(TEXT_FTP_ASKING);
}
