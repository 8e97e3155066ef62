/*
 * Decides whether a settings page may be edited and which help topic it opens, by looking up the
 * widget tree for the property sheet around it.
 */
#include "gui/pages/LitPageVornic.h"

#include "gui/controls/sheets/LitTreePropSheetCtrl.h"

namespace {

/// The help has topics of their own for the defaults.
constexpr std::uint32_t DEFAULTS_HELP_OFFSET = 0x100000;

} // namespace

CLitTreePropSheetCtrl* CLitPageVornic::FindSheet() const {
    for (QWidget* above = parentWidget(); above; above = above->parentWidget())
        if (auto* const sheet = dynamic_cast<CLitTreePropSheetCtrl*>(above)) return sheet;
    return nullptr;
}

bool CLitPageVornic::IsEditable() const {
    const CLitTreePropSheetCtrl* const sheet = FindSheet();
    if (!sheet) return true;
    // The walk begins at the page itself and ends below the sheet, so a disabled page also locks
    // the pages nested in it.
    for (const QWidget* holder = this; holder != sheet; holder = holder->parentWidget())
        if (const auto* const page = dynamic_cast<const CLitPageData*>(holder);
            page && sheet->IsPageDisabled(*page))
            return false;
    return !sheet->m_canApplyOptions || sheet->m_canApplyOptions();
}

std::uint32_t CLitPageVornic::GetHelpId() const {
    return CLitPageData::GetHelpId() + (EditsDefaults() ? DEFAULTS_HELP_OFFSET : 0);
}
