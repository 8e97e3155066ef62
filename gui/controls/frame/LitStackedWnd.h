#pragma once

#include "platform/Registry.h"

#include <QWidget>

#include <functional>
#include <map>
#include <optional>
#include <vector>

class QKeyEvent;

/// Shows one of its pages at a time. A page that is a CLitPageHandler makes its controls when it is
/// first shown; one that is a CLitSmartUpdateUI is refreshed only while it can be seen.
class CLitStackedWnd : public QWidget {
public:
    static constexpr int NO_PAGE = -1;

    explicit CLitStackedWnd(QWidget* parent = nullptr);
    ~CLitStackedWnd() override;

    /// The page becomes a child. Returns its index, which is also its id unless one is given.
    int AddPane(QWidget* page, int id = NO_PAGE);
    /// An unknown id is taken for an index.
    int IndexOf(int id) const;
    /// Null for an index out of range.
    QWidget* GetPane(int index) const;
    int FindPane(const QWidget* page) const;
    int GetCount() const { return int(m_panes.size()); }
    int GetCurrentIndex() const { return m_nCurrent; }

    /// NO_PAGE shows none. False for an index out of range and when a page refuses.
    bool ShowPane(int index);
    /// The first two wrap around. All four pass over pages that can't be reached.
    /// @{
    void ShowPrevious();
    void ShowNext();
    void ShowFirst();
    void ShowLast();
    /// @}
    /// Ctrl with Tab, Shift+Tab, Page Up or Page Down; false for other keys.
    bool HandleNavigationKey(const QKeyEvent& event);

    /// Reads the index of the page shown last from this value, and stores it there at the end.
    /// The section lies below that of all windows.
    void RememberPage(const QString& section, const QString& entry);
    int GetSavedIndex() const { return m_nSavedIndex; }

    /// Called after a page has become the visible one.
    std::function<void(int index)> m_onPageChanged;
    /// Which pages the keys lead to; all when it is empty.
    std::function<bool(int index)> m_isReachable;

protected:
    /// False refuses to show or to leave the page.
    virtual bool OnPaneActivate(bool activate, int index);

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    /// Shows the first reachable page from `index` on, in the direction of `step`.
    void ShowFrom(int index, int step);

    std::vector<QWidget*> m_panes; // children
    std::map<int, int> m_indexById;
    int m_nCurrent = NO_PAGE;
    std::optional<platform::RegistryKey> m_key;
    QString m_strEntry;
    int m_nSavedIndex = 0;
};
