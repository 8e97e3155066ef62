#pragma once

#include "engine/selection/LitSelection.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "gui/panels/properties/LitPropertyPreview.h"
#include "gui/panels/properties/LitPropListCtrl.h"

/// The grid of the Properties pane: what the selected objects have in common. Every edit is one
/// step of the history, a whole drag of a slider too.
class CLitPropList : public CLitPropListCtrl, public CLitIObsViewportManager {
public:
    explicit CLitPropList(QWidget* parent = nullptr);
    ~CLitPropList() override;

    /// Shows the selection of this document; null takes it away.
    void SetVornic(CLitVornic* core) override;

    void TakeBackChanges() override;
    void Update(std::uint32_t hint) override;

    QSize sizeHint() const override { return {300, 400}; }

protected:
    void FillPropertySet(CLitPropertySet& target) override;
    void OnRefreshed() override;
    void ApplyChanges(const CLitPropertySet& changes, bool intermediate) override;
    bool IsCategoryExpanded(std::int32_t category) const override;

    void OnGroupToggled(CLitPropRow& group) override;
    void OnViewModeChanged() override;
    void OnSelectionChanged() override;
    /// The number of what is selected may stand on the group around it.
    void OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) override;
    /// Rows rest while an object is hidden.
    void OnVisibilityChanged(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    /// Links show the names of views.
    void OnViewsChanged(CLitObject*, const CLitFList<CLitView>&, bool) override {
        RequestRefresh();
    }
    void hideEvent(QHideEvent* event) override;

private:
    /// The field in which the user is, if it is one of these rows.
    QWidget* FindFocus() const;

    LitPropertyPreview m_drag;
    /// Whose values the rows show, and get. A script or the host may have selected others since.
    CLitSelection::ObjectSet m_shown;
    /// Ends before the rows do: they hand on the keyboard as they go.
    QObject m_focusWatch;
};
