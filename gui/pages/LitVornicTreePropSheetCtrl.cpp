/*
 * Hosts the document property pages for one context, which selects the title, the locked pages and
 * the way failures are reported. The page set and the core must be set before the pages are
 * created, because AddPages() passes both to the registrar. Once added, each page gets the core
 * and the context. Apply() saves the pages through the base class, then stores the settings and
 * notifies the observers.
 */
#include "gui/pages/LitVornicTreePropSheetCtrl.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/pages/LitPagePropertiesBase.h"
#include "gui/pages/LitPreferencesCtrl.h"

namespace {

constexpr int TEXT_EDIT_DEFAULTS = 13593, TEXT_MODIFY_DOCUMENT = 13697;
constexpr int PROPERTIES_TREE_WIDTH = 200, OPTIONS_TREE_WIDTH = 160;

} // namespace

CLitVornicTreePropSheetCtrl::CLitVornicTreePropSheetCtrl(LitPageContext context)
    : m_context(context) {
    // Only Defaults counts here. OpenDialog takes the title and icon of a document, although its
    // pages edit defaults.
    const bool defaults = context == LitPageContext::Defaults;
    SetTitle(defaults ? TEXT_EDIT_DEFAULTS : TEXT_MODIFY_DOCUMENT);
    if (!defaults) m_headerIcon = GetCommandIcon(COMMAND_DOCUMENT_PROPERTIES);
    SetTreeWidth(PROPERTIES_TREE_WIDTH);
    m_bRememberActivePage = true;
    GetPages().m_bApplyAllPages = true;
}

CLitVornicTreePropSheetCtrl::~CLitVornicTreePropSheetCtrl() = default;

std::unique_ptr<CLitVornicTreePropSheetCtrl>
CLitVornicTreePropSheetCtrl::MakeOptionsPanel(LitPageContext context, std::uint32_t sets,
                                              CLitVornic* core) {
    auto panel = std::make_unique<CLitVornicTreePropSheetCtrl>(context);
    panel->SetPageSet(sets);
    panel->SetVornic(core);
    // Replaces the width of 200 that the constructor has set with 160.
    panel->SetTreeWidth(OPTIONS_TREE_WIDTH);
    panel->m_bShowHeader = false;
    panel->m_bShowPageCaption = false;
    panel->m_bShowFrame = true;
    return panel;
}

void CLitVornicTreePropSheetCtrl::AddPages() {
    CLitPageRegistrar::AddPropertiesPages(*this, {m_nPageSet, m_context, GetVornic()});
}

void CLitVornicTreePropSheetCtrl::OnPagesAdded() {
    for (CLitPageVornic* const page : GetPages().GetPagesOf<CLitPageVornic>()) {
        page->SetVornic(GetVornic());
        page->SetContext(m_context);
    }
}

QString CLitVornicTreePropSheetCtrl::GetDisabledPageKeys() const {
    // Here neither of the lists of disabled pages applies.
    if (m_context == LitPageContext::Sync) return {};
    return m_context == LitPageContext::Defaults
               ? CLitPreferences::GetDisableDefaultDocumentPropertiesPages()
               : CLitPreferences::GetDisableDocumentPropertiesPages();
}

void CLitVornicTreePropSheetCtrl::SavePagesToProperties(CLitVornicPropertiesBase& set) {
    for (auto* const page : GetPages().GetPagesOf<CLitPagePropertiesBase>())
        page->SaveToProperties(set);
}

bool CLitVornicTreePropSheetCtrl::Apply() {
    // When the base class refuses, nothing is stored and no observer is told.
    if (!CLitTreePropSheetCtrl::Apply()) return false;

    // The user hears of a failed store only when editing the defaults. In the other contexts it
    // stays silent.
    LitStoreSettings(m_context == LitPageContext::Defaults);
    // Brings the working copy in line with the instance just stored. The qualified name calls the
    // property set's own Assign(), even if a derived class declares another.
    CLitVornicPreferences::GetWorkingCopy().CLitPropertySet::Assign(
        CLitVornicPreferences::GetInstance());
    if (GetVornic()) GetVornic()->Send(&CLitIObsVornic::OnDocumentPropertiesApplied);
    return true;
}
