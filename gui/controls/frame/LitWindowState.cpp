/*
 * Stores the geometry of a window under a registry key for its name and restores it, cut to the
 * present screen.
 */
#include "gui/controls/frame/LitWindowState.h"

#include "platform/Profile.h"

#include <QScreen>
#include <QWidget>

namespace {

constexpr QLatin1String WINDOW_PLACEMENT("WindowPlacement");
// With 1080 pixels of height available, a restored window gets at most 1040.
constexpr int TITLE_BAR = 40; // at most, with the frame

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
    const auto value = GetWindowStateKey(name).value(WINDOW_PLACEMENT);
    // A value without bytes becomes an empty array, which restoreGeometry refuses, so the window
    // stays as it is.
    if (!value || !window.restoreGeometry(value->bytes().value_or(QByteArray()))) return;
    // The screen may have been larger then.
    window.resize(window.size().boundedTo(window.screen()->availableSize() - QSize(0, TITLE_BAR)));
}
