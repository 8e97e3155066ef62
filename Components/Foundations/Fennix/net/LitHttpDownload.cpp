/*
 * Downloads a resource over HTTP in two stages that share the remote time, the total size and the
 * resume offset. Prepare asks the server and compares its answer with the local file; Transfer
 * sends nothing unless m_ePrepared is DONE. Transfer then repeats Fetch until it has a result,
 * where an empty one means that the request has to be sent again. Within Fetch, BeginBody opens
 * the file at the first bytes, and EndBody checks the length and sets the time by which a later
 * download recognizes the file.
 */
#include "Fennix/net/LitHttpDownload.h"

#include "Fennix/net/LitHttpStatus.h"
#include "Fennix/net/LitLogins.h"
#include "Fennix/net/LitRemoteFile.h"
#include "platform/Texts.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStringDecoder>

namespace {

enum HttpText {
    TEXT_HTTP_FROM = 10037,
    TEXT_HTTP_ASKING = 10043,
    TEXT_HTTP_NOT_ATTEMPTED = 10045,
    TEXT_HTTP_NOT_CONNECTED = 10046,
    TEXT_HTTP_SEEK_FAILED = 10052,
    TEXT_HTTP_NO_RESPONSE = 10053,
    TEXT_HTTP_REFUSED = 10054,
    TEXT_HTTP_COPY_FAILED = 10055,
    TEXT_HTTP_RETRIEVING = 10057,
    TEXT_HTTP_PAGE_CAME = 70043,
    TEXT_HTTP_RATE_LABEL = 77201,
    TEXT_HTTP_UP_TO_DATE = 77202
};

/// The end of a partial file is fetched again.
constexpr std::int64_t RESUME_OVERLAP = 1024;

/// A value with its character set and its language: UTF-8'en'a%20b.vrk
QString DecodeExtendedValue(const QString& value) {
    // Everything after the second quote is the name, here a b.vrk. With fewer quotes it is empty,
    // and GetDispositionName passes over it.
    const QByteArray bytes = QByteArray::fromPercentEncoding(value.section(u'\'', 2).toUtf8());
    return value.startsWith(u"iso-8859-1'", Qt::CaseInsensitive) ? QString::fromLatin1(bytes)
                                                                 : QString::fromUtf8(bytes);
}

/// As in the header of a mail, which some servers send for old browsers: =?utf-8?Q?a=20b.vrk?=
/// Empty for what can't be read.
QString DecodeMailWords(const QString& value) {
    // The match swallows white space between two encoded words, so that a name split into several
    // words is joined without gaps.
    static const QRegularExpression encoded(
        QStringLiteral(R"re(=\?([^?*]+)[^?]*\?([BQ])\?([^?]*)\?=(\s+(?==\?))?)re"),
        QRegularExpression::CaseInsensitiveOption);
    QString text;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& word : encoded.globalMatch(value)) {
        const QByteArray content = word.captured(3).toLatin1();
        QStringDecoder decoder(word.captured(1).toLatin1().constData());
        if (!decoder.isValid()) return {};
        text += value.sliced(end, word.capturedStart() - end);
        // In Q words an underscore is a space, and = stands where a URL has %. Underscores are
        // replaced before decoding, so that one written as =5F survives: a_b=5Fc becomes a b_c.
        text += decoder.decode(
            word.captured(2).toLower() == u"b"
                ? QByteArray::fromBase64(content)
                : QByteArray::fromPercentEncoding(QByteArray(content).replace('_', ' '), '='));
        end = word.capturedEnd();
    }
    text += value.sliced(end);
    return text.startsWith(u"=?") ? QString() : text;
}

// A usable filename* wins wherever it stands: filename="a.vrk"; filename*=UTF-8''b.vrk gives
// b.vrk. Both lose their folders. Empty when the header has no name.
QString GetDispositionName(const QByteArray& header) {
    static const QRegularExpression parameter(
        QStringLiteral(R"re(;\s*([^\s=;]+)\s*=\s*("[^"]*"|[^;]*))re"));
    QString name;
    for (const QRegularExpressionMatch& match : parameter.globalMatch(QString::fromUtf8(header))) {
        const QString key = match.captured(1).toLower();
        const QString value = match.captured(2).remove(u'"').trimmed();
        if (key == u"filename*")
            if (const QString full = LitMakeBareFileName(DecodeExtendedValue(value));
                !full.isEmpty())
                return full;
        if (key == u"filename") name = LitMakeBareFileName(DecodeMailWords(value));
    }
    return name;
}

/// Some servers call everything a page, so that its first bytes have to be those of one, too.
bool IsPage(const LitRequest& answer, QByteArrayView beginning) {
    const QString html = QStringLiteral("text/html");
    return answer.GetHeader("Content-Type").toLower().startsWith(html.toLatin1()) &&
           QMimeDatabase().mimeTypeForData(beginning.toByteArray()).inherits(html);
}

CLitURI WithHttpScheme(const CLitURI& address) {
    if (address.GetKind() != LIT_URI_LOCAL) return address;
    return CLitURI(QStringLiteral("http://") + address.GetURL());
}

} // namespace

