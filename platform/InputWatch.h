#pragma once

#include <chrono>

class QInputEvent;
class QWindow;

namespace platform {

/// For work that may be broken off in its middle when the user goes on, but where nothing may
/// happen meanwhile: unlike `inputWaiting`, these handle no events at all.

/// Watches from now on.
void watchInput();
/// Whether the user has moved or pressed anything since.
bool sawInput();
/// Whether the user wants the program to do something else than what this window shows: a button
/// was pressed anywhere else in the program, or Escape, and hasn't been handled yet.
bool sawCall(const QWindow& window);
/// The newest press or turn of the wheel in the program that hasn't been handled yet.
enum class Press { None, InWindow, BesideWindow, Escape, OtherKey };
Press waitingPress(const QWindow& window);
/// For presses that no window gets.
void setCallHandled(const QInputEvent& press);
/// Whether a menu or a dialog of the program has been opened that can't be seen yet.
bool isWindowOpening();
/// Whether the user has done nothing for so long, as far as the window system tells.
bool isInputResting(std::chrono::steady_clock::duration length);

} // namespace platform
