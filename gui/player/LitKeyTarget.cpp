#include "gui/player/LitKeyTarget.h"

#include "engine/viewport/LitViewport.h"
#include "gui/panels/properties/LitPropRowView.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/Input.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QWindow>

QWidget* FindTypedField(const CLitPWFrameWnd& frame) {
    QWidget* const field = platform::typedField();
    return field && platform::isInputFor(frame, *field, QEvent(QEvent::None)) ? field : nullptr;
}

QLineEdit* FindLine(QWidget& field) {
    auto* const line = qobject_cast<QLineEdit*>(&field);
    return line ? line : field.findChild<QLineEdit*>();
}

/// Keys that do something to what lies under the pointer.
static bool IsForModel(const QKeyEvent& key) {
    if (key.matches(QKeySequence::Copy) || key.matches(QKeySequence::Cut) ||
        key.matches(QKeySequence::Paste) || key.matches(QKeySequence::SelectAll))
        return true;
    const bool isCommand =
        key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    switch (key.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        return true;
    case Qt::Key_Delete:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return !isCommand;
    default:
        return !isCommand && key.key() < Qt::Key_Escape; // a character
    }
}

bool IsInDialog(const QWidget& player) {
    const auto* const dialog = qobject_cast<const QDialog*>(QApplication::activeWindow());
    return dialog && dialog != player.window();
}

bool IsBehindDialog(const QWidget& player) {
    const QWidget* const dialog = QApplication::activeModalWidget();
    return QApplication::activePopupWidget() || (dialog && dialog != player.window());
}

/// A dialog may get keys before it is the active window.
static bool IsOfDialog(const QObject& window, const QWidget& player) {
    const auto* const receiver = qobject_cast<const QWindow*>(&window);
    return receiver && receiver->type() == Qt::Dialog &&
           receiver != player.window()->windowHandle();
}

LitKeyTarget FindKeyTarget(const CLitPWFrameWnd& frame, const QObject& window,
                           const QKeyEvent& key) {
    using enum LitKeyTarget;
    const CLitOGLWnd* const view = frame.GetView();
    const QWidget* const focus = QApplication::focusWidget();
    const auto* const menus = qobject_cast<const QMenuBar*>(focus);
    const bool isInPane = focus && !menus && focus != view && !(view && view->isAncestorOf(focus));
    if (!platform::isInputFor(frame, window, key)) return LIT_FOCUS;
    // Typing, dragging something, or in a dialog, people mean what they have before them.
    if (IsInDialog(frame) || IsOfDialog(window, frame) || (menus && menus->activeAction()))
        return LIT_FOCUS;
    const bool isDragging = QGuiApplication::mouseButtons() != Qt::NoButton;
    if (isInPane && (isDragging || FindTypedField(frame) || platform::isKeyWanted(key)))
        return LIT_FOCUS;

    // Where nobody is about to type, nothing can be pasted either.
    const auto* const rows = dynamic_cast<const CLitPropRowView*>(focus);
    if (view && key.matches(QKeySequence::Paste) && !(rows && rows->AwaitsTyping()))
        return LIT_VIEW;
    // A list would copy the name of its row, and not what is selected.
    if (view && key.matches(QKeySequence::Copy)) return LIT_VIEW;
    // Whoever has chosen something in a pane with the mouse goes on in the model.
    if (view && view->IsUnderPointer() && IsForModel(key)) return LIT_VIEW;
    switch (key.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
    case Qt::Key_Alt: // opens the menu, too
        return LIT_FOCUS;
    case Qt::Key_Escape:
        if (view && view->GetViewport()->IsAtWork()) return LIT_VIEW;
        if (frame.IsFullScreenMode() && !isDragging) return LIT_FULL_SCREEN;
        break;
    default:
        break;
    }
    // A click on a menu or a bar takes the keyboard from the view and gives it to nobody, and a
    // menu bar keeps it after its last menu was left with Escape.
    return view && !isInPane ? LIT_VIEW : LIT_FOCUS;
}
