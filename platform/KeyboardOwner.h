#pragma once

class QLineEdit;
class QWidget;

/// Menus and dialogs borrow the keyboard. Whoever had it before has it again afterwards: in the
/// same window or in a floating pane, never the menu bar.
namespace platform {

/// Sees to that from now on. For a program whose windows are all its own, and where there is no
/// window manager. By themselves the toolkit and window managers go on in the main window, may
/// leave the keyboard to no window when two dialogs close at once, and to a closed menu when the 3D
/// view had it.
void returnKeyboard();

/// The window that is about to have the keyboard again; null for none.
QWidget* returningWindow();

/// The line in which people were typing when a menu took the keyboard, which it still has. Null for
/// none.
QLineEdit* lentLine();

} // namespace platform
