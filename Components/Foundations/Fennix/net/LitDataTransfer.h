#pragma once

#include "Fennix/net/LitProcessHandler.h"
#include "Fennix/net/LitRequest.h"
#include "Fennix/services/LitPerf.h"

#include <QFile>

#include <atomic>
#include <chrono>
#include <future>
#include <optional>

/// Moves one file between the disk and a server, and turns the bytes moved into the percentage,
/// the rates and the time left that its progress handler shows.
class CLitDataTransfer : public CLitProcessHandler {
public:
    /// Prepares it on a thread of its own. Nothing when that takes longer: then Run waits for the
    /// rest.
    std::optional<LitProcessResult> PrepareWithin(std::chrono::milliseconds time);
    LitProcessResult Run() final;

    /// A server may give the file another name, in the same folder.
    const QString& GetLocalPath() const { return m_localPath; }
    /// Where the resource lies, which may be elsewhere than its address says. Once it is done.
    const CLitURI& GetPlace() const { return m_place; }
    /// Why it failed; empty when the user has been told already.
    const QString& GetErrorText() const { return m_errorText; }
    /// Bytes moved so far, and those of the whole resource; -1 while that is unknown. From any
    /// thread.
    /// @{
    std::int64_t GetByteCount() const { return m_nBytes; }
    std::int64_t GetTotalSize() const { return m_nTotalSize; }
    /// @}

    /// Bytes that are there already and stay.
    std::int64_t m_nResumeOffset = 0;
    LitProxyChoice m_proxy;
    /// False: whoever has no use for the local file needn't know why it can't be written.
    bool m_bTellsUser = true;

protected:
    CLitDataTransfer(const CLitURI& address, const QString& localPath);

    virtual LitProcessResult Transfer() = 0;
    virtual void OnStatus(LitConnectionStatus /*status*/, const QString& /*text*/) {}

    /// Lets the request be cancelled, and tell of its connection.
    void Watch(LitRequest& request);
    /// Where the bytes of a download lie until all are there, so that nobody takes a part of the
    /// file for the file.
    QString GetPartialPath() const;
    /// Opens that place, against other writers, and cuts it at the resume offset. Tells the user
    /// when it can't. Waits while another player fetches the same file, whose copy is then up to
    /// date; nothing when that one has given up, and it is to be tried again.
    std::optional<LitProcessResult> OpenForDownload(QFile& file, int seekErrorText);
    /// Gives a complete download its own name, in place of a former copy. Tells the user when it
    /// can't.
    bool KeepDownload(QFile& file);
    /// Keeps the text as the error text and returns the result.
    LitProcessResult Fail(LitProcessResult result, int textId, const QString& detail);

    /// Calls the progress handler, if there is one.
    template <class Method, class... Arguments>
    void Show(Method method, const Arguments&... arguments) {
        if (m_progress) (m_progress.get()->*method)(arguments...);
    }
    void SetStatusText(int textId, const QStringList& arguments = {});
    /// Starts the clock of the rates.
    void BeginCopy(int statusText);
    void AddBytes(std::int64_t count) { OnProgress(m_timer.GetElapsedMs(), m_nBytes + count); }
    void EndCopy() { OnProgress(m_timer.GetElapsedMs(), m_nBytes, true); }
    /// `bytes` have been moved in `now` milliseconds, the resume offset not counted. Rates and time
    /// left are renewed once a second, unless forced.
    void OnProgress(double now, std::int64_t bytes, bool force = false);

    /// When it was created; see LitLogins.
    const int m_nLoginsCancelled;
    CLitURI m_address;
    CLitURI m_place;
    QString m_localPath;
    /// Of the whole resource; -1 when unknown.
    std::atomic<std::int64_t> m_nTotalSize = -1;
    std::atomic<std::int64_t> m_nBytes = 0;

private:
    void SetPercent(int percent);
    void ShowRate(double bytesPerMs);
    void ShowTimeLeft(std::int64_t seconds, std::int64_t done, std::int64_t total);
    void TellUnlessCancelled(int textId, const QString& reason) const;

    /// What Run waits for.
    std::future<LitProcessResult> m_prepared;
    QString m_errorText;
    CLitPerf m_timer;
    // At the last renewal.
    double m_dLastUpdate = 0;
    std::int64_t m_nLastBytes = 0;
    int m_nLastPercent = 0;
};
