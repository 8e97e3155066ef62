/*
 * Builds a page with a language list and a check box, both bound to IO properties that the base
 * class copies. The list is a custom widget, so it is kept in step by hand: a choice is written to
 * its row's value, and a load selects that value in the list again.
 */
#include "gui/pages/output/LitPageLocalization.h"

#include "gui/pages/application/LitLanguageSelect.h"

namespace {

constexpr int LOCALIZATION_DIALOG = 13732, LOCALIZATION_CAPTION = 13646, LOCALIZATION_ICON = 13617;

} // namespace

CLitPageLocalization::CLitPageLocalization()
    : CLitPageIOSettings(LOCALIZATION_DIALOG, LOCALIZATION_CAPTION) {
    SetPageIconId(LOCALIZATION_ICON);
    AddRows({
        Row::Custom(
            ID_LANGUAGE, [this] { return CreateLanguageList(); }, "IOLanguage"),
        Row::Check(ID_64_BITS, "IOPackage64Bits"),
    });
}

QWidget* CLitPageLocalization::CreateLanguageList() {
    auto* const list = new CLitLanguageSelect(true);
    list->SelectLanguage(GetValue(ID_LANGUAGE).toString());
    // The value is stored before OnEdited, so whatever reacts to the edit already reads the new
    // language.
    list->m_onChoice = [this, list](int) {
        SetValue(ID_LANGUAGE, list->GetSelectedLanguage());
        OnEdited();
    };
    return list;
}

void CLitPageLocalization::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    CLitPageIOSettings::LoadFromProperties(set);
    // A load can come before the list exists; CreateLanguageList then reads the loaded value
    // itself.
    if (auto* const list = FindControl<CLitLanguageSelect>(*this, ID_LANGUAGE))
        list->SelectLanguage(GetValue(ID_LANGUAGE).toString());
}
