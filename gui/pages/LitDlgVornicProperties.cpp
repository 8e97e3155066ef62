/*
 * Shows the pages of document properties for one of three contexts: the open document,
 * synchronisation or the defaults. The constructor picks title and state name by context and hands
 * the core to the page control. Apply saves the pages and then reloads them all.
 */
#include "gui/pages/LitDlgVornicProperties.h"

#include "gui/pages/document/LitSettingsStep.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"

#include <optional>

namespace {

constexpr int TEXT_DOCUMENT_PROPERTIES = 13632, TEXT_SYNC_PROPERTIES = 13610;
constexpr int TEXT_DEFAULT_PROPERTIES = 13592;
constexpr QSize PROPERTIES_ICON_SIZE(24, 24);

int GetPropertiesTitle(LitPageContext context) {
    if (context == LitPageContext::Sync) return TEXT_SYNC_PROPERTIES;
    return context == LitPageContext::Document ? TEXT_DOCUMENT_PROPERTIES : TEXT_DEFAULT_PROPERTIES;
}

} // namespace

CLitDlgVornicProperties::CLitDlgVornicProperties(LitPageContext context, CLitVornic* core,
                                                 QWidget* parent)
    : CLitTreePropSheet(GetPropertiesTitle(context), parent),
      m_pEdited(context == LitPageContext::Document ? core : nullptr) {
    auto control = std::make_unique<CLitVornicTreePropSheetCtrl>(context);
    control->SetVornic(core);
    control->m_sImageSize = PROPERTIES_ICON_SIZE;
    SetPageCtrl(std::move(control));
    SetStateName(context == LitPageContext::Defaults ? QStringLiteral("DocumentPreferences")
                                                     : QStringLiteral("DocumentProperties"));
}

bool CLitDlgVornicProperties::Apply() {
    {
        // The inner block ends the step before the pages are reloaded, and also when Apply of the
        // base class fails.
        std::optional<LitSettingsStep> step;
        if (m_pEdited) step.emplace(*m_pEdited);
        if (!CLitTreePropSheet::Apply()) return false;
    }
    // Some settings follow others: the parts list its sheet, the accuracy the unit.
    GetPageCtrl().GetPages().LoadAllValues();
    return true;
}
