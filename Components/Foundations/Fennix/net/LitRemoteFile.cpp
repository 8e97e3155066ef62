/*
 * Finds out whether a local or remote file exists, and makes local names and cache paths for
 * remote ones. LitFindResource sends one short request with the logins known so far and never asks
 * the user; CheckURLExists reduces its four states to yes or no. A server that has timed out
 * without an answer is remembered, and questions about it within the next minute end as UNKNOWN
 * without a request.
 */
#include "Fennix/net/LitRemoteFile.h"

#include "Fennix/net/LitHttpStatus.h"
#include "Fennix/net/LitLogins.h"
#include "Fennix/net/LitRequest.h"

#include <QCryptographicHash>

#include <chrono>
#include <map>

namespace {

/// A server that let somebody wait in vain isn't asked at once for the next file.
class SilentServers {
public:
    bool Contains(const QString& server) const {
        // Counted from the last silence, as Add overwrites the former time.
        constexpr std::chrono::minutes REST(1);
        const auto silent = m_since.find(server);
        return silent != m_since.end() && std::chrono::steady_clock::now() - silent->second < REST;
    }
    void Add(const QString& server) { m_since[server] = std::chrono::steady_clock::now(); }

private:
    std::map<QString, std::chrono::steady_clock::time_point> m_since;
};

} // namespace

LitResourceState LitFindResource(const CLitURI& address) {
    if (address.GetKind() == LIT_URI_NONE) return LitResourceState::ABSENT;
    if (address.GetKind() != LIT_URI_URL)
        return IsExistingFile(address.GetURL()) ? LitResourceState::PRESENT
                                                : LitResourceState::ABSENT;
    static SilentServers s_silent;
    const QString server = LitLogins::GetServerName(address);
    if (s_silent.Contains(server)) return LitResourceState::UNKNOWN;

    const bool isFtp = address.GetScheme() == LIT_SCHEME_FTP;
    LitRequest request(address);
    request.Set(CURLOPT_TIMEOUT_MS, long(LIT_SERVER_PATIENCE));
    request.SetLogin(LitLogins::Instance().GetForServer(address));
    if (isFtp) {
        // Asks for no content; success of the request alone shows that the file is there.
        request.Set(CURLOPT_NOBODY, 1L);
        request.m_onData = [](QByteArrayView) { return true; };
    } else {
        // Not every server knows HEAD: the request ends at the first byte of the body.
        request.SetProxyLogin(LitLogins::Instance().GetForProxy());
    }
    const CURLcode code = request.Perform();
    const long status = request.GetStatus();
    // Only complete silence counts. A server that has sent a status before the time ran out is
    // judged by that status below.
    if (code == CURLE_OPERATION_TIMEDOUT && status == 0) {
        s_silent.Add(server);
        return LitResourceState::UNKNOWN;
    }
    if (isFtp ? code == CURLE_LOGIN_DENIED
              : status == LIT_HTTP_UNAUTHORIZED || status == LIT_HTTP_PROXY_UNAUTHORIZED)
        return LitResourceState::LOCKED;
    const bool isThere = isFtp ? code == CURLE_OK : LitCarriesResource(status);
    return isThere ? LitResourceState::PRESENT : LitResourceState::ABSENT;
}

bool CheckURLExists(const CLitURI& address, LitLockedResource locked) {
    const LitResourceState state = LitFindResource(address);
    // UNKNOWN counts as absent, and LOCKED as present only if the caller wants it so.
    return state == LitResourceState::PRESENT ||
           (state == LitResourceState::LOCKED && locked == LitLockedResource::PRESENT);
}

bool CheckURLExists(const QString& text) { return CheckURLExists(CLitURI(text)); }

QString LitMakeBareFileName(const QString& name) {
    // Both kinds of slash separate folders: a/b\c.vrk gives c.vrk. Without any, both searches give
    // -1 and the name is taken from 0, that is, whole.
    QString bare = name.mid(std::max(name.lastIndexOf(u'/'), name.lastIndexOf(u'\\')) + 1);
    bare.removeIf([](QChar c) { return c < u' ' || c == u'"'; });
    bare = bare.trimmed();
    // These two would name a folder instead of a file.
    return bare == u"." || bare == u".." ? QString() : bare;
}

QString LitGetLocalName(const CLitURI& address) {
    const QString name = LitMakeBareFileName(address.GetFileName());
    return name.isEmpty() ? QStringLiteral("vrk") : name;
}

QString LitGetCachePath(const QString& cacheFolder, const CLitURI& address) {
    constexpr int DIGITS = 24;
    // A query may choose among files of one name.
    const QString place = address.GetUserName() + u'@' + LitLogins::GetServerName(address) +
                          address.GetPathFolder(true) + u'?' + address.GetEscapedQuery();
    // The hash goes into the folder and not into the file name, which stays readable. Equal names
    // from different servers, folders, users or queries thus get different folders, while the same
    // address leads to the same path each time.
    const QByteArray hash = QCryptographicHash::hash(place.toUtf8(), QCryptographicHash::Sha256);
    return cacheFolder + u'/' + QString::fromLatin1(hash.toHex().left(DIGITS)) + u'/' +
           LitGetLocalName(address);
}
