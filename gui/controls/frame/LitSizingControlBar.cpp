/*
 * Provides a dock widget that gets its content from CreateChild and reports its closing through
 * m_onClose.
 */
#include "gui/controls/frame/LitSizingControlBar.h"

CLitSizingControlBar::CLitSizingControlBar(const QString& title, const QString& name,
                                           QWidget* parent)
    : QDockWidget(title, parent) {
    // QMainWindow recognizes docks by this name when it saves and restores their layout.
    setObjectName(name);
}

bool CLitSizingControlBar::Create() {
    QWidget* const child = CreateChild();
    if (child) setWidget(child);
    return child;
}

void CLitSizingControlBar::closeEvent(QCloseEvent* event) {
    QDockWidget::closeEvent(event);
    if (m_onClose) m_onClose();
}
