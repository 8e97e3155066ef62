/*
 * Builds the registry key under the current user from a fixed path and the application's name, and
 * keeps a title that, while empty, gives way to the application's display name.
 */
#include "platform/Profile.h"

#include <QGuiApplication>

namespace platform {
namespace {

QString& ownTitle() {
    static QString title;
    return title;
}

} // namespace

RegistryKey applicationProfile() {
    return RegistryKey::currentUser()
        .subkey(QStringLiteral("Software\\Quillon Merquel\\KavroVornic"))
        .subkey(QCoreApplication::applicationName());
}

QString programTitle() {
    return ownTitle().isEmpty() ? QGuiApplication::applicationDisplayName() : ownTitle();
}

void setProgramTitle(const QString& title) { ownTitle() = title; }

} // namespace platform
