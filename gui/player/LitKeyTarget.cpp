#include "gui/player/LitKeyTarget.h"

#include "engine/viewport/LitViewport.h"
#include "gui/controls/lists/LitThumbnailListCtrl.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/Input.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QMenuBar>

QWidget* FindTypedField(const CLitPWFrameWnd& frame) {
    QWidget* const field = platform::typedField();
    return field && platform::isInputFor(frame, *field, QEvent(QEvent::None)) ? field : nullptr;
}

bool IsInDialog() { return qobject_cast<const QDialog*>(QApplication::activeWindow()); }

LitKeyTarget FindKeyTarget(const CLitPWFrameWnd& frame, const QObject& window,
                           const QKeyEvent& key) {
    using enum LitKeyTarget;
    const CLitOGLWnd* const view = frame.GetView();
    const QWidget* const focus = QApplication::focusWidget();
    const auto* const menus = qobject_cast<const QMenuBar*>(focus);
    const bool isInPane = focus && !menus && focus != view && !(view && view->isAncestorOf(focus));
    if (!platform::isInputFor(frame, window, key)) return LIT_FOCUS;
    // Typing, dragging something, or in a dialog, people mean what they have before them.
    if (IsInDialog() || (menus && menus->activeAction())) return LIT_FOCUS;
    const bool isDragging = QGuiApplication::mouseButtons() != Qt::NoButton;
    if (isInPane && (isDragging || FindTypedField(frame))) return LIT_FOCUS;

    // Whoever has chosen a view with the mouse goes on in it: characters and Delete do nothing to
    // the list, and Return would only choose the same one again.
    const auto* const list = dynamic_cast<const CLitThumbnailListCtrl*>(focus);
    const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    const bool isForModel =
        list &&
        (key.key() < Qt::Key_Escape || key.key() == Qt::Key_Delete ||
         (isReturn && !list->IsUsedByKeys())) &&
        !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (isForModel && view && view->IsUnderPointer()) return LIT_VIEW;
    switch (key.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        // For what lies under the pointer.
        return view && view->IsUnderPointer() ? LIT_VIEW : LIT_FOCUS;
    case Qt::Key_Alt:
        return LIT_FOCUS; // opens the menu, too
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
