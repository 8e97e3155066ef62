/*
 * Turns a set of properties into grid rows and sends edits back into it. A refresh copies and
 * sorts the visible properties, then compares their keys with those of the last build: equal keys
 * only give the present rows new values, different ones make the rows anew. Requests leave bits in
 * the update mask, and a refresh that is held back finds them there later. An edit goes the other
 * way, from a row through OnPropertyEdited to ApplyChanges, which a derived grid may replace.
 */
#include "gui/panels/properties/LitPropListCtrl.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/filters/LitMultiProperty.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/settings/preferences/LitLockedProperties.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertyCaption.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "platform/Texts.h"
#include "platform/Timers.h"

#include <QContextMenuEvent>
#include <QScopedValueRollback>

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

constexpr int PROPERTY_GRID_MENU = 13648;
// Properties of this category stand at the top level, without a group row.
constexpr std::int32_t NO_CATEGORY = 0;

/// Bits of the update mask.
enum PendingRefresh : std::uint32_t { PENDING_VALUES = 1, PENDING_ROWS = 2 };

// Compared from left to right, so the properties of one category end up side by side. Rebuild
// relies on that to make a single group for them.
auto GetRowOrder(const LitRef<CLitProperty>& property) {
    // The number keeps apart categories that have the same place.
    return std::tuple(CLitPropertyManager::GetGroupInfo(property->GetGroup()).m_nOrder,
                      property->GetGroup(), property->GetOrder(), property->GetLabel());
}

/// The hidden property that stores by name what such a list has chosen; null for other properties.
LitRef<CLitProperty> MakeLinkedName(const CLitProperty& property) {
    const auto* const choice = dynamic_cast<const CLitPropEnum*>(&property);
    const QString& key = property.GetName();
    if (!choice || (key != u"Text.LinkedProperty" && key != u"Actor.LinkedToolTipProperty"))
        return {};
    // An edit of Text.LinkedProperty, for example, also yields Text.LinkedPropertyName, which
    // holds the key of the chosen entry's text.
    const auto name = LitMake<CLitPropString>(QString(key + QStringLiteral("Name")));
    name->SetVisible(false);
    name->SetAnimatable(false);
    name->SetValue(GetCaptionKey(choice->GetValueLabelText()));
    return name;
}

} // namespace

CLitPropListCtrl::CLitPropListCtrl(QWidget* parent) : CLitPropRowView(parent) {
    // Belongs to its window, not to those who hold it for a moment.
    CLitObject::AddRef();
    for (const bool alphabetic : {false, true})
        AddCommand(
            alphabetic ? COMMAND_PROPERTIES_ALPHABETICALLY : COMMAND_PROPERTIES_BY_CATEGORY,
            [this, alphabetic] { SetAlphabetic(alphabetic); },
            [this, alphabetic](CLitUICommand& state) {
                // Both commands compare the same flag with their own value, so exactly one of them
                // is checked.
                state.SetCheck(IsAlphabetic() == alphabetic);
            });
    for (const bool expand : {true, false})
        AddCommand(
            expand ? COMMAND_EXPAND_CATEGORIES : COMMAND_COLLAPSE_CATEGORIES,
            [this, expand] { ExpandAll(expand); },
            [this](CLitUICommand& state) { state.Enable(!IsAlphabetic()); });
}

// Done here because ClearRows also empties m_items and m_keys, which are gone by the time the base
// class is destroyed.
CLitPropListCtrl::~CLitPropListCtrl() { ClearRows(); }

// Rows

void CLitPropListCtrl::FillPropertySet(CLitPropertySet& target) {
    if (m_set) target.Merge(*m_set);
}

CLitPropListCtrl::Properties CLitPropListCtrl::CollectProperties() {
    const auto shown = LitMake<CLitPropertySet>();
    FillPropertySet(*shown);
    std::vector<CLitProperty*> members;
    shown->GetProperties(members);

    const LitLockedProperties locked;
    // A multimap, since two properties may agree in place and label; both then keep their rows.
    std::multimap<decltype(GetRowOrder({})), LitRef<CLitProperty>> sorted;
    for (const CLitProperty* member : members) {
        // The row shows the inner property, not the wrapper around it. A null from GetWrapped is
        // dropped by the next test.
        if (const auto* const wrapper = dynamic_cast<const CLitMultiProperty*>(member))
            member = wrapper->GetWrapped();
        if (!member || !ShowsProperty(*member) || !FindRowBuilder(*member)) continue;
        // Cloned before the lock is applied, so that the read-only mark stays on the row's copy
        // and doesn't reach the set.
        const LitRef<CLitProperty> copy = LitClone(*member);
        if (locked.Contains(copy->GetName())) copy->SetMarks(copy->GetMarks() | LIT_PROP_READ_ONLY);
        sorted.emplace(GetRowOrder(copy), copy);
    }
    Properties properties;
    for (const auto& [order, property] : sorted)
        properties.push_back(property);
    return properties;
}

