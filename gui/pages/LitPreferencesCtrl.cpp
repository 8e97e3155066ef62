/*
 * Keeps a working copy of the preferences in step with the pages and with the preset list above
 * them. An edit on a page is saved into the copy, which is then compared with the presets to pick
 * the list's entry. A chosen preset or a loaded profile goes the other way, from the copy into the
 * pages. Apply() bypasses the copy: it saves the pages directly and then stores the settings.
 */
#include "gui/pages/LitPreferencesCtrl.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/pages/LitPagePreferences.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <utility>

namespace {

constexpr int TEXT_PREFERENCES_HEADER = 13695, TEXT_NOT_STORED = 70042;
constexpr int PREFERENCES_TREE_WIDTH = 200;
constexpr QSize PREFERENCES_ICON_SIZE(24, 24);

/// Its picture has the number of its text.
constexpr struct {
    CLitPreferencesCtrl::Preset m_type;
    int m_nText;
} PRESET_ITEMS[] = {{CLitPreferencesCtrl::PRESET_STANDARD, 14257},
                    {CLitPreferencesCtrl::PRESET_HIGH_QUALITY, 14252},
                    {CLitPreferencesCtrl::PRESET_HIGH_SPEED, 14251},
                    {CLitPreferencesCtrl::PRESET_SAFE, 14253},
                    {CLitPreferencesCtrl::PRESET_CUSTOMIZED, 14254}};

} // namespace

void LitStoreSettings(bool report) {
    {
        // The inner block destroys the batch before isSaved() is asked below.
        const platform::RegistryBatch batch;
        CLitVornicPreferences::GetInstance().SaveToPreferencesKey();
        CLitPreferences::GetInstance().SavePreferences(true, false, true);
    }
    if (report && !CLitPreferences::GetRegistryKey().isSaved())
        platform::tell(platform::text(TEXT_NOT_STORED));
}

CLitPreferencesCtrl::CLitPreferencesCtrl()
    : m_nPresetType(int(CLitPreferences::GetInstance().GetTypeSettings())) {
    SetTitle(TEXT_PREFERENCES_HEADER);
    SetTreeWidth(PREFERENCES_TREE_WIDTH);
    m_sImageSize = PREFERENCES_ICON_SIZE;
    m_bShowProfileSelector = true;
    m_bRememberActivePage = true;
    GetPages().m_bApplyAllPages = true;
}

void CLitPreferencesCtrl::AddPages() {
    CLitPageRegistrar::AddPreferencesPages(*this, {.m_pVornic = GetVornic()});
}

void CLitPreferencesCtrl::OnPagesAdded() {
    for (CLitPageVornic* const page : GetPages().GetPagesOf<CLitPageVornic>())
        page->SetVornic(GetVornic());
    SyncWorkingPreferences(CLitPreferences::GetInstance());
}

QString CLitPreferencesCtrl::GetDisabledPageKeys() const {
    return CLitPreferences::GetDisableApplicationPreferencesPages();
}

void CLitPreferencesCtrl::FillProfiles() {
    CLitComboBox& list = *GetProfileCombo();
    for (const auto& [type, text] : PRESET_ITEMS) {
        if (type == PRESET_CUSTOMIZED) list.AddCaption({});
        list.addItem(platform::text(text), int(type));
        list.SetItemImage(list.count() - 1, text);
        // The user can't pick this entry. SelectPreset() sets it when the working preferences
        // match no preset.
        list.SetItemSelectable(list.count() - 1, type != PRESET_CUSTOMIZED);
    }
}

void CLitPreferencesCtrl::OnProfileChanged() {
    const int type = GetProfileCombo()->currentData().toInt();
    if (!CLitPreferences::HasPreset(type)) return;
    // Remembered so that FindPresetType() prefers this preset if others match the same values.
    m_nPresetType = type;
    // A copy: the pages will write into what the working preferences share with it.
    m_WorkingPreferences->Merge(*LitClone(CLitPreferences::GetPreset(type)));
    LoadPagesFromPreferences(*m_WorkingPreferences);
}

void CLitPreferencesCtrl::OnPageEdited(CLitPageData& page) {
    auto* const edited = dynamic_cast<CLitPagePreferences*>(&page);
    if (!edited) return;
    // This save happens while the user is still editing, so the page reports no errors. The flag
    // gets its old value back on return, and Apply() is not affected.
    const QScopedValueRollback quiet(page.m_bReportErrors, false);
    edited->SaveToPreferences(*m_WorkingPreferences);
    SelectPreset(FindPresetType());
}

void CLitPreferencesCtrl::LoadPagesFromPreferences(const CLitPreferences& preferences) {
    for (auto* const page : GetPages().GetPagesOf<CLitPagePreferences>())
        page->LoadFromPreferences(preferences);
}

void CLitPreferencesCtrl::SyncWorkingPreferences(const CLitPreferences& preferences) {
    // A caller may pass GetWorkingPreferences() itself, and then there is nothing to copy.
    if (&preferences != &*m_WorkingPreferences) m_WorkingPreferences->CopyFrom(preferences);
    SelectPreset(FindPresetType());
}

void CLitPreferencesCtrl::LoadProfile(const QString& path) {
    // Only the path is kept for Apply(), which reads the file again into the application's
    // preferences. Until then the profile lives in the working copy and the pages.
    m_profile = path;
    m_WorkingPreferences->ReadProfile(path);
    m_WorkingPreferences->ApplyNavigationMaps();
    LoadPagesFromPreferences(*m_WorkingPreferences);
    SelectPreset(FindPresetType());
}

void CLitPreferencesCtrl::SaveProfile(const QString& path) {
    GetPages().PreparePages();
    // The pages save into a clone, so that writing a file changes neither the working copy nor the
    // selected preset. The clone also supplies the values that no page shows.
    const LitRef<CLitPreferences> shown = LitClone(*m_WorkingPreferences);
    for (auto* const page : GetPages().GetPagesOf<CLitPagePreferences>())
        page->SaveToPreferences(*shown);
    shown->ExportXml(path, false);
}

int CLitPreferencesCtrl::FindPresetType() const {
    std::vector<std::int32_t> matches;
    m_WorkingPreferences->FindMatchingPresets(matches);
    if (matches.empty()) return PRESET_CUSTOMIZED;
    // Several presets can match at once. The present one is kept while it is among them, so the
    // list doesn't jump: with matches 0 and 4, a present 4 stays 4, but a present 2 becomes 0.
    return std::ranges::count(matches, m_nPresetType) ? m_nPresetType : matches.front();
}

void CLitPreferencesCtrl::SelectPreset(int type) {
    m_nPresetType = type;
    GetProfileCombo()->SelectByItemData(type);
}

bool CLitPreferencesCtrl::Apply() {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Validation comes before the import, so a refusal leaves the loaded profile pending for the
    // next attempt.
    if (!GetPages().ValidateAll()) return false;
    // A profile also holds values that no page shows.
    if (!m_profile.isEmpty()) preferences.ImportXml(std::exchange(m_profile, {}), false);
    // This must follow the import: what the user changed on the pages after loading the profile
    // then wins over the file. The import has also emptied m_profile, so a second Apply() doesn't
    // bring the file's values back.
    GetPages().SaveAll();
    GetPages().EnableAllPages(true); // by what holds now

    preferences.SetTypeSettings(std::uint32_t(m_nPresetType));
    LitStoreSettings(true);
    if (GetVornic() && GetVornic()->GetPropertyManager())
        GetVornic()->GetPropertyManager()->RefreshSelection();
    return true;
}
