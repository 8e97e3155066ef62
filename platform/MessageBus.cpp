#include "platform/MessageBus.h"

#include <QCoreApplication>

#include <QtDBus/QDBusConnection>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

constexpr const char* ADDRESS = "DBUS_SESSION_BUS_ADDRESS";

/// Where the toolkit looks before it starts one.
bool isThereMessageBus() {
    if (!qEnvironmentVariableIsEmpty(ADDRESS)) return true;
    const QByteArray path = qgetenv("XDG_RUNTIME_DIR") + "/bus";
    struct stat bus = {};
    return stat(path.constData(), &bus) == 0 && S_ISSOCK(bus.st_mode) && bus.st_uid == getuid();
}

} // namespace

NoNewMessageBus::NoNewMessageBus() : m_isNeeded(!isThereMessageBus()) {
    if (m_isNeeded) qputenv(ADDRESS, "disabled:");
}

NoNewMessageBus::~NoNewMessageBus() {
    if (!m_isNeeded) return;
    // The toolkit looks once, and keeps the answer. Programs that this one starts may have a bus.
    if (QCoreApplication::instance()) QDBusConnection::sessionBus();
    qunsetenv(ADDRESS);
}

} // namespace platform
