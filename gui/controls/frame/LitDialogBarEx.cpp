/*
 * Queues OnInitDialogBar, because a constructor can't reach the overrides of derived classes.
 */
#include "gui/controls/frame/LitDialogBarEx.h"

CDialogBarEx::CDialogBarEx(QWidget* parent) : QToolBar(parent) {
    QMetaObject::invokeMethod(
        this, [this] { OnInitDialogBar(); }, Qt::QueuedConnection);
}
