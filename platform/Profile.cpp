#include "platform/Profile.h"

#include <QCoreApplication>

namespace platform {

RegistryKey applicationProfile() {
    return RegistryKey::currentUser()
        .subkey(QStringLiteral("Software\\Quillon Merquel\\KavroVornic"))
        .subkey(QCoreApplication::applicationName());
}

} // namespace platform