CLitHttpDownload::CLitHttpDownload(const CLitURI& address, const QString& localPath)
    : CLitDataTransfer(WithHttpScheme(address), localPath) {}

// Runs for each request, so that a login typed since the last one is used. What is sent is kept,
// because OnRefused has to name it as the refused one.
void CLitHttpDownload::SetUp(LitRequest& request) {
    const LitLogins& logins = LitLogins::Instance();
    m_sentLogin = logins.GetForServer(m_address);
    m_sentProxyLogin = m_proxyLogin.user.isEmpty() ? logins.GetForProxy() : m_proxyLogin;
    request.SetLogin(m_sentLogin);
    request.SetProxyLogin(m_sentProxyLogin);
    if (!m_agent.isEmpty()) request.SetText(CURLOPT_USERAGENT, m_agent);
}

LitProcessResult CLitHttpDownload::Prepare() {
    CLitDataTransfer::Prepare();
    if (m_address.GetKind() != LIT_URI_URL)
        return m_ePrepared = Fail(LitProcessResult::BAD_ADDRESS, TEXT_HTTP_NOT_ATTEMPTED,
                                  qt_error_string(EINVAL));
    if (IsCancelled()) return m_ePrepared = LitProcessResult::CANCELLED;

    // Ends at the first byte of the body.
    LitRequest request(m_address, m_proxy);
    SetUp(request);
    request.m_isCancelled = [this] { return IsCancelled(); };
    request.Set(CURLOPT_TIMEOUT_MS, long(m_nPatience));
    const CURLcode code = request.Perform();
    // The status decides and not the code, because the request is cut off at the body even when
    // all is well. With status 0 there was no answer.
    if (request.GetStatus() == 0)
        return m_ePrepared = Fail(LitProcessResult::NETWORK_ERROR, TEXT_HTTP_NOT_CONNECTED,
                                  request.DescribeError(code));
    // A refusal is no failure yet: Transfer sends its own request, and OnRefused then asks for the
    // login.
    if (request.GetStatus() != LIT_HTTP_OK) return LitProcessResult::DONE;
    ReadDescription(request);
    return m_ePrepared = CompareWithLocalFile();
}

void CLitHttpDownload::ReadDescription(const LitRequest& request) {
    // Has to come first, as IsNameElsewhere compares m_place with the address.
    m_place = request.GetFinalAddress();
    QString name = GetDispositionName(request.GetHeader("Content-Disposition"));
    if (name.isEmpty() && IsNameElsewhere()) name = LitMakeBareFileName(m_place.GetFileName());
    if (!name.isEmpty()) m_localPath = QFileInfo(m_localPath).path() + u'/' + name;
    m_nTotalSize = request.GetContentLength();
    m_nRemoteTime = request.GetFileTime();
}

bool CLitHttpDownload::IsNameElsewhere() const {
    if (!m_isReadable) return false;
    // With vrk readable and php not, php leading to vrk takes the new name, while vrk leading to
    // php keeps the old one.
    const QString here = m_address.GetExtension().toLower();
    const QString there = m_place.GetExtension().toLower();
    // One of them may be a number in a store.
    return here == there || (!m_isReadable(here) && m_isReadable(there));
}

