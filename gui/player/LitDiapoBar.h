#pragma once

#include "gui/controls/frame/LitSizingControlBar.h"

class CLitViewListCtrl;
class QTabWidget;

/// The pane whose tabs hold the document's views and its trees.
class CLitDiapoBar : public CLitSizingControlBar {
public:
    explicit CLitDiapoBar(QWidget* parent = nullptr);

    CLitViewListCtrl* GetViewList() const { return m_pViewList; }

    /// Tabs count from 0: views, assembly, collaboration, bill of materials.
    /// @{
    bool HasTab(int tab) const;
    bool IsTabVisible(int tab) const;
    void SetTabVisible(int tab, bool visible);
    void ActivateTab(int tab);
    /// @}
    bool IsAnyTabVisible() const;

protected:
    QWidget* CreateChild() override;

private:
    QTabWidget* m_pTabs = nullptr;
    CLitViewListCtrl* m_pViewList = nullptr;
};
