#pragma once

#include "platform/Prompts.h"

#include <map>
#include <mutex>
#include <vector>

class CLitURI;

/// The logins that the user has typed, so that the next file from the same server needs no
/// question. They stay in memory only. From any thread.
class LitLogins {
public:
    static LitLogins& Instance();

    /// The one in the address, unless the server has refused it, else the one typed for its server;
    /// may be empty.
    platform::Login GetForServer(const CLitURI& address) const;
    platform::Login GetForProxy() const;
    /// How often the user has cancelled so far. A transfer notes it when it is created, and passes
    /// it when it asks.
    int CountCancelled() const;
    /// What to send instead of the refused login, which may be empty. The user is asked once for
    /// all who come meanwhile; nothing when he has cancelled since that count. These keep the
    /// answer. What the server said of the login is shown with the question.
    /// @{
    std::optional<platform::Login> AskForServer(const CLitURI& address,
                                                const platform::Login& refused, int cancelled,
                                                const QString& reply = {});
    std::optional<platform::Login> AskForProxy(const platform::Login& refused, int cancelled);
    /// @}

    /// Scheme, host and port: "https://host:443".
    static QString GetServerName(const CLitURI& address);

private:
    struct Known {
        /// Empty when none was typed.
        platform::Login m_typed;
        std::vector<platform::Login> m_refused;
        /// That count after the last time that it was for this one.
        int m_nCancelled = 0;
    };

    std::optional<platform::Login> Ask(const QString& server, const QString& question,
                                       const platform::Login& refused, int cancelled);

    // Held while the user is asked, before the other.
    std::mutex m_asking;
    // Guards what follows.
    mutable std::mutex m_mutex;
    // By server name; the proxy under the empty one.
    std::map<QString, Known> m_servers;
    int m_nCancelled = 0;
};
