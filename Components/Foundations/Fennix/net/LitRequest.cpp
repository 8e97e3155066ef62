/*
 * Runs one transfer through libcurl, which is reached by platform::Curl. The constructor turns the
 * address and the proxy choice into options and ties C callbacks to the object; Perform then
 * blocks while these callbacks pass data and status to the owner's functions and watch for a
 * cancel or a silent server. Afterwards the getters read the answer from the same handle. Bytes
 * that come from the server restart m_silence, and the progress callback compares it with the
 * owner's limit. The owner's functions and logins have to be set before Perform, which uses them
 * while it runs.
 */
#include "Fennix/net/LitRequest.h"

#include "Fennix/net/LitLogins.h"
#include "Fennix/net/LitURLEncode.h"

#include <QCoreApplication>
#include <QUrl>

#include <netdb.h>

namespace {

// The library reads numeric options as long, so the constants have that type.
constexpr long PIECE_SIZE = 64 * 1024;
constexpr long MAX_REDIRECTS = 20;

/// As it goes over the wire, without the login.
QByteArray EncodeAddress(const CLitURI& address) {
    // '%' isn't among the characters left alone, so one in the decoded path goes out as "%25".
    const QByteArray path = QUrl::toPercentEncoding(address.GetPath(), "/!$&'()*+,=:@;");
    QByteArray url = GetSchemePrefix(address.GetURL()).toUtf8() + address.GetHost().toUtf8() + ':' +
                     QByteArray::number(address.GetPort()) +
                     LitRestoreSlashes(QString::fromLatin1(path)).toLatin1();
    if (address.GetEscapedQuery().isEmpty()) return url;
    // The escapes that it has stay as they are.
    QByteArrayList pieces;
    // Splitting at '%' keeps the escapes from being encoded twice: "a%20b c" gives "a" and "20b
    // c", which becomes "20b%20c", joined "a%20b%20c". Encoded whole, "%20" would turn into
    // "%2520".
    for (const QString& piece : address.GetEscapedQuery().split(u'%'))
        pieces << QUrl::toPercentEncoding(piece, "/!$&'()*+,=:@;?[]");
    return url + '?' + pieces.join('%');
}

/// The proxy that the library takes from the environment.
QString FindConfiguredProxy(const CLitURI& address) {
    const QByteArray scheme = GetSchemePrefix(address.GetURL()).section(u':', 0, 0).toLatin1();
    QByteArrayList names{scheme.toLower() + "_proxy"};
    // The library doesn't go by HTTP_PROXY, which on web servers a visitor may set.
    if (scheme.toLower() != "http") names << scheme.toUpper() + "_PROXY";
    // The first variable with a value wins; for https the order is https_proxy, HTTPS_PROXY,
    // all_proxy, ALL_PROXY. It has to match the library's own order, or SetProxyLogin would switch
    // to another proxy.
    for (const QByteArray& name : names << "all_proxy"
                                        << "ALL_PROXY")
        if (const QString proxy = qEnvironmentVariable(name.constData()); !proxy.isEmpty())
            return proxy;
    return {};
}

LitRequest& RequestOf(void* request) { return *static_cast<LitRequest*>(request); }

} // namespace

// m_pCurl has to be declared before m_pHandle, whose initializer uses it. Without a handle Set
// does nothing and Perform answers CURLE_FAILED_INIT. The library copies text options, so
// temporaries will do, but it keeps the pointers to m_error and to this object, which therefore
// must not move.
LitRequest::LitRequest(const CLitURI& address, const LitProxyChoice& proxy)
    : m_pCurl(platform::Curl::instance()),
      m_pHandle(m_pCurl ? m_pCurl->init() : nullptr),
      m_address(address),
      m_proxy(proxy) {
    Set(CURLOPT_URL, EncodeAddress(address).constData());
    Set(CURLOPT_PROTOCOLS_STR, "http,https,ftp");
    Set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    Set(CURLOPT_MAXREDIRS, MAX_REDIRECTS);
    // Servers with a sign-on or a load balancer redirect until their cookie comes back. No file is
    // read or written.
    Set(CURLOPT_COOKIEFILE, "");
    // Keeps the library from using signals for its timeouts, which would disturb other threads.
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_ERRORBUFFER, m_error);
    Set(CURLOPT_BUFFERSIZE, PIECE_SIZE);
    Set(CURLOPT_CONNECTTIMEOUT_MS, long(LIT_SERVER_PATIENCE));
    // The password waits until the server has said how it wants it.
    Set(CURLOPT_HTTPAUTH, CURLAUTH_ANY);
    Set(CURLOPT_PROXYAUTH, CURLAUTH_ANY);
    SetText(CURLOPT_USERAGENT, QCoreApplication::applicationName());
    SetLogin({address.GetUserName(), address.GetPassword()});
    // Other programs go by this variable; the library doesn't.
    if (const QByteArray trusted = qgetenv("SSL_CERT_FILE"); !trusted.isEmpty()) {
        Set(CURLOPT_CAINFO, trusted.constData());
        Set(CURLOPT_PROXY_CAINFO, trusted.constData());
    }
    if (proxy.m_eAccess == LitProxyChoice::DIRECT) Set(CURLOPT_PROXY, "");
    if (proxy.m_eAccess == LitProxyChoice::THROUGH_PROXY) {
        SetText(CURLOPT_PROXY, proxy.m_proxy);
        Set(CURLOPT_NOPROXY, "");
    }
    InstallDataCallbacks();
    InstallStatusCallbacks();
}

