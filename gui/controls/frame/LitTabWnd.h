#pragma once

#include "gui/controls/frame/LitStackedWnd.h"
#include "gui/controls/lists/LitListKeys.h"

#include <QTabBar>

/// Tabs in the order of their ids, whose labels are shortened when they don't fit.
class CLitTabCtrl : public QTabBar {
public:
    explicit CLitTabCtrl(QWidget* parent = nullptr);

    /// These return -1 where there is no such tab.
    /// @{
    int GetTabId(int index) const;
    int FindTab(int id) const;
    /// @}
    /// Returns the index of the new tab.
    int AddTab(const QString& label, int id);

protected:
    bool event(QEvent* event) override;

private:
    LitListKeys m_keys;
};

/// Pages with a tab each, known by ids. A page whose tab is hidden is kept.
class CLitTabWnd : public QWidget {
public:
    static constexpr int NO_PAGE = CLitStackedWnd::NO_PAGE;

    explicit CLitTabWnd(QWidget* parent = nullptr);

    /// The page becomes a child; without an id it gets the number of pages before it. Returns the
    /// index of its tab, or NO_PAGE and takes nothing when the id is in use.
    int AddPage(const QString& title, QWidget* page, int id = NO_PAGE);
    /// Under the page's window title.
    int AddWindowPage(QWidget* page, int id = NO_PAGE);
    bool HasPage(int id) const { return m_titles.contains(id); }
    /// Null when there is none.
    QWidget* GetPage(int id) const;

    /// False when the page has no tab.
    bool SelectTab(int id);
    int GetCurrentId() const { return m_nCurrentId; }
    bool HasTab(int id) const { return m_pTabs->FindTab(id) >= 0; }
    /// Hiding the selected tab selects its neighbour. False when there is no such page.
    bool ShowTab(int id, bool show);
    int GetTabCount() const { return m_pTabs->count(); }
    int GetFirstTabId() const { return m_pTabs->GetTabId(0); }
    /// Selects the page that the stacked window remembers, else the first one.
    void RestoreSelection();

    CLitTabCtrl& GetTabCtrl() const { return *m_pTabs; }
    CLitStackedWnd& GetStackedWnd() const { return *m_pStacked; }

    /// Called with the title of the page that has been selected.
    std::function<void(int id, const QString& title)> m_onSelected;

private:
    void OnPageShown(int index);

    // Children.
    CLitTabCtrl* m_pTabs;
    CLitStackedWnd* m_pStacked;
    std::map<int, QString> m_titles;
    std::vector<int> m_idByIndex;
    int m_nCurrentId = NO_PAGE;
};
