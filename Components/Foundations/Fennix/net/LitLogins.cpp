/*
 * Keeps the logins that the user types, by server and for the proxy, and asks for new ones. Ask is
 * the common path: it notes the refused login, waits its turn at m_asking, and puts the question
 * only if nobody has got an answer meanwhile. m_mutex is released while the question is open, so
 * that lookups go on. Nobody may wait for m_asking while holding m_mutex, or two threads could
 * block each other.
 */
#include "Fennix/net/LitLogins.h"

#include "Fennix/net/LitURI.h"
#include "platform/Texts.h"

#include <algorithm>

static bool IsSame(const platform::Login& a, const platform::Login& b) {
    return a.user == b.user && a.password == b.password;
}

static bool IsAmong(const platform::Login& login, const std::vector<platform::Login>& logins) {
    return std::ranges::any_of(
        logins, [&login](const platform::Login& other) { return IsSame(login, other); });
}

LitLogins& LitLogins::Instance() {
    static LitLogins logins;
    return logins;
}

QString LitLogins::GetServerName(const CLitURI& address) {
    return GetSchemePrefix(address.GetURL()) + address.GetHost().toLower() + u':' +
           QString::number(address.GetPort());
}

platform::Login LitLogins::GetForServer(const CLitURI& address) const {
    const platform::Login own{address.GetUserName(), address.GetPassword()};
    const std::lock_guard lock(m_mutex);
    const auto known = m_servers.find(GetServerName(address));
    if (known == m_servers.end() || known->second.m_typed.user.isEmpty()) return own;
    // The address's own login goes first until it is refused. When none was typed, it is returned
    // even if refused.
    const bool isUseless = own.user.isEmpty() || IsAmong(own, known->second.m_refused);
    return isUseless ? known->second.m_typed : own;
}

platform::Login LitLogins::GetForProxy() const {
    const std::lock_guard lock(m_mutex);
    const auto known = m_servers.find(QString());
    return known == m_servers.end() ? platform::Login() : known->second.m_typed;
}

int LitLogins::CountCancelled() const {
    const std::lock_guard lock(m_mutex);
    return m_nCancelled;
}

std::optional<platform::Login> LitLogins::AskForServer(const CLitURI& address,
                                                       const platform::Login& refused,
                                                       int cancelled, const QString& reply) {
    constexpr int SERVER_WANTS_LOGIN = 77203;
    const QString server = GetServerName(address);
    const QString question = platform::text(SERVER_WANTS_LOGIN, {server});
    return Ask(server, reply.isEmpty() ? question : question + u'\n' + reply, refused, cancelled);
}

std::optional<platform::Login> LitLogins::AskForProxy(const platform::Login& refused,
                                                      int cancelled) {
    constexpr int PROXY_WANTS_LOGIN = 77204;
    return Ask({}, platform::text(PROXY_WANTS_LOGIN), refused, cancelled);
}

std::optional<platform::Login> LitLogins::Ask(const QString& server, const QString& question,
                                              const platform::Login& refused, int cancelled) {
    std::unique_lock lock(m_mutex);
    // The reference outlives the unlocking below, because a std::map doesn't move its entries and
    // nothing here erases one.
    Known& known = m_servers[server];
    if (!IsAmong(refused, known.m_refused)) known.m_refused.push_back(refused);
    lock.unlock();

    const std::lock_guard asking(m_asking);
    lock.lock();
    // Somebody else's answer, typed while this thread waited. If it is the refused one itself, the
    // user has to be asked again.
    if (!known.m_typed.user.isEmpty() && !IsSame(known.m_typed, refused)) return known.m_typed;
    // A transfer created at count 2 gets nothing once a cancelled question for this server has
    // raised the count to 3. One created later brings 3 and asks again.
    if (known.m_nCancelled > cancelled) return {};
    lock.unlock();
    const std::optional<platform::Login> login = platform::askForLogin(question);
    lock.lock();
    if (!login) known.m_nCancelled = ++m_nCancelled;
    // Cancelling also forgets the login typed before.
    known.m_typed = login.value_or(platform::Login());
    return login;
}