// The cleanup may still run the installed callbacks, so it belongs in this body, while
// m_lastReply, m_silence and m_error exist.
LitRequest::~LitRequest() {
    // Saying goodbye to an FTP server must not reach the owner, who may be half gone.
    m_isCancelled = [] { return true; };
    m_onStatus = nullptr;
    if (m_pHandle) m_pCurl->cleanup(m_pHandle);
}

void LitRequest::InstallDataCallbacks() {
    for (const CURLoption owner :
         {CURLOPT_WRITEDATA, CURLOPT_READDATA, CURLOPT_HEADERDATA, CURLOPT_XFERINFODATA})
        Set(owner, this);
    // Naming the type turns the lambda into the plain function pointer that the library expects; a
    // deduced Value would be the closure's own type.
    Set<curl_write_callback>(CURLOPT_WRITEFUNCTION,
                             [](char* data, size_t, size_t size, void* request) -> size_t {
                                 const auto& receive = RequestOf(request).m_onData;
                                 const bool goesOn = receive && receive({data, qsizetype(size)});
                                 // Restarted after the receiver is done, so that its own time, say
                                 // for a slow disk, doesn't count as the server's silence.
                                 RequestOf(request).m_silence.start();
                                 return goesOn ? size : 0;
                             });
    Set<curl_read_callback>(CURLOPT_READFUNCTION,
                            [](char* data, size_t, size_t size, void* request) -> size_t {
                                const auto& fill = RequestOf(request).m_onUpload;
                                // Without a function the upload ends at once. Sent bytes don't
                                // restart m_silence, which measures what the server sends.
                                const qint64 count = fill ? fill(data, qint64(size)) : 0;
                                return count < 0 ? CURL_READFUNC_ABORT : size_t(count);
                            });
    Set<curl_write_callback>(CURLOPT_HEADERFUNCTION,
                             [](char* data, size_t, size_t size, void* request) {
                                 RequestOf(request).OnHeaderLine({data, qsizetype(size)});
                                 RequestOf(request).m_silence.start();
                                 return size;
                             });
    // The progress callback runs only while this is 0. The library also calls it when no data
    // moves, which makes it the place to notice a cancel or a lost connection.
    Set(CURLOPT_NOPROGRESS, 0L);
    Set<curl_xferinfo_callback>(CURLOPT_XFERINFOFUNCTION, [](void* request, curl_off_t, curl_off_t,
                                                             curl_off_t, curl_off_t) {
        const auto& isCancelled = RequestOf(request).m_isCancelled;
        return int((isCancelled && isCancelled()) || RequestOf(request).IsLost());
    });
}

void LitRequest::InstallStatusCallbacks() {
    for (const CURLoption owner :
         {CURLOPT_RESOLVER_START_DATA, CURLOPT_OPENSOCKETDATA, CURLOPT_PREREQDATA})
        Set(owner, this);
    Set<curl_resolver_start_callback>(
        CURLOPT_RESOLVER_START_FUNCTION, [](void*, void*, void* request) {
            RequestOf(request).Report(LitConnectionStatus::RESOLVING,
                                      RequestOf(request).m_address.GetHost());
            return 0;
        });
    Set<curl_opensocket_callback>(CURLOPT_OPENSOCKETFUNCTION, [](void* request, curlsocktype,
                                                                 curl_sockaddr* peer) {
        char number[NI_MAXHOST] = {};
        getnameinfo(&peer->addr, peer->addrlen, number, sizeof number, nullptr, 0, NI_NUMERICHOST);
        RequestOf(request).Report(LitConnectionStatus::RESOLVED, QString::fromLatin1(number));
        RequestOf(request).Report(LitConnectionStatus::CONNECTING, QString::fromLatin1(number));
        // The callback replaces the library's own opening of the socket. It runs for each address
        // that is tried, so the two reports above may repeat. SOCK_CLOEXEC keeps the socket from
        // programs that are started meanwhile.
        return socket(peer->family, peer->socktype | SOCK_CLOEXEC, peer->protocol);
    });
    Set<curl_prereq_callback>(
        CURLOPT_PREREQFUNCTION, [](void* request, char* number, char*, int, int) {
            RequestOf(request).Report(LitConnectionStatus::CONNECTED, QString::fromLatin1(number));
            return CURL_PREREQFUNC_OK;
        });
}

