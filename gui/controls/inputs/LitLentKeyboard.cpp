/*
 * Holds back a field's focus-out while the keyboard is only lent, and makes up for it if the
 * keyboard then goes elsewhere. The event filter swallows a lent loss and watches the
 * application's focus until OnFocusChanged finds the loan over. The focus-out sent then passes the
 * same filter, but its reason, Qt::OtherFocusReason, doesn't count as lent, so it reaches the
 * field. The waiting and the begun field are shared by all instances.
 */
#include "gui/controls/inputs/LitLentKeyboard.h"

#include "platform/Input.h"
#include "platform/KeyboardOwner.h"

#include <QApplication>
#include <QDialog>
#include <QFocusEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>

static QPointer<QWidget> s_waitingField;
static QPointer<const QWidget> s_begunField;

bool LitLentKeyboard::IsLent(const QEvent& event) {
    if (event.type() != QEvent::FocusOut) return false;
    switch (static_cast<const QFocusEvent&>(event).reason()) {
    case Qt::MenuBarFocusReason:
        return true;
    case Qt::PopupFocusReason:
        return qobject_cast<QMenu*>(QApplication::activePopupWidget());
    case Qt::ActiveWindowFocusReason:
        // A window of this program that is neither modal nor about to return the keyboard ends the
        // typing.
        return !QGuiApplication::focusWindow() || QApplication::activeModalWidget() ||
               platform::returningWindow();
    default:
        return false;
    }
}

QWidget* LitLentKeyboard::FindField() { return s_waitingField; }

void LitLentKeyboard::HandOver(QWidget& field) {
    // Handlers of the focus-out may delete the field.
    const QPointer<QWidget> alive = &field;
    if (!field.hasFocus()) {
        QFocusEvent left(QEvent::FocusOut, Qt::OtherFocusReason);
        QCoreApplication::sendEvent(&field, &left);
        return;
    }
    // Either way the focus-out runs through the field's filter, which forgets the begun field, so
    // SetBegun has to come after HandOver.
    field.clearFocus();
    if (alive) alive->setFocus();
}

void LitLentKeyboard::SetBegun(const QWidget* field) { s_begunField = field; }

bool LitLentKeyboard::IsTypedInto(const QWidget& field) {
    const auto* line = qobject_cast<const QLineEdit*>(&field);
    if (!line) line = field.findChild<const QLineEdit*>(); // a date has one inside
    return s_begunField == &field || (line && line->isModified());
}

LitLentKeyboard::LitLentKeyboard(QWidget& field) : m_field(field) {
    field.installEventFilter(this);
}

bool LitLentKeyboard::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::FocusOut) return false;
    // A second loss during a loan must not leave two connections.
    disconnect(m_lent);
    s_waitingField = IsLent(*event) ? &m_field : nullptr;
    if (!s_waitingField) {
        SetBegun(nullptr);
        return false;
    }
    m_lent = connect(qApp, &QApplication::focusChanged, this,
                     [this](QWidget*, QWidget* focus) { OnFocusChanged(focus); });
    return true;
}

void LitLentKeyboard::OnFocusChanged(const QWidget* focus) {
    // A menu may open a dialog.
    const QWidget* const window = QApplication::activeWindow();
    const QWidget* const next = platform::returningWindow();
    if (platform::isInMenu(focus) || !window ||
        (qobject_cast<const QDialog*>(window) && window != m_field.window()) ||
        (next && next != window))
        return;
    // The loan ends before the event is sent, so that handlers no longer find a waiting field. If
    // the field itself has the keyboard again, typing simply goes on.
    disconnect(m_lent);
    s_waitingField = nullptr;
    QFocusEvent left(QEvent::FocusOut, Qt::OtherFocusReason);
    if (focus != &m_field) QCoreApplication::sendEvent(&m_field, &left);
}