// Another document of the program may define a user property of the same name.
QString CLitPropListCtrl::GetLabelOf(const CLitProperty& property) const {
    const CLitMetaPropertyDef* const definition =
        m_pVornic ? m_pVornic->GetPropertyManager()->FindDefinition(property.GetName()) : nullptr;
    return definition ? definition->GetLabel(platform::textLanguage()) : property.GetLabel();
}

void CLitPropListCtrl::Refresh(bool rebuild) {
    // Noted before the early return: a call made while refreshing is held back leaves its bit for
    // a later one.
    ModifyUpdateMask(rebuild ? PENDING_ROWS : PENDING_VALUES, 0);
    if (IsSuspended() || !m_bRefreshEnabled) return;
    // A Refresh called from anything below ends at the test above. This lasts to the end of the
    // function, so OnRefreshed runs under it too.
    const QScopedValueRollback busy(m_bRefreshEnabled, false);

    const Properties properties = CollectProperties();
    std::vector<RowKey> keys;
    for (const LitRef<CLitProperty>& property : properties)
        keys.push_back({property->GetName(), property->GetGroup(), FindRowBuilder(*property)});
    // The keys are compared in order and include the builder. A property that moves, or that now
    // needs another kind of control, therefore causes a rebuild even if the names are the same.
    if (IsUpdateWanted(PENDING_ROWS) || keys != m_keys) {
        Rebuild(properties);
        m_keys = std::move(keys);
    } else {
        // Equal keys mean that Rebuild has made a row for this name, and ClearRows empties both
        // containers together, so FindItem isn't null here.
        for (const LitRef<CLitProperty>& property : properties)
            FindItem(property->GetName())->SetProperty(property, GetLabelOf(*property));
        viewport()->update();
    }
    SetUpdateMask(0);
    OnRefreshed();
}

void CLitPropListCtrl::Rebuild(const Properties& properties) {
    // Taken by name before the rows go, since the new rows are other objects.
    const std::set<QString> selectedKeys = GetSelectedRowKeys();
    const bool editing = IsEditing();

    m_items.clear();
    CLitPropRow::Rows rows;
    std::vector<CLitPropRow*> selected;
    LitRef<CLitGroupItem> group;
    for (const LitRef<CLitProperty>& property : properties) {
        const LitRef<CLitPropItem> item = FindRowBuilder(*property)();
        item->SetProperty(property, GetLabelOf(*property));
        m_items[property->GetName()] = item.get();
        if (selectedKeys.contains(property->GetName())) selected.push_back(item.get());

        const std::int32_t category = property->GetGroup();
        if (category == NO_CATEGORY) {
            rows.push_back(item);
            continue;
        }
        // Categories 0, 5, 5, 8 in this order give one row at the top level, a group with two rows
        // and a group with one.
        if (!group || group->GetCategory() != category) {
            group = LitMake<CLitGroupItem>(category);
            group->m_bExpanded = IsCategoryExpanded(category);
            rows.push_back(group);
        }
        group->AddSubRow(item);
    }
    // Comes after the loop, because AddSubRow asserts that the group isn't in a list yet.
    SetRows(std::move(rows));
    RestoreSelection(selected, editing);
}

// With the keys gone too, the next Refresh builds rows again as soon as there is a property to
// show.
void CLitPropListCtrl::ClearRows() {
    m_items.clear();
    m_keys.clear();
    RemoveAllRows();
}

CLitPropItem* CLitPropListCtrl::FindItem(const QString& key) const {
    const auto place = m_items.find(key);
    return place == m_items.end() ? nullptr : place->second;
}

LitRef<CLitPropertySet> CLitPropListCtrl::GetSelectedRowProperties() const {
    const auto set = LitMake<CLitPropertySet>();
    for (const QString& key : GetSelectedRowKeys())
        set->AddProperty(LitClone(FindItem(key)->GetProperty()));
    return set->GetCount() > 0 ? set : nullptr;
}