void LitRequest::OnHeaderLine(QByteArrayView line) {
    const QString text = QString::fromUtf8(line).trimmed();
    // FTP replies begin with their code, as in "226 Done"; an HTTP status line begins with "HTTP/"
    // and is passed over.
    if (!text.isEmpty() && text[0].isDigit()) m_lastReply = text;
    if (text.startsWith(u"Location:", Qt::CaseInsensitive))
        Report(LitConnectionStatus::REDIRECTED, HidePasswords(text.section(u':', 1).trimmed()));
}

void LitRequest::Report(LitConnectionStatus status, const QString& text) const {
    if (m_onStatus) m_onStatus(status, text);
}

void LitRequest::SetLogin(const platform::Login& login) {
    if (login.user.isEmpty()) return;
    SetText(CURLOPT_USERNAME, login.user);
    SetText(CURLOPT_PASSWORD, login.password);
}

void LitRequest::SetProxyLogin(const platform::Login& login) {
    if (login.user.isEmpty()) return;
    // One in the proxy's address would be sent instead.
    const QString proxy = m_proxy.m_eAccess == LitProxyChoice::PRECONFIGURED
                              ? FindConfiguredProxy(m_address)
                              : m_proxy.m_proxy;
    if (const qsizetype host = proxy.lastIndexOf(u'@') + 1)
        SetText(CURLOPT_PROXY, GetSchemePrefix(proxy) + proxy.mid(host));
    SetText(CURLOPT_PROXYUSERNAME, login.user);
    SetText(CURLOPT_PROXYPASSWORD, login.password);
}

CURLcode LitRequest::Perform() {
    if (!m_pHandle) return CURLE_FAILED_INIT;
    m_silence.start();
    const CURLcode code = m_pCurl->perform(m_pHandle);
    // A cancel and a silent server both end in the same code; the timer tells them apart. Clearing
    // m_error lets DescribeError fall back to the library's text for a timeout.
    if (code != CURLE_ABORTED_BY_CALLBACK || !IsLost()) return code;
    m_error[0] = 0;
    return CURLE_OPERATION_TIMEDOUT;
}

// Value has to be the very type that the library writes for this info, such as long, curl_off_t or
// a char pointer; another one would corrupt memory or give a wrong number.
template <class Value>
Value LitRequest::GetInfo(CURLINFO info, Value otherwise) const {
    Value value = otherwise;
    return m_pHandle && m_pCurl->getInfo(m_pHandle, info, &value) == CURLE_OK ? value : otherwise;
}

long LitRequest::GetStatus() const {
    constexpr long FIRST_REFUSAL = 300;
    // Stays 0 without a tunnel. A proxy that answers 407 is reported as 407; after its 200 the
    // server's own status counts.
    const long tunnel = GetInfo(CURLINFO_HTTP_CONNECTCODE, 0L);
    return tunnel >= FIRST_REFUSAL ? tunnel : GetInfo(CURLINFO_RESPONSE_CODE, 0L);
}

std::int64_t LitRequest::GetContentLength() const {
    return GetInfo<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, -1);
}

std::int64_t LitRequest::GetFileTime() const {
    const QByteArray date = GetHeader("Last-Modified");
    // An empty date also covers a missing library, so m_pCurl isn't null when it parses. An
    // unreadable date gives -1, raised to 0.
    return date.isEmpty() ? 0 : std::max<std::int64_t>(m_pCurl->parseDate(date, nullptr), 0);
}

QByteArray LitRequest::GetHeader(const char* name) const {
    constexpr int LAST_REQUEST = -1;
    curl_header* header = nullptr;
    if (!m_pHandle ||
        m_pCurl->header(m_pHandle, name, 0, CURLH_HEADER, LAST_REQUEST, &header) != CURLHE_OK)
        return {};
    // Copied into the array here, because the library's header is valid only until the handle is
    // used again.
    return header->value;
}

CLitURI LitRequest::GetFinalAddress() const {
    if (GetInfo(CURLINFO_REDIRECT_COUNT, 0L) == 0) return m_address;
    const QString text = QString::fromUtf8(GetInfo<const char*>(CURLINFO_EFFECTIVE_URL, nullptr));
    const CLitURI place(text);
    // The library leaves the login out. What lies beside the resource needs it, too.
    if (m_address.GetUserName().isEmpty() ||
        LitLogins::GetServerName(place) != LitLogins::GetServerName(m_address))
        return place;
    const QString scheme = GetSchemePrefix(text);
    // Encoded, so that a password such as "p@s:s" isn't split at its own marks when CLitURI reads
    // the text.
    return CLitURI(scheme + QUrl::toPercentEncoding(m_address.GetUserName()) + u':' +
                   QUrl::toPercentEncoding(m_address.GetPassword()) + u'@' +
                   text.mid(scheme.size()));
}

QString LitRequest::DescribeError(CURLcode code) const {
    if (!m_pCurl) return QString::number(code);
    return HidePasswords(QString::fromUtf8(m_error[0] ? m_error : m_pCurl->describe(code)));
}
