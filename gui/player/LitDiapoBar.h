#pragma once

#include "gui/controls/frame/LitSizingTabCtrlBar.h"

class CLitAssemblyTreeCtrl;
class CLitBOMTreeCtrl;
class CLitCollabTreeCtrl;
class CLitViewListCtrl;
class CLitVornic;

/// The pane whose tabs hold the document's views and its trees.
class CLitDiapoBar : public CLitSizingTabCtrlBar {
public:
    explicit CLitDiapoBar(QWidget* parent = nullptr);

    /// Once the pane has been created
    /// @{
    CLitViewListCtrl* GetViewList() const { return m_pViewList; }
    CLitAssemblyTreeCtrl& GetAssemblyTree() const { return *m_pAssemblyTree; }
    CLitCollabTreeCtrl& GetCollabTree() const { return *m_pCollabTree; }
    CLitBOMTreeCtrl& GetBOMTree() const { return *m_pBOMTree; }
    /// The trees show this document; null takes it from them.
    void SetTreesVornic(CLitVornic* core);
    /// @}

    /// Tabs count from 0: views, assembly, collaboration, bill of materials.
    /// @{
    bool HasTab(int tab) const { return HasPage(tab); }
    void SetTabVisible(int tab, bool visible);
    void ActivateTab(int tab) { SelectTab(tab); }
    /// @}
    bool IsAnyTabVisible() const { return GetTabCount() > 0; }

protected:
    QWidget* CreateChild() override;

private:
    // Children.
    CLitViewListCtrl* m_pViewList = nullptr;
    CLitAssemblyTreeCtrl* m_pAssemblyTree = nullptr;
    CLitCollabTreeCtrl* m_pCollabTree = nullptr;
    CLitBOMTreeCtrl* m_pBOMTree = nullptr;
};
