#pragma once

#include "platform/Prompts.h"

#include <map>
#include <mutex>

class CLitURI;

/// The logins that the user has typed, so that the next file from the same server needs no
/// question. They stay in memory only. From any thread.
class LitLogins {
public:
    static LitLogins& Instance();

    /// The one in the address, else the one typed for its server; may be empty.
    platform::Login GetForServer(const CLitURI& address) const;
    platform::Login GetForProxy() const;
    /// These keep the answer. Nothing when the user cancelled.
    /// @{
    std::optional<platform::Login> AskForServer(const CLitURI& address);
    std::optional<platform::Login> AskForProxy();
    /// @}

    /// Scheme, host and port: "https://host:443".
    static QString GetServerName(const CLitURI& address);

private:
    platform::Login Find(const QString& server) const;
    std::optional<platform::Login> Ask(const QString& server, const QString& question);

    // Guards m_logins.
    mutable std::mutex m_mutex;
    // By server name; the proxy's under the empty one.
    std::map<QString, platform::Login> m_logins;
};
