#pragma once

#include "gui/controls/frame/LitSizingControlBar.h"
#include "gui/controls/frame/LitTabWnd.h"

/// A pane that holds pages with tabs, and bears the title of the selected one.
class CLitSizingTabCtrlBar : public CLitSizingControlBar {
public:
    CLitSizingTabCtrlBar(const QString& title, const QString& name, QWidget* parent = nullptr);

    /// See CLitTabWnd.
    /// @{
    int AddPage(const QString& title, QWidget* page, int id = CLitTabWnd::NO_PAGE) {
        return m_pTabWnd->AddPage(title, page, id);
    }
    bool HasPage(int id) const { return m_pTabWnd->HasPage(id); }
    QWidget* GetPage(int id) const { return m_pTabWnd->GetPage(id); }
    bool ShowTab(int id, bool show) { return m_pTabWnd->ShowTab(id, show); }
    bool SelectTab(int id) { return m_pTabWnd->SelectTab(id); }
    int GetCurrentId() const { return m_pTabWnd->GetCurrentId(); }
    int GetFirstTabId() const { return m_pTabWnd->GetFirstTabId(); }
    int GetTabCount() const { return m_pTabWnd->GetTabCount(); }
    /// @}
    /// Selects the first tab when none is selected.
    void SelectValidTab();

protected:
    /// Derived panes add their pages here, and return what this returns.
    QWidget* CreateChild() override { return m_pTabWnd; }

private:
    CLitTabWnd* m_pTabWnd; // a child
};
