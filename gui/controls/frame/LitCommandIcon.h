#pragma once

#include <QIcon>

/// The command's picture, `resources/icons/<command>.svg`; null when it has none. Sharp at every
/// size and on every screen; lines follow the colour of the window's text, so that dark themes work
/// too. A dimmed one looks disabled where it isn't.
QIcon GetCommandIcon(int command, bool dimmed = false);
/// The same for `resources/icons/<name>.svg`, which may lie in a sub-folder: "tree/part".
QIcon GetNamedIcon(const QString& name, bool dimmed = false);
