#pragma once

#include <QEvent>

#include <cstdint>

class QKeyEvent;
class QObject;
class QWidget;
class QWindow;

namespace platform {

/// Whether the user pressed, clicked, turned the wheel or typed something that the program has not
/// handled yet. For work that blocks the event loop and stops for the user: input, timers, paints
/// and closes are held back meanwhile and arrive afterwards in their order. User-interface thread
/// only; cheap enough for every frame, too dear for every object.
bool inputWaiting();

/// The same for what the user means to do: presses, clicks, keys, the wheel, files dragged here
/// from another program, a window to close. Where the pointer is doesn't matter.
bool actionWaiting();

/// The same for a press of Escape alone.
bool escapeWaiting();

/// Takes Escape out of the input that was found waiting, if it is what the user pressed first. For
/// work that Escape takes back: the key then does nothing else.
bool takeEscape();

/// Takes every press of Escape out of that input, whatever else was pressed. For work that nothing
/// but Escape ends.
void dropEscape();

/// Throws away the input that waits, so that what was typed or turned during long work is not
/// repeated after it.
void discardWaitingInput();

/// Paints what has changed in the program's widgets or was uncovered by a closed menu. For work
/// that shows one picture after the other before it returns to the event loop.
void paintChangedWidgets();

/// From now on, what is typed for a menu or a dialog before it can be seen goes there. To be called
/// after each event filter of the application that takes keys for itself.
void passOnEarlyKeys();

/// The field in which the user types, also while the menu bar has its keyboard; null for none.
QWidget* typedField();

/// Whoever has the keyboard has a use for this key, and says so by accepting
/// QEvent::ShortcutOverride: a text from which to copy, a list that deletes what is selected in it.
bool isKeyWanted(const QKeyEvent& key);

/// A widget gets the keyboard by a key, such as Tab, instead of the mouse.
bool isReachedByKeys(const QEvent& event);

/// Who gives a command in the middle of typing types on afterwards.
/// @{
/// The keyboard is with the menu bar, or with a menu that has been opened by keys.
bool isInMenu(const QWidget* focus);
/// The menu bar or the toolbar's button at this place of the screen; null for none.
QWidget* commandsAt(const QPoint& place);
/// @}

/// Keys, buttons, wheel and pen, and the shortcuts that they trigger. Fingers press buttons, too.
bool isInput(QEvent::Type type);

/// The click, drag or key of the user, in any window of the process, to which what happens now is
/// the answer: a number of its own, or 0 when the program does it by itself. Knows only of those
/// since it was first asked.
std::uint64_t getHandledAction();

/// Who gets what the user does, in a program whose other windows belong to somebody else. For event
/// filters that see the events of the whole application.
/// @{
/// True when an event sent to this window or widget is for `owner`: for itself, for what it
/// contains, or for a window that it has opened. Keys are for the widget that has the focus.
bool isInputFor(const QWidget& owner, const QObject& receiver, const QEvent& event);
/// Names the widget in which a native window lies that is no widget itself.
void setContainer(QWindow& window, QWidget& container);
/// @}

} // namespace platform