std::set<QString> CLitPropListCtrl::GetSelectedRowKeys() const {
    std::set<QString> keys;
    // Group rows fail the cast, so a selected heading adds no key.
    for (const CLitPropRow* const row : GetSelectedRows())
        if (const auto* const item = dynamic_cast<const CLitPropItem*>(row))
            keys.insert(item->GetProperty().GetName());
    return keys;
}

// Remembered by category number, because Rebuild replaces the group rows themselves. The cast
// needs a row that was made as a CLitGroupItem.
void CLitPropListCtrl::OnGroupToggled(CLitPropRow& group) {
    const std::int32_t category = static_cast<CLitGroupItem&>(group).GetCategory();
    if (group.m_bExpanded)
        m_collapsed.erase(category);
    else
        m_collapsed.insert(category);
}

// Edits

void CLitPropListCtrl::OnPropertyEdited(const LitRef<CLitProperty>& property, bool intermediate) {
    const auto changes = LitMake<CLitPropertySet>();
    changes->AddProperty(property);
    // Put into the same set as the choice, so that ApplyChanges gets both in one call.
    changes->AddProperty(MakeLinkedName(*property));
    ApplyChanges(*changes, intermediate);
}

void CLitPropListCtrl::KeepRowsWhile(const std::function<void()>& dialog) {
    {
        // A refresh may come due while the dialog is open. Refresh then only sets its bit and
        // returns, and the test below asks again.
        const QScopedValueRollback waiting(m_bRefreshEnabled, false);
        dialog();
    }
    if (IsUpdateWanted()) RequestRefresh();
}

void CLitPropListCtrl::ApplyChanges(const CLitPropertySet& changes, bool intermediate) {
    // Values in the middle of a drag don't touch the set; m_onChanged hears only of the final one.
    if (intermediate) return;
    if (!m_set) m_set = LitMake<CLitPropertySet>();
    std::vector<CLitProperty*> properties;
    changes.GetProperties(properties);
    for (CLitProperty* const property : properties)
        m_set->SetProperty(property);
    if (m_onChanged) m_onChanged();
}

// When to refresh

void CLitPropListCtrl::RequestRefresh() {
    ModifyUpdateMask(PENDING_VALUES, 0);
    // Three calls in a row schedule one refresh: the first sets the flag and the others see it.
    // While suspended, the flag is left alone, as nothing is scheduled that could clear it.
    if (IsSuspended() || std::exchange(m_bRefreshRequested, true)) return;
    platform::refreshLater(this, [this] {
        // Cleared first, so that a request made during the update schedules another.
        m_bRefreshRequested = false;
        UpdateIfActive();
    });
}

void CLitPropListCtrl::Update(std::uint32_t) {
    // No need to pass `rebuild`: a PENDING_ROWS bit in the mask has the same effect.
    if (IsUpdateWanted()) Refresh();
}

void CLitPropListCtrl::OnShownPropertiesChanged(CLitObject* sender) {
    const auto* const manager = dynamic_cast<CLitPropertyManager*>(sender);
    // Adds to the mask, so the bit for values that RequestRefresh sets doesn't cancel the rebuild.
    if (manager && manager->m_bForcedRebuild) ModifyUpdateMask(PENDING_ROWS, 0);
    RequestRefresh();
}

void CLitPropListCtrl::OnVornicSwitch(bool after, CLitVornic* core) {
    CLitIObsUIEvent::OnVornicSwitch(after, core);
    // The rows go before the switch, while the old document is still current, and are built again
    // from the event loop after it.
    if (after)
        RequestRefresh();
    else
        ClearRows();
}

void CLitPropListCtrl::showEvent(QShowEvent* event) {
    CLitPropRowView::showEvent(event);
    OnWindowShown(this, true);
}

void CLitPropListCtrl::hideEvent(QHideEvent* event) {
    CLitPropRowView::hideEvent(event);
    OnWindowShown(this, false);
}

void CLitPropListCtrl::contextMenuEvent(QContextMenuEvent* event) {
    if (!m_pCommands)
        m_pCommands = new CLitCommands(
            this, [this](int command, CLitUICommand* state) { return OnCmdMsg(command, state); });
    CLitMenu menu(*m_pCommands, this);
    menu.LoadMenu(PROPERTY_GRID_MENU);
    menu.ShowAt(event->globalPos());
}
