/*
 * Joins a dockable pane to a tabbed window, whose selection callback puts the title of the
 * selected page in the pane's title bar.
 */
#include "gui/controls/frame/LitSizingTabCtrlBar.h"

CLitSizingTabCtrlBar::CLitSizingTabCtrlBar(const QString& title, const QString& name,
                                           QWidget* parent)
    : CLitSizingControlBar(title, name, parent), m_pTabWnd(new CLitTabWnd(this)) {
    m_pTabWnd->GetTabCtrl().setAutoHide(true);
    m_pTabWnd->m_onSelected = [this](int, const QString& page) { setWindowTitle(page); };
}

void CLitSizingTabCtrlBar::SelectValidTab() {
    if (!HasPage(GetCurrentId())) SelectTab(GetFirstTabId());
}
