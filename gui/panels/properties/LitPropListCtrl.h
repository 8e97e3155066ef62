#pragma once

#include "engine/selection/LitIObsProperties.h"
#include "Fennix/property/LitPropertySet.h"
#include "gui/controls/frame/LitCommandTarget.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/controls/frame/LitSmartUpdateUI.h"
#include "gui/panels/properties/LitPropRowView.h"
#include "gui/panels/properties/rows/LitPropRowBuilders.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <vector>

class CLitCommands;

/// The property grid: a row for each visible property of a set, under the rows of their categories.
/// What the user changes goes into that set. It is refreshed only while it can be seen.
///
/// A page puts it into its layout and calls SetPropertySet and Refresh; with SetVornic, numbers are
/// shown in that document's units.
class CLitPropListCtrl : public CLitPropRowView,
                         public CLitIObsProperties,
                         public CLitIObsUIEvent,
                         public CLitSmartUpdateUI,
                         public CLitCommandTarget {
public:
    explicit CLitPropListCtrl(QWidget* parent = nullptr);
    ~CLitPropListCtrl() override;

    /// Edits replace members of this set. The rows follow at the next Refresh.
    void SetPropertySet(const LitRef<CLitPropertySet>& set) { m_set = set; }
    /// Null before a set is given or anything is edited.
    CLitPropertySet* GetPropertySet() const { return m_set.get(); }

    /// Shows the present values. Rows are made anew on demand, and when other properties are
    /// listed.
    void Refresh(bool rebuild = false);
    void ClearRows();

    /// By the property's dotted name; null when it has no row.
    CLitPropItem* FindItem(const QString& key) const;
    /// Copies of what the selected rows show; null when that is nothing.
    LitRef<CLitPropertySet> GetSelectedRowProperties() const;
    std::set<QString> GetSelectedRowKeys() const;

    /// From a row. `intermediate` is true while the value is still being dragged.
    void OnPropertyEdited(const LitRef<CLitProperty>& property, bool intermediate);
    /// For a dialog: what the user chooses there is for the objects that the rows show now.
    void KeepRowsWhile(const std::function<void()>& dialog);
    /// The value that was being dragged is given up.
    virtual void TakeBackChanges() { RequestRefresh(); }

    void Update(std::uint32_t hint) override;
    void OnShownPropertiesChanged(CLitObject* sender) override;
    void OnVornicSwitch(bool after, CLitVornic* core) override;

    /// Called after an edit has gone into the set.
    std::function<void()> m_onChanged;

protected:
    /// Adds the properties to be shown; the grid copies them.
    virtual void FillPropertySet(CLitPropertySet& target);
    /// The rows show the present values.
    virtual void OnRefreshed() {}
    virtual bool ShowsProperty(const CLitProperty& property) const { return property.IsVisible(); }
    virtual void ApplyChanges(const CLitPropertySet& changes, bool intermediate);
    virtual bool IsCategoryExpanded(std::int32_t category) const {
        return !m_collapsed.contains(category);
    }

    /// Refreshes once from the event loop, however often it is asked.
    void RequestRefresh();

    void OnGroupToggled(CLitPropRow& group) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    /// False while a dialog is open or a change is being applied: the rows stay as they are.
    bool m_bRefreshEnabled = true;

private:
    /// What decides a row's place and its control.
    struct RowKey {
        QString m_name;
        std::int32_t m_nCategory;
        LitPropRowBuilder m_build;

        bool operator==(const RowKey&) const = default;
    };
    using Properties = std::vector<LitRef<CLitProperty>>;

    /// Copies for the rows, in their order.
    Properties CollectProperties();
    QString GetLabelOf(const CLitProperty& property) const;
    void Rebuild(const Properties& properties);

    LitRef<CLitPropertySet> m_set;
    std::vector<RowKey> m_keys;
    std::map<QString, CLitPropItem*> m_items; // owned by the list
    std::set<std::int32_t> m_collapsed;
    CLitCommands* m_pCommands = nullptr; // a child, made with the first menu
    bool m_bRefreshRequested = false;
};
