#pragma once

#include "Fennix/net/LitDataTransfer.h"

#include <functional>

/// Copies an HTTP or HTTPS resource into a local file. The file gets the resource's time, by which
/// a later download knows that it is up to date. After a cancelled one that time is on the part
/// that came, which is then resumed.
class CLitHttpDownload : public CLitDataTransfer {
public:
    /// An address without a scheme is one of HTTP.
    CLitHttpDownload(const CLitURI& address, const QString& localPath);

    /// Asks the server about the resource.
    LitProcessResult Prepare() override;

    /// Empty: the application's name.
    QString m_agent;
    /// Without a user name, the one that the user has typed before.
    platform::Login m_proxyLogin;
    /// Whether the user is asked when the login is missing or refused.
    bool m_bAskForLogin = true;
    bool m_bAskForProxyLogin = true;
    /// How long the server may take to say anything of the resource, which it may have to make
    /// first, in milliseconds. Not everybody who waits can cancel.
    int m_nPatience = 5 * 60 * 1000;
    /// Which extensions its user can read, in lower case. With it, the local file gets the name
    /// that the resource has where redirects lead, unless that one hides of which kind it is.
    /// Called from any thread.
    std::function<bool(const QString& extension)> m_isReadable;
    /// False: a web page that comes in place of the file, such as one to sign on, is a failure, and
    /// a former copy stays.
    bool m_bTakesPages = true;
    /// Whether that has happened.
    bool HasMetPage() const { return m_bHasMetPage; }

protected:
    LitProcessResult Transfer() override;
    void OnStatus(LitConnectionStatus status, const QString& text) override;

private:
    void SetUp(LitRequest& request);
    /// Takes name, size and time from an answer that carries the whole resource.
    void ReadDescription(const LitRequest& request);
    /// Whether the resource has its name where redirects have led.
    bool IsNameElsewhere() const;
    LitProcessResult CompareWithLocalFile();
    /// One request; nothing when it is to be sent again.
    std::optional<LitProcessResult> Fetch();
    std::optional<LitProcessResult> OnRefused(const LitRequest& request);
    std::optional<LitProcessResult> BeginBody(const LitRequest& request, QFile& file);
    LitProcessResult EndBody(const LitRequest& request, CURLcode code, QFile& file);

    LitProcessResult m_ePrepared = LitProcessResult::DONE;
    bool m_bHasMetPage = false;
    // Seconds since 1970; 0 when unknown.
    std::int64_t m_nRemoteTime = 0;
    // As they were sent last.
    platform::Login m_sentLogin;
    platform::Login m_sentProxyLogin;
};
