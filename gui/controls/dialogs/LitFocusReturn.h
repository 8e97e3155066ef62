#pragma once

/// From now on, when a dialog that has the keyboard closes, the window below it gets the keyboard.
/// Window managers see to that too, but may leave it to no window when two dialogs close at once.
void LitReturnFocusFromDialogs();
