/*
 * Does the work that transfers of one file have in common: preparing on a thread, opening and
 * locking a partial file, giving it its final name and showing progress. PrepareWithin may leave a
 * pending result, which Run collects before it starts the derived class's Transfer. A download
 * calls OpenForDownload, writes to the partial file and ends with KeepDownload, which needs that
 * file still open and locked. BeginCopy starts the clock, and AddBytes then feeds OnProgress,
 * which works out percentage, rates and time left.
 */
#include "Fennix/net/LitDataTransfer.h"

#include "Fennix/net/LitLogins.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "platform/SafeFile.h"
#include "platform/Texts.h"

#include <sys/file.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <thread>
#include <utility>

namespace {

enum TransferText {
    TEXT_BYTES_PER_SECOND = 10047,
    TEXT_KB_PER_SECOND = 10048,
    TEXT_DOWNLOAD_NOT_OPENED = 10050,
    TEXT_PERCENT_COMPLETED = 10056,
    TEXT_AMOUNT_OF = 10058,
    TEXT_SECONDS = 10059,
    TEXT_MINUTES = 10060,
    TEXT_MINUTES_AND_SECONDS = 10061,
    TEXT_BYTES = 10062,
    TEXT_KB = 10063,
    TEXT_MB = 10064,
    TEXT_TIME_AND_AMOUNT = 10065,
    TEXT_FETCHED_BY_OTHER = 70016,
    TEXT_PRESENT_RATE = 77200
};

constexpr std::int64_t KB = 1024;
constexpr std::int64_t MB = KB * KB;

// 1023 is shown in bytes, 1536 as 1.5 KB and 1048576 as 1.00 MB.
QString FormatSize(std::int64_t bytes) {
    if (bytes < KB) return platform::text(TEXT_BYTES, {QString::number(bytes)});
    if (bytes < MB) return platform::text(TEXT_KB, {FormatForPeople(double(bytes) / KB, 'f', 1)});
    return platform::text(TEXT_MB, {FormatForPeople(double(bytes) / MB, 'f', 2)});
}

// 45 gives seconds only, 120 just 2 minutes, and 125 gives 2 minutes and 5 seconds. There are no
// hours: 7200 is 120 minutes.
QString FormatDuration(std::int64_t total) {
    const QString minutes = QString::number(total / 60);
    const QString seconds = QString::number(total % 60);
    if (total < 60) return platform::text(TEXT_SECONDS, {seconds});
    if (total % 60 == 0) return platform::text(TEXT_MINUTES, {minutes});
    return platform::text(TEXT_MINUTES_AND_SECONDS, {minutes, seconds});
}

/// Whether the open file lies at the path.
bool IsFileAt(const QFile& file, const QString& path) {
    // Device and inode identify a file even after a rename, which an open handle follows. If
    // either call fails, for instance because nothing is at the path, the answer is no.
    struct stat opened = {};
    struct stat found = {};
    return fstat(file.handle(), &opened) == 0 &&
           stat(QFile::encodeName(path).constData(), &found) == 0 &&
           opened.st_dev == found.st_dev && opened.st_ino == found.st_ino;
}

} // namespace

CLitDataTransfer::CLitDataTransfer(const CLitURI& address, const QString& localPath)
    : m_nLoginsCancelled(LitLogins::Instance().CountCancelled()),
      m_address(address),
      m_place(address),
      m_localPath(localPath) {}

std::optional<LitProcessResult> CLitDataTransfer::PrepareWithin(std::chrono::milliseconds time) {
    std::promise<LitProcessResult> result;
    m_prepared = result.get_future();
    // The thread holds a reference of its own, so the transfer outlives a caller that lets go of
    // it early. A promise's future doesn't wait in its destructor, as that of std::async would.
    std::thread([self = LitRef<CLitDataTransfer>(this), result = std::move(result)]() mutable {
        result.set_value(self->Prepare());
    }).detach();
    // On a timeout the future stays valid for Run. Otherwise get() empties it and Run takes the
    // preparation as done, so the caller must heed the result returned here.
    if (m_prepared.wait_for(time) != std::future_status::ready) return {};
    return m_prepared.get();
}

LitProcessResult CLitDataTransfer::Run() {
    const LitProcessResult prepared =
        m_prepared.valid() ? m_prepared.get() : LitProcessResult::DONE;
    return prepared == LitProcessResult::DONE ? Transfer() : prepared;
}

void CLitDataTransfer::Watch(LitRequest& request) {
    // Both functions hold `this`, so the request mustn't be used after the transfer is gone.
    request.m_isCancelled = [this] { return IsCancelled(); };
    request.m_onStatus = [this](LitConnectionStatus status, const QString& text) {
        OnStatus(status, text);
    };
}

QString CLitDataTransfer::GetPartialPath() const {
    return platform::passingPath(m_localPath, QStringLiteral(".part"));
}

