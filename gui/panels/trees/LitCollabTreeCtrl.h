#pragma once

#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

/// The tree of the Collaboration pane: annotations, measurements and the other special actors, in
/// their families and selection sets. It marks the active coordinate system.
class CLitCollabTreeCtrl : public CLitSelectionGroupsTreeCtrl {
public:
    explicit CLitCollabTreeCtrl(QWidget* parent = nullptr);

    QString GetItemText(const LitTreeRow& row) const override;
    QString GetEditText(const LitTreeRow& row) const override;
    bool IsItemBold(const LitTreeRow& row) const override;

    void OnActiveCSChanged(CLitObject*, CLitCS*) override { Repaint(); }

protected:
    bool ListsAnnotationGroups() const override { return true; }
    bool IsWorthScrollingTo(CLitKAssyGroup& group) const override;

private:
    bool IsActiveCS(const LitTreeRow& row) const;
};
