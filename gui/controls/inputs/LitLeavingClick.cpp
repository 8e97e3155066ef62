#include "gui/controls/inputs/LitLeavingClick.h"

#include "platform/Input.h"

#include <QApplication>
#include <QFocusEvent>
#include <QMouseEvent>
#include <QWidget>

/// To another program. A click into a window of ours in a host's comes before the keyboard does.
static bool IsLostToOthers(const QEvent& left) {
    return !QGuiApplication::focusWindow() &&
           static_cast<const QFocusEvent&>(left).reason() == Qt::ActiveWindowFocusReason;
}

LitLeavingClick::LitLeavingClick(QWidget& field) : m_field(field) {
    field.installEventFilter(this);
}

bool LitLeavingClick::eventFilter(QObject* receiver, QEvent* event) {
    if (receiver == &m_field) {
        if (event->type() == QEvent::FocusIn) qApp->installEventFilter(this);
        if (event->type() == QEvent::FocusOut && !IsLostToOthers(*event))
            qApp->removeEventFilter(this);
        return false;
    }
    if (event->type() != QEvent::MouseButtonPress || !receiver->isWindowType()) return false;
    const auto& press = static_cast<QMouseEvent&>(*event);
    const QPoint place = press.globalPosition().toPoint();
    // Commands take over themselves what is being typed, and people type on.
    if (press.button() == Qt::LeftButton && !platform::commandsAt(place) &&
        !m_field.rect().contains(m_field.mapFromGlobal(place)))
        Leave();
    return false;
}

void LitLeavingClick::Leave() {
    const bool isAway = !QGuiApplication::focusWindow();
    if (!isAway && !m_field.hasFocus()) return;
    m_field.clearFocus();
    if (!isAway) return;
    QFocusEvent left(QEvent::FocusOut, Qt::OtherFocusReason);
    QCoreApplication::sendEvent(&m_field, &left);
}
