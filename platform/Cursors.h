#pragma once

class QCursor;

namespace platform {

/// The program's cursor of that number; an arrow for a number it doesn't have.
QCursor cursor(int id);
/// Shows it while the pointer is over the window where it is now, until that window gets another
/// one. Nothing happens when the pointer is over none of the program's windows.
void showCursor(int id);

} // namespace platform
