#include "Fennix/net/LitLogins.h"

#include "Fennix/net/LitURI.h"
#include "platform/Texts.h"

LitLogins& LitLogins::Instance() {
    static LitLogins logins;
    return logins;
}

QString LitLogins::GetServerName(const CLitURI& address) {
    return GetSchemePrefix(address.GetURL()) + address.GetHost().toLower() + u':' +
           QString::number(address.GetPort());
}

platform::Login LitLogins::GetForServer(const CLitURI& address) const {
    if (address.GetUserName().isEmpty()) return Find(GetServerName(address));
    return {address.GetUserName(), address.GetPassword()};
}

platform::Login LitLogins::GetForProxy() const { return Find({}); }

std::optional<platform::Login> LitLogins::AskForServer(const CLitURI& address) {
    constexpr int SERVER_WANTS_LOGIN = 77203;
    const QString server = GetServerName(address);
    return Ask(server, platform::text(SERVER_WANTS_LOGIN, {server}));
}

std::optional<platform::Login> LitLogins::AskForProxy() {
    constexpr int PROXY_WANTS_LOGIN = 77204;
    return Ask({}, platform::text(PROXY_WANTS_LOGIN));
}

platform::Login LitLogins::Find(const QString& server) const {
    const std::lock_guard lock(m_mutex);
    const auto known = m_logins.find(server);
    return known == m_logins.end() ? platform::Login() : known->second;
}

std::optional<platform::Login> LitLogins::Ask(const QString& server, const QString& question) {
    const std::optional<platform::Login> login = platform::askForLogin(question);
    const std::lock_guard lock(m_mutex);
    if (login)
        m_logins[server] = *login;
    else
        m_logins.erase(server);
    return login;
}
