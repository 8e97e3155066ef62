/*
 * Puts a toolbar above a property list and routes the toolbar's commands to both. The filter for
 * advanced settings is only a flag here: toggling it calls the owner, which is expected to call
 * Show() with a set to list. A free function carries single values from one property set to
 * another.
 */
#include "gui/pages/LitSettingsGrid.h"

#include "engine/commands/LitCommandIds.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/sheets/LitPropertyValue.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/panels/properties/LitPropListCtrl.h"

#include <QBoxLayout>

namespace {

constexpr int SETTINGS_TOOL_BAR = 14234;
constexpr QSize SETTINGS_BUTTON_SIZE(16, 16);

} // namespace

CLitSettingsGrid::CLitSettingsGrid(CLitVornic* core, bool advancedOnly)
    : m_pList(new CLitPropListCtrl), m_bAdvancedOnly(advancedOnly) {
    AddCommand(
        COMMAND_ADVANCED_ONLY,
        [this] {
            // Comes before the flag changes, so that a value still being typed reaches its
            // property before the owner lists the settings anew.
            EndEditing();
            m_bAdvancedOnly = !m_bAdvancedOnly;
            // The owner must have set this by now, since calling an empty std::function throws.
            m_onFilterChanged();
        },
        [this](CLitUICommand& state) { state.SetCheck(m_bAdvancedOnly); });
    auto* const commands = new CLitCommands(this, [this](int command, CLitUICommand* state) {
        // The grid's own commands come first, and the list gets those that the grid doesn't
        // handle.
        return OnCmdMsg(command, state) || m_pList->OnCmdMsg(command, state);
    });
    auto* const bar = new CLitToolBar(*commands);
    bar->LoadToolBar(SETTINGS_TOOL_BAR);
    bar->setIconSize(SETTINGS_BUTTON_SIZE);
    m_pList->SetVornic(core);
    m_pList->setFrameShape(QFrame::StyledPanel);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(bar);
    column->addWidget(m_pList, 1);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void CLitSettingsGrid::Show(const LitRef<CLitPropertySet>& set) {
    ApplyEnumLabels(BuildEnumLabelTable(), *set);
    m_pList->SetPropertySet(set);
    m_pList->Refresh();
}

void CLitSettingsGrid::EndEditing() {
    // Taking the focus away from the open editor is what ends the editing.
    if (m_pList->IsEditing()) m_pList->setFocus();
}

void CopySettingValue(const CLitPropertySet& from, CLitPropertySet& to, QStringView key) {
    const QVariant value = GetPageValue(from.FindPropertyByName(key));
    CLitProperty* const target = to.FindPropertyByName(key);
    if (value.isValid() && value != GetPageValue(target)) SetPageValue(target, value);
}
