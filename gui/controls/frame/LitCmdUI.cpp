/*
 * Passes a command's collected state to its action; text and check mark stay untouched unless they
 * were set.
 */
#include "gui/controls/frame/LitCmdUI.h"

#include <QAction>

void CLitCmdUI::ShowIn(QAction& action) const {
    if (m_text) {
        action.setText(*m_text);
        action.setVisible(!m_text->isEmpty());
    }
    if (m_nCheck) {
        action.setCheckable(true);
        action.setChecked(IsChecked());
    }
    action.setEnabled(m_bEnabled);
}
