#include "gui/controls/inputs/LitLeavingClick.h"

#include "platform/Input.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

LitLeavingClick::LitLeavingClick(QWidget& field) : m_field(field) {
    field.installEventFilter(this);
}

bool LitLeavingClick::eventFilter(QObject* receiver, QEvent* event) {
    if (receiver == &m_field) {
        if (event->type() == QEvent::FocusIn) qApp->installEventFilter(this);
        if (event->type() == QEvent::FocusOut) qApp->removeEventFilter(this);
        return false;
    }
    if (event->type() != QEvent::MouseButtonPress || !receiver->isWindowType()) return false;
    const auto& press = static_cast<QMouseEvent&>(*event);
    if (press.button() == Qt::LeftButton && !platform::isPointerOverMenuBar() &&
        !m_field.rect().contains(m_field.mapFromGlobal(press.globalPosition().toPoint())))
        m_field.clearFocus();
    return false;
}
