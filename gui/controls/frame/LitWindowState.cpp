#include "gui/controls/frame/LitWindowState.h"

#include "platform/Profile.h"

#include <QWidget>

namespace {

constexpr QLatin1String WINDOW_PLACEMENT("WindowPlacement");

} // namespace

platform::RegistryKey GetWindowStateKey(const QString& name) {
    return platform::applicationProfile()
        .subkey(QStringLiteral("GuiSettings\\Window"))
        .subkey(name);
}

void SaveWindowPlacement(const QWidget& window, const QString& name) {
    GetWindowStateKey(name).setValue(WINDOW_PLACEMENT, window.saveGeometry());
}

void RestoreWindowPlacement(QWidget& window, const QString& name) {
    if (const auto value = GetWindowStateKey(name).value(WINDOW_PLACEMENT))
        window.restoreGeometry(value->bytes().value_or(QByteArray()));
}
