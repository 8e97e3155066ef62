#pragma once

#include "Fennix/net/LitURI.h"
#include "platform/Curl.h"
#include "platform/Prompts.h"

#include <QByteArrayView>
#include <QElapsedTimer>

#include <functional>
#include <limits>

/// How long a server may stay silent where nobody can cancel, in milliseconds.
inline constexpr int LIT_SERVER_PATIENCE = 15000;
/// How long nothing may come in the middle of a file, in milliseconds. A connection that is lost
/// isn't always closed.
inline constexpr int LIT_LONGEST_PAUSE = 60000;

/// Steps of a connection, each told with a host name or an address.
enum class LitConnectionStatus { RESOLVING, RESOLVED, CONNECTING, CONNECTED, REDIRECTED };

/// How a server is reached.
struct LitProxyChoice {
    enum Access {
        /// By the environment's http_proxy, https_proxy, ftp_proxy and no_proxy.
        PRECONFIGURED,
        DIRECT,
        THROUGH_PROXY
    };
    Access m_eAccess = PRECONFIGURED;
    QString m_proxy;
};

/// One request to an HTTP, HTTPS or FTP server. Certificates are always verified; redirects lead
/// only to HTTP and HTTPS, and the login doesn't follow them to another host.
class LitRequest {
public:
    explicit LitRequest(const CLitURI& address, const LitProxyChoice& proxy = {});
    ~LitRequest();
    LitRequest(const LitRequest&) = delete;
    LitRequest& operator=(const LitRequest&) = delete;

    template <class Value>
    void Set(CURLoption option, Value value) {
        if (m_pHandle) m_pCurl->setOption(m_pHandle, option, value);
    }
    void SetText(CURLoption option, const QString& text) { Set(option, text.toUtf8().constData()); }
    /// An empty user name sends none.
    /// @{
    void SetLogin(const platform::Login& login);
    void SetProxyLogin(const platform::Login& login);
    /// @}

    /// Blocks until the request is over. It may be performed again.
    CURLcode Perform();

    /// The answer so far; also from within the callbacks
    /// @{
    /// The HTTP status, a proxy's if that refused the tunnel; the last FTP reply code.
    long GetStatus() const;
    /// Bytes that this answer carries; -1 when the server didn't say.
    std::int64_t GetContentLength() const;
    /// Seconds since 1970; 0 when the server didn't say.
    std::int64_t GetFileTime() const;
    QByteArray GetHeader(const char* name) const;
    /// Where redirects have led; without any, the address as it was given.
    CLitURI GetFinalAddress() const;
    /// The last line that an FTP server sent.
    const QString& GetLastReply() const { return m_lastReply; }
    QString DescribeError(CURLcode code) const;
    /// @}

    /// Gets the body piece by piece; false ends the request with CURLE_WRITE_ERROR, as does the
    /// first piece when there is no such function.
    std::function<bool(QByteArrayView)> m_onData;
    /// Fills the buffer of an upload and returns the bytes, 0 at the end, -1 on failure.
    std::function<qint64(char* buffer, qint64 size)> m_onUpload;
    /// Asked at least once a second; true ends the request.
    std::function<bool()> m_isCancelled;
    std::function<void(LitConnectionStatus, const QString&)> m_onStatus;
    /// After how many milliseconds without a byte from the server the request ends with
    /// CURLE_OPERATION_TIMEDOUT. The callbacks may change it.
    qint64 m_nLongestSilence = std::numeric_limits<qint64>::max();

private:
    template <class Value>
    Value GetInfo(CURLINFO info, Value otherwise) const;
    void InstallDataCallbacks();
    void InstallStatusCallbacks();
    void OnHeaderLine(QByteArrayView line);
    void Report(LitConnectionStatus status, const QString& text) const;
    bool IsLost() const { return m_silence.hasExpired(m_nLongestSilence); }

    // Both null when the library isn't installed.
    const platform::Curl* const m_pCurl;
    CURL* const m_pHandle;
    const CLitURI m_address;
    const LitProxyChoice m_proxy;
    QString m_lastReply;
    /// Since the last byte.
    QElapsedTimer m_silence;
    char m_error[CURL_ERROR_SIZE] = {};
};
