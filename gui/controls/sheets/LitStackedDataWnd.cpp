/*
 * Runs loading, checking and saving over a stack of pages. ValidateAll() first reads the controls
 * into their pages, then prepares the pages and asks those that take part; the first refusal ends
 * it with that page in front. SaveAll() picks its pages by the same rule.
 */
#include "gui/controls/sheets/LitStackedDataWnd.h"

#include "gui/controls/sheets/LitPageData.h"

#include <QScopedValueRollback>

namespace {

bool UpdatePageQuietly(CLitPageData& page, bool save) {
    // Restores the former flag on every way out, also by an exception.
    const QScopedValueRollback quiet(page.m_bReportErrors, false);
    return page.UpdatePageData(save);
}

} // namespace

std::vector<CLitPageData*> CLitStackedDataWnd::GetDataPages() const {
    return GetPagesOf<CLitPageData>();
}

CLitPageData* CLitStackedDataWnd::GetActivePage() const {
    return dynamic_cast<CLitPageData*>(GetPane(GetCurrentIndex()));
}

bool CLitStackedDataWnd::ShowPageData(const CLitPageData& page) {
    const int index = FindPane(&page);
    return index != NO_PAGE && ShowPane(index);
}

void CLitStackedDataWnd::LoadAllValues() {
    for (CLitPageData* const page : GetDataPages())
        page->LoadValues();
}

void CLitStackedDataWnd::PreparePages() {
    for (CLitPageData* const page : GetDataPages())
        page->PrepareApply(page == GetActivePage());
}

bool CLitStackedDataWnd::UpdateAllPages(bool save) {
    for (CLitPageData* const page : GetDataPages()) {
        if (!page->HasControls() || UpdatePageQuietly(*page, save)) continue;
        // The quiet pass has failed without a message. With the page in front, the second pass may
        // report the reason.
        ShowPageData(*page);
        page->UpdatePageData(save);
        return false;
    }
    return true;
}

void CLitStackedDataWnd::EnableAllPages(bool enable) {
    for (CLitPageData* const page : GetDataPages())
        if (page->HasControls()) page->EnableControls(enable && page->IsEditable());
}

std::vector<CLitPageData*> CLitStackedDataWnd::GetAppliedPages() const {
    std::vector<CLitPageData*> pages = GetDataPages();
    // Without a callback every page counts as reachable.
    std::erase_if(pages, [this](const CLitPageData* page) {
        return (!page->HasControls() && !m_bApplyAllPages) ||
               (m_isReachable && !m_isReachable(FindPane(page)));
    });
    return pages;
}

bool CLitStackedDataWnd::ValidateAll() {
    if (!UpdateAllPages(true)) return false;
    // Has to follow the reading of the controls and precede the first Validate(), which judges
    // prepared values.
    PreparePages();
    for (CLitPageData* const page : GetAppliedPages()) {
        if (page->Validate(true)) continue;
        ShowPageData(*page);
        return false;
    }
    return true;
}

void CLitStackedDataWnd::SaveAll() {
    for (CLitPageData* const page : GetAppliedPages())
        page->SaveValues();
}
