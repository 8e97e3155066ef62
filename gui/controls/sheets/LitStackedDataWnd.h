#pragma once

#include "gui/controls/frame/LitStackedWnd.h"

class CLitPageData;

/// Stacked pages that are loaded, checked and saved together.
class CLitStackedDataWnd : public CLitStackedWnd {
public:
    using CLitStackedWnd::CLitStackedWnd;

    /// All panes of this class, in order.
    template <class Page>
    std::vector<Page*> GetPagesOf() const {
        std::vector<Page*> pages;
        for (int index = 0; index < GetCount(); ++index)
            if (auto* const page = dynamic_cast<Page*>(GetPane(index))) pages.push_back(page);
        return pages;
    }
    std::vector<CLitPageData*> GetDataPages() const;
    /// Null for none.
    CLitPageData* GetActivePage() const;
    /// False when the page isn't one of these.
    bool ShowPageData(const CLitPageData& page);

    void LoadAllValues();
    /// What is being typed counts, and pages that show values of others have them.
    void PreparePages();
    /// Of the pages that have controls. A page whose input can't be read is shown, and says why.
    bool UpdateAllPages(bool save);
    /// A page that isn't editable stays disabled.
    void EnableAllPages(bool enable);
    /// Before SaveAll(), so that a page that refuses leaves everything as it was. It is shown, and
    /// says why. Pages that can't be reached take no part in either.
    bool ValidateAll();
    void SaveAll();

    /// Pages that were never shown are applied too.
    bool m_bApplyAllPages = false;

private:
    std::vector<CLitPageData*> GetAppliedPages() const;
};