std::optional<LitProcessResult> CLitDataTransfer::OpenForDownload(QFile& file, int seekErrorText) {
    constexpr std::chrono::milliseconds PAUSE(100);
    const auto refuse = [this, &file](int textId, const QString& reason) {
        file.close();
        TellUnlessCancelled(textId, reason);
        return LitProcessResult::FILE_ERROR;
    };
    file.setFileName(GetPartialPath());
    // ReadWrite doesn't cut the file, which matters because another process may be writing it
    // until the lock is held. Unbuffered leaves nothing to be flushed when KeepDownload renames
    // the file while it is open.
    if (!file.open(QFile::ReadWrite | QFile::Unbuffered))
        return refuse(TEXT_DOWNLOAD_NOT_OPENED, file.errorString());
    bool hasWaited = false;
    // Asking without blocking lets a cancellation be noticed within about 100 ms.
    while (flock(file.handle(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (!std::exchange(hasWaited, true)) SetStatusText(TEXT_FETCHED_BY_OTHER);
        if (IsCancelled()) break;
        std::this_thread::sleep_for(PAUSE);
    }
    // The other one has renamed what is open here, or removed it.
    const bool isComplete = IsFileAt(file, m_localPath);
    // After a wait, the handle belongs to the other one's file: either that is now the finished
    // copy, or the caller has to open afresh. The last test catches a file that was renamed or
    // removed between the open and the lock, when there was no wait.
    if (IsCancelled() || isComplete || hasWaited || !IsFileAt(file, file.fileName())) {
        file.close();
        if (IsCancelled()) return LitProcessResult::CANCELLED;
        return isComplete ? std::optional(LitProcessResult::UP_TO_DATE) : std::nullopt;
    }
    // Resizing a shorter file would fill the gap with zeros, so it is refused.
    if (file.size() < m_nResumeOffset) return refuse(seekErrorText, qt_error_string(EINVAL));
    // With 500 bytes there and an offset of 300, the first 300 stay and writing goes on behind
    // them. Offset 0 empties the file.
    if (!file.resize(m_nResumeOffset) || !file.seek(m_nResumeOffset))
        return refuse(seekErrorText, file.errorString());
    return LitProcessResult::DONE;
}

bool CLitDataTransfer::KeepDownload(QFile& file) {
    const QByteArray name = QFile::encodeName(file.fileName());
    // The rename replaces a former copy in one step. Those waiting for the lock then find their
    // open file at the local path and take it as complete.
    if (std::rename(name, QFile::encodeName(m_localPath)) == 0) return true;
    // Read before the removal, which may change errno.
    const QString reason = qt_error_string(errno);
    QFile::remove(file.fileName()); // before others may write there
    TellUnlessCancelled(TEXT_DOWNLOAD_NOT_OPENED, reason);
    return false;
}

void CLitDataTransfer::TellUnlessCancelled(int textId, const QString& reason) const {
    // Whoever gives it up may take the folder away at once.
    if (m_bTellsUser && !IsCancelled()) platform::tell(platform::text(textId, {reason}));
}

LitProcessResult CLitDataTransfer::Fail(LitProcessResult result, int textId,
                                        const QString& detail) {
    m_errorText = platform::text(textId, {detail});
    return result;
}

void CLitDataTransfer::SetStatusText(int textId, const QStringList& arguments) {
    Show(&CLitProgressHandler::SetLine1, platform::text(textId, arguments));
}

void CLitDataTransfer::BeginCopy(int statusText) {
    SetStatusText(statusText);
    m_timer.Restart();
}

void CLitDataTransfer::OnProgress(double now, std::int64_t bytes, bool force) {
    constexpr double RENEWAL_MS = 1000;
    m_nBytes = bytes;
    const std::int64_t done = bytes + m_nResumeOffset;
    // With 300 bytes resumed, 200 moved and 1000 in all, this shows 50. An unknown or zero size
    // shows nothing, and the cap holds if more arrives than announced.
    if (m_nTotalSize > 0) SetPercent(int(std::min<std::int64_t>(done * 100 / m_nTotalSize, 100)));
    const double interval = now - m_dLastUpdate;
    // Also keeps the divisions below from dividing by zero, even when forced: past this line both
    // `interval` and `now` are above 0.
    if (interval <= (force ? 0 : RENEWAL_MS)) return;

    ShowRate(double(bytes) / now);
    const auto presentRate = std::int64_t(double(bytes - m_nLastBytes) / interval);
    Show(&CLitProgressHandler::SetRow3Value,
         platform::text(TEXT_PRESENT_RATE, {QString::number(presentRate)}));
    // If 200 bytes took 2000 ms and 500 are left, 5 seconds remain. Resumed bytes count as done
    // but not towards the speed. An unknown total of -1 fails the test.
    if (m_nTotalSize >= done && bytes > 0)
        ShowTimeLeft(std::int64_t(now * double(m_nTotalSize - done) / double(bytes) / 1000), done,
                     m_nTotalSize);
    m_nLastBytes = bytes;
    m_dLastUpdate = now;
}

void CLitDataTransfer::SetPercent(int percent) {
    // The last percentage starts at 0, so nothing is shown before 1 is reached.
    if (percent == m_nLastPercent) return;
    m_nLastPercent = percent;
    Show(&CLitProgressHandler::SetPos, percent);
    Show(&CLitProgressHandler::SetTitle,
         platform::text(TEXT_PERCENT_COMPLETED,
                        {QString::number(percent), m_address.GetFileName()}));
}

// One byte per millisecond counts as one KB per second. So 0.5 is shown as 512 bytes per second,
// 5.25 with two decimals and 40 with none.
void CLitDataTransfer::ShowRate(double bytesPerMs) {
    const bool isSlow = bytesPerMs < 1;
    const QString number = isSlow ? FormatForPeople(bytesPerMs * KB, 'f', 0)
                                  : FormatForPeople(bytesPerMs, 'f', bytesPerMs < 10 ? 2 : 0);
    Show(&CLitProgressHandler::SetRate,
         platform::text(isSlow ? TEXT_BYTES_PER_SECOND : TEXT_KB_PER_SECOND, {number}));
}

void CLitDataTransfer::ShowTimeLeft(std::int64_t seconds, std::int64_t done, std::int64_t total) {
    const QString amount = platform::text(TEXT_AMOUNT_OF, {FormatSize(done), FormatSize(total)});
    Show(&CLitProgressHandler::SetTimeLeft,
         platform::text(TEXT_TIME_AND_AMOUNT, {FormatDuration(seconds), amount}));
}
