#pragma once

#include <QStringList>

#include <functional>

/// From now on the first crash leaves an error log and a minidump in the user's folder, has the
/// user told, and then ends the process by its signal. A further call takes over the settings as
/// they are then. Does nothing in builds with sanitizers, which report better.
///
/// A stack overflow is reported only for the thread that calls it.
void InstallCrashReporter();

/// Saves what it can of unsaved work after a crash, on the calling thread, and returns the file, if
/// any, which the message names. It may crash itself; after half a minute nobody waits for it any
/// more.
void SetCrashRescue(std::function<QString()> rescue);

/// A crashed program can't show a window: it starts itself afresh with arguments for which this
/// shows the message. False, and nothing happens, for any other arguments.
bool ShowCrashMessage(const QStringList& arguments);
