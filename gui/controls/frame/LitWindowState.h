#pragma once

#include "platform/Registry.h"

class QWidget;

/// Where the window of that name keeps what it remembers; for an empty name the key of all windows.
platform::RegistryKey GetWindowStateKey(const QString& name);

void SaveWindowPlacement(const QWidget& window, const QString& name);
/// Leaves a window alone of which nothing is stored.
void RestoreWindowPlacement(QWidget& window, const QString& name);
