/*
 * Stacks several pages of document properties in one page. AddHostedPage gives each a heading and
 * a row of its own, and the overrides then pass calls on to the hosted pages in the order they
 * were added. The montage holds no settings itself: loading and saving run through each hosted
 * page's own LoadValues and SaveValues, so each compares against the settings it loaded.
 */
#include "gui/pages/LitPageMontage.h"

#include <algorithm>

namespace {

constexpr int MONTAGE_DIALOG = 13634;
/// Title and place of each hosted page take the next two numbers.
constexpr int FIRST_MONTAGE_CONTROL = 200;

} // namespace

CLitPageMontageProperties::CLitPageMontageProperties(int captionId, int iconId)
    : CLitPagePropertiesBase(MONTAGE_DIALOG, captionId) {
    SetPageIconId(iconId);
}

void CLitPageMontageProperties::AddHostedPage(std::unique_ptr<CLitPagePropertiesBase> page,
                                              const QString& title) {
    // Taken before the page joins the list, so the first page gets 200 for its heading and 201 for
    // itself, the second 202 and 203.
    const int id = FIRST_MONTAGE_CONTROL + 2 * int(m_hosted.size());
    // The list keeps plain pointers; setParent makes the montage the owner, and Qt deletes the
    // pages with it.
    CLitPagePropertiesBase* const hosted = m_hosted.emplace_back(page.release());
    hosted->setParent(this);
    hosted->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    // An edit in a hosted page counts as an edit of the montage, which is what the surrounding
    // sheet knows.
    hosted->m_onEdited = [this] { OnEdited(); };
    // Create runs when the row calls this function, not while the page is being added.
    const auto create = [hosted] {
        hosted->Create();
        return hosted;
    };
    AddRows(
        {Row::Heading(id).Labelled(title).ShownIf(!title.isEmpty()), Row::Custom(id + 1, create)});
}

// Reaches only the pages added so far, which is why AddHostedPage has to come first. The same
// holds for the context.
void CLitPageMontageProperties::SetVornic(CLitVornic* core) {
    CLitPagePropertiesBase::SetVornic(core);
    for (auto* const page : m_hosted)
        page->SetVornic(core);
}

void CLitPageMontageProperties::SetContext(LitPageContext context) {
    CLitPagePropertiesBase::SetContext(context);
    for (auto* const page : m_hosted)
        page->SetContext(context);
}

// The first hosted page speaks for the whole montage.
std::uint32_t CLitPageMontageProperties::GetHelpId() const {
    return m_hosted.empty() ? CLitPagePropertiesBase::GetHelpId() : m_hosted.front()->GetHelpId();
}

void CLitPageMontageProperties::LoadValues() {
    for (auto* const page : m_hosted)
        page->LoadValues();
}

void CLitPageMontageProperties::SaveValues() {
    for (auto* const page : m_hosted)
        page->SaveValues();
}

// Stops at the first page that refuses, so the pages after it are neither checked nor able to
// report.
bool CLitPageMontageProperties::Validate(bool report) {
    return std::ranges::all_of(m_hosted, [report](auto* page) { return page->Validate(report); });
}

// Each page needs the montage's present setting for reporting errors before it moves its data. A
// failure ends the round, but the pages before it have already been updated.
bool CLitPageMontageProperties::UpdatePageData(bool save) {
    return std::ranges::all_of(m_hosted, [&](auto* page) {
        page->m_bReportErrors = m_bReportErrors;
        return page->UpdatePageData(save);
    });
}

void CLitPageMontageProperties::EnableControls(bool enable) {
    // A hosted page may not have created its controls yet.
    for (auto* const page : m_hosted)
        if (page->HasControls()) page->EnableControls(enable);
}

void CLitPageMontageProperties::CollectEditedProperties(std::set<QString>& keys) const {
    for (const auto* const page : m_hosted)
        page->CollectEditedProperties(keys);
}

void CLitPageMontageProperties::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    for (auto* const page : m_hosted)
        page->LoadFromProperties(set);
}

void CLitPageMontageProperties::SaveToProperties(CLitVornicPropertiesBase& set) {
    for (auto* const page : m_hosted)
        page->SaveToProperties(set);
}

void CLitPageMontageProperties::ReadFromDocument(CLitVornicProperties& set) {
    for (auto* const page : m_hosted)
        page->ReadFromDocument(set);
}

void CLitPageMontageProperties::WriteToDocument(const CLitVornicProperties& set) {
    for (auto* const page : m_hosted)
        page->WriteToDocument(set);
}
