#pragma once

#include <QStringList>

/// Runs another program without a window and waits until it ends, or for that many milliseconds;
/// -1 stands for no limit. The user is told when it can't be started. `handlesEvents` keeps the
/// windows alive meanwhile. The log is closed for that time, so that the other program can write
/// to it.
void RunCommandLine(const QString& commandLine, bool handlesEvents, int timeout);
/// The same for the program and its arguments, which are passed as they are.
void RunProgram(QStringList arguments, bool handlesEvents, int timeout);
