#pragma once

class CLitPWFrameWnd;
class QKeyEvent;
class QLineEdit;
class QObject;
class QWidget;

/// Who gets a key.
enum class LitKeyTarget {
    /// The widget or window that has the keyboard.
    LIT_FOCUS,
    /// The 3D view, wherever the keyboard is.
    LIT_VIEW,
    /// Full screen, which Escape leaves when there is nothing else to end.
    LIT_FULL_SCREEN
};

/// Of a key that a window gets while neither a menu nor a modal dialog is open. Shortcuts have had
/// their turn: whoever has the keyboard may refuse them by accepting QEvent::ShortcutOverride.
LitKeyTarget FindKeyTarget(const CLitPWFrameWnd& frame, const QObject& window,
                           const QKeyEvent& key);

/// The field of a pane or dialog of the frame that has the keyboard; null for none.
QWidget* FindTypedField(const CLitPWFrameWnd& frame);

/// The line of text that a field is or contains; null for one of several lines. Its keys for Undo
/// and Redo go to the frame's commands, which know whether they are for the line or the document.
QLineEdit* FindLine(QWidget& field);

/// These leave out a dialog of another program in which the player itself stands.
/// @{
/// A dialog has the keyboard, modal or not.
bool IsInDialog(const QWidget& player);
/// A menu or a modal dialog is open.
bool IsBehindDialog(const QWidget& player);
/// @}