LitProcessResult CLitHttpDownload::CompareWithLocalFile() {
    // Some file systems keep even seconds only.
    constexpr std::int64_t TIME_TOLERANCE = 1;
    m_nResumeOffset = 0;
    if (m_nTotalSize < 0 || m_nRemoteTime == 0) return LitProcessResult::DONE;
    const auto isOfThisResource = [this](const QFileInfo& file) {
        return file.isFile() &&
               std::abs(file.lastModified().toSecsSinceEpoch() - m_nRemoteTime) <= TIME_TOLERANCE;
    };
    const QFileInfo local(m_localPath);
    if (isOfThisResource(local) && local.size() == m_nTotalSize) {
        SetStatusText(TEXT_HTTP_UP_TO_DATE);
        return LitProcessResult::UP_TO_DATE;
    }
    const QFileInfo partial(GetPartialPath());
    // With 8000 bytes in total, a part of 5000 resumes at 3976, and one of 600 starts again at 0.
    // Even a complete part resumes, at 6976, as the overlap leaves something to ask for.
    if (isOfThisResource(partial) && partial.size() <= m_nTotalSize)
        m_nResumeOffset = std::max<std::int64_t>(partial.size() - RESUME_OVERLAP, 0);
    return LitProcessResult::DONE;
}

LitProcessResult CLitHttpDownload::Transfer() {
    if (m_ePrepared != LitProcessResult::DONE) return m_ePrepared;
    Show(&CLitProgressHandler::SetRow3Label, platform::text(TEXT_HTTP_RATE_LABEL));
    Show(&CLitProgressHandler::OpenAnimation);
    Show(&CLitProgressHandler::PlayAnimation);
    SetStatusText(TEXT_HTTP_ASKING);
    Show(&CLitProgressHandler::SetLine2,
         platform::text(TEXT_HTTP_FROM, {m_address.GetFileName(), m_address.GetServer()}));
    // Fetch comes back empty after a dropped range, a new login or a new look at the local file;
    // the next round sends what has changed.
    while (!IsCancelled())
        if (const std::optional<LitProcessResult> result = Fetch()) return *result;
    return LitProcessResult::CANCELLED;
}

std::optional<LitProcessResult> CLitHttpDownload::Fetch() {
    LitRequest request(m_address, m_proxy);
    SetUp(request);
    Watch(request);
    request.m_nLongestSilence = m_nPatience;
    if (m_nResumeOffset > 0)
        request.SetText(CURLOPT_RANGE, QString::number(m_nResumeOffset) + u'-');

    // The local file stays as it is until the resource really comes.
    QFile file;
    // Stays DONE while all goes well. BeginBody may make it empty, which also differs from DONE,
    // so that Fetch returns it and Transfer tries again.
    std::optional<LitProcessResult> result = LitProcessResult::DONE;
    request.m_onData = [&](QByteArrayView piece) {
        // False ends the request. The body of a refusal, such as the page that comes with 401,
        // never gets into the file.
        if (IsCancelled() || !LitCarriesResource(request.GetStatus())) return false;
        if (!file.isOpen()) {
            m_bHasMetPage = !m_bTakesPages && IsPage(request, piece);
            result = m_bHasMetPage ? Fail(LitProcessResult::NETWORK_ERROR, TEXT_HTTP_PAGE_CAME, {})
                                   : BeginBody(request, file);
        }
        if (!file.isOpen()) return false;
        // The long patience is for the first byte only; from here on the server may pause for
        // LIT_LONGEST_PAUSE at most.
        request.m_nLongestSilence = std::min(m_nPatience, LIT_LONGEST_PAUSE);
        if (file.write(piece.data(), piece.size()) != piece.size())
            result = Fail(LitProcessResult::FILE_ERROR, TEXT_HTTP_COPY_FAILED, file.errorString());
        AddBytes(piece.size());
        return result == LitProcessResult::DONE;
    };
    const CURLcode code = request.Perform();

    // A failure within the callback has also broken off the request, so its result goes before the
    // code. An open file goes to EndBody even when cancelled, because the part that came needs its
    // time for resuming.
    if (result != LitProcessResult::DONE) return result;
    if (file.isOpen()) return EndBody(request, code, file);
    if (IsCancelled()) return LitProcessResult::CANCELLED;
    if (request.GetStatus() == 0)
        return Fail(LitProcessResult::NETWORK_ERROR, TEXT_HTTP_NOT_CONNECTED,
                    request.DescribeError(code));
    if (!LitCarriesResource(request.GetStatus())) return OnRefused(request);
    // Not a byte came.
    result = BeginBody(request, file);
    return file.isOpen() ? EndBody(request, code, file) : result;
}

