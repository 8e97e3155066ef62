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
/// command of xdotool, such as "click 1", "mousedown 1", "key ctrl+z" or "type abc". They arrive
/// when the event loop runs.
bool sendInput(const QWidget& window, const QStringList& actions);

/// The commands of xdotool that these actions are.
QStringList toCommands(const QWidget& window, const QStringList& actions);

/// Sends commands of xdotool and returns when the program has handled the input.
bool sendAndHandle(const QStringList& commands);
