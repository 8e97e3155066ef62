#pragma once

#include <QStringList>

#include <functional>

class QWidget;

/// Windows tested as a person meets them: real keys and clicks, sent through the X server.

/// Runs the event loop until the condition holds; false after a minute.
bool waitFor(const std::function<bool()>& condition);

/// Runs the event loop for that long.
void runEvents(int milliseconds = 50);

/// Shows the window and waits until it has the focus.
bool showActive(QWidget& window);

/// Actions in turn: "at 10,20" moves the pointer to a place in the window, everything else is a
/// command of xdotool, such as "click 1", "mousedown 1", "key ctrl+z" or "type abc". All of it
/// waits for the program when this returns, and arrives when the event loop runs.
bool sendInput(const QWidget& window, const QStringList& actions);

/// The commands of xdotool that these actions are.
QStringList toCommands(const QWidget& window, const QStringList& actions);

/// Sends commands of xdotool without running the event loop, from any thread.
bool sendCommands(const QStringList& commands);

/// Sends commands of xdotool and returns when the program has handled the input.
bool sendAndHandle(const QStringList& commands);

/// Returns when the window manager has done so often what was waiting for it. Doesn't run the event
/// loop, and may be called from any thread.
bool waitForWindowManager(int rounds);