std::optional<LitProcessResult> CLitHttpDownload::OnRefused(const LitRequest& request) {
    const long status = request.GetStatus();
    std::optional<platform::Login> login;
    // The next request goes without a range. With offset 0 this status is a failure like others,
    // or the loop might never end.
    if (status == LIT_HTTP_BAD_RANGE && m_nResumeOffset > 0) {
        m_nResumeOffset = 0;
        return {};
    }
    if (status == LIT_HTTP_UNAUTHORIZED && m_bAskForLogin) {
        // The login is for the server that wants it, which a redirect may have changed.
        const CLitURI asking = request.GetFinalAddress();
        if (LitLogins::GetServerName(asking) != LitLogins::GetServerName(m_address)) {
            m_address = asking;
            // The former server's login must not count as refused by the new one.
            m_sentLogin = {};
        }
        login = LitLogins::Instance().AskForServer(m_address, m_sentLogin, m_nLoginsCancelled);
    } else if (status == LIT_HTTP_PROXY_UNAUTHORIZED && m_bAskForProxyLogin) {
        login = LitLogins::Instance().AskForProxy(m_sentProxyLogin, m_nLoginsCancelled);
        // SetUp prefers this login to the typed one and would send it again.
        m_proxyLogin = {};
    } else {
        return Fail(LitProcessResult::NETWORK_ERROR, TEXT_HTTP_REFUSED, QString::number(status));
    }
    // No login means that the user has cancelled, perhaps for another file from the same server;
    // the whole transfer ends.
    if (!login) {
        Cancel();
        return LitProcessResult::CANCELLED;
    }
    // Only now does the server say whether the local file is of use.
    const LitProcessResult prepared = Prepare();
    // DONE leads to another Fetch with the offset that Prepare has found; UP_TO_DATE and failures
    // end the transfer.
    return prepared == LitProcessResult::DONE ? std::nullopt : std::optional(prepared);
}

std::optional<LitProcessResult> CLitHttpDownload::BeginBody(const LitRequest& request,
                                                            QFile& file) {
    if (request.GetStatus() == LIT_HTTP_OK) {
        // A server that knows no ranges sends everything.
        m_nResumeOffset = 0;
        // The resource may have changed since Prepare, and EndBody relies on the size and time of
        // this answer.
        ReadDescription(request);
    } else if (const QByteArray range = request.GetHeader("Content-Range");
               !range.startsWith("bytes " + QByteArray::number(m_nResumeOffset) + '-') ||
               request.GetFileTime() != m_nRemoteTime) {
        // Not the continuation of what is here, which must not be resumed again.
        QFile::remove(GetPartialPath());
        // With offset 3976 the range has to begin with "bytes 3976-" and the time has to be the
        // known one, or two versions would be mixed in one file.
        return Fail(LitProcessResult::NETWORK_ERROR, TEXT_HTTP_NO_RESPONSE,
                    QString::fromLatin1(range));
    }
    const std::optional<LitProcessResult> opened = OpenForDownload(file, TEXT_HTTP_SEEK_FAILED);
    if (opened == LitProcessResult::DONE) BeginCopy(TEXT_HTTP_RETRIEVING);
    if (opened) return opened;
    // The server has lost its patience meanwhile, and another part of the file may be here.
    const LitProcessResult compared = CompareWithLocalFile();
    return compared == LitProcessResult::DONE ? std::nullopt : std::optional(compared);
}

LitProcessResult CLitHttpDownload::EndBody(const LitRequest& request, CURLcode code, QFile& file) {
    // With an offset of 3976 and a total of 8000, exactly 4024 bytes must have come. A negative
    // total is unknown and isn't checked.
    const bool isShort = m_nTotalSize >= 0 && m_nResumeOffset + m_nBytes != m_nTotalSize;
    if (!IsCancelled() && (code != CURLE_OK || isShort))
        return Fail(LitProcessResult::FILE_ERROR, TEXT_HTTP_COPY_FAILED,
                    request.DescribeError(code == CURLE_OK ? CURLE_PARTIAL_FILE : code));
    EndCopy();
    // Comes before the check for cancelling, so that a cancelled part gets the time, too;
    // CompareWithLocalFile resumes only a part that has it.
    if (m_nRemoteTime != 0)
        file.setFileTime(QDateTime::fromSecsSinceEpoch(m_nRemoteTime), QFile::FileModificationTime);
    if (IsCancelled()) return LitProcessResult::CANCELLED;
    return KeepDownload(file) ? LitProcessResult::DONE : LitProcessResult::FILE_ERROR;
}

void CLitHttpDownload::OnStatus(LitConnectionStatus status, const QString& text) {
    // In the order of the steps.
    constexpr int TEXTS[] = {10039, 10040, 10041, 10038, 10042};
    SetStatusText(TEXTS[int(status)], {text});
}
