#pragma once

#include "engine/animation/scenario/LitIObsScenario.h"
#include "engine/scene/tree/LitIObsAssy.h"
#include "Fennix/object/LitIObsKinematicManager.h"
#include "Fennix/object/LitIObsTreePropSet.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

class CLitKDisplayDataManager;

/// The tree of the Assembly pane: the assembly, then the document's scenarios, views, selection
/// sets and hot spots. Its columns and its order are those of the display-data manager.
class CLitAssemblyTreeCtrl : public CLitSelectionGroupsTreeCtrl,
                             public CLitIObsAssy,
                             public CLitIObsScenario,
                             public CLitIObsTreePropSet,
                             public CLitIObsKinematicManager {
public:
    explicit CLitAssemblyTreeCtrl(QWidget* parent = nullptr);

    void SetVornic(CLitVornic* core) override;
    /// The object's item in the assembly, not in a selection set.
    QModelIndex FindFirstItem(CLitModifiable* object) const override;

    /// Parts, or views, are listed by name or in the document's order.
    /// @{
    void ToggleAlphabeticSort();
    void ToggleViewsAlphabeticSort();
    /// @}

    int GetColumnWidth(int column) const override;
    void OnColumnWidthChanged(int column, int width) override;

    LitTreeRows ListRows(const LitTreeRow* parent) const override;
    bool HasRows(const LitTreeRow& parent) const override;
    QString GetItemText(const LitTreeRow& row) const override;
    QIcon GetItemIcon(const LitTreeRow& row) const override;
    bool IsItemBold(const LitTreeRow& row) const override;
    QString GetColumnCaption(const QString& key) const override;

    void OnAssyChanged(CLitObject* sender, const std::set<CLitAssyGroup*>& groups) override;
    void OnScenarioLoaded(CLitObject*, CLitScenario*) override { Relist(); }
    void OnModifiedChanged(CLitObject*) override { Repaint(); }
    /// Also the order of the rows may be another one.
    void OnTreeColumnsChanged(CLitObject*, CLitColumnTreeList*) override { Relist(); }
    void OnGroupsChanged(CLitObject*, const std::set<CLitKAssyGroup*>&) override { Repaint(); }
    void OnGroupChanged(CLitObject*, CLitKAssyGroup*) override { Repaint(); }
    void OnViewsChanged(CLitObject*, const CLitFList<CLitView>&, bool) override { Relist(); }
    void OnViewsReordered(CLitObject*, const CLitFList<CLitView>&) override { Relist(); }
    void OnViewsUpdated(CLitObject*, const CLitFList<CLitView>&) override { Relist(); }
    void OnConfigurationsChanged(CLitObject*, const CLitFList<CLitView>&) override { Relist(); }

protected:
    void Observe(CLitVornic& core, bool on) override;
    void OnRowsListed() override;
    bool IsWorthScrollingTo(CLitKAssyGroup& group) const override;
    bool DropsUnlistedActors() const override { return true; }
    bool CanMoveGroup(const CLitKAssyGroup& group) const override;
    void OnItemDoubleClicked(const LitTreeRow& row) override;

private:
    void Relist() { RequestUpdate(PENDING_ROWS); }
    CLitKDisplayDataManager* GetDisplayData() const;
    LitTreeRows ListSections() const;
    LitTreeRows ListAssembly(const CLitKAssyGroup& group) const;
    LitTreeRows ListScenarios(const LitTreeRow& parent) const;
    /// Those that the document's own scenario applies to the group.
    void AppendScenariosOf(const CLitKAssyGroup& group, LitTreeRows& rows) const;
    LitTreeRows ListViews(const LitTreeRow& parent) const;

    // Changed while the tree was hidden: they are opened when it is shown.
    std::set<LitRef<CLitModifiable>> m_groupsToExpand;
    // The root opens once, when it first has children.
    bool m_bRootOpened = false;
};
