#include "gui/pages/application/LitPageGeneralSettings.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/pages/application/LitLanguageSelect.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

namespace {

constexpr int GENERAL_DIALOG = 14294, GENERAL_ICON = 13617;
constexpr int TEXT_RESTART_FOR_LANGUAGE = 14238, TEXT_RESET_LAYOUT = 14239,
              TEXT_RESET_PROMPTS = 14240;
/// Minutes.
constexpr int LONGEST_SAVE_INTERVAL = 71500;

const CLitPageRegistrar s_generalPage(LitPreferencesPlace::General, LitPageKey::General,
                                      CLitPageRegistrar::Make<CLitPageGeneralSettings>);

} // namespace

CLitPageGeneralSettings::CLitPageGeneralSettings() : CLitPagePreferences(GENERAL_DIALOG) {
    SetPageIconId(GENERAL_ICON);
    const CLitAppInfo& program = CLitAppInfo::Instance();
    const bool all = !program.IsPlayerProgram() && !program.IsKind9Or10();
    const auto resetPrompts = [this] {
        if (Confirm(TEXT_RESET_PROMPTS)) platform::forgetAnswers();
    };
    const auto resetLayout = [this] {
        if (Confirm(TEXT_RESET_LAYOUT, CLitAppInfo::Instance().GetProductName()))
            s_bResetGuiLayoutRequested = true;
    };
    AddRows({
        Row::Heading(ID_INTERFACE_HEADING),
        Row::Custom(
            ID_LANGUAGE, [this] { return CreateLanguageList(); }, "Language")
            .ShownIf(!program.IsEmbeddedControl()),
        Row::Unsigned(ID_MAX_UNDO, "MaxUndo")
            .Via(&CLitPreferences::GetMaxUndo, &CLitPreferences::SetMaxUndo)
            .ShownIf(!program.IsKind9Or10()),
        Row::Check(ID_MINI_TOOLBAR, "MiniToolbar").ShownIf(all),
        Row::Check(ID_SMART_DOCKING, "SmartDocking").ShownIf(all),
        Row::Button(ID_RESET_PROMPTS, resetPrompts)
            .ShownIf(all || program.GetKind() == CLitAppInfo::LIT_APP_PLAYER),
        Row::Button(ID_RESET_LAYOUT, resetLayout).Beside().ShownIf(all),
        Row::CheckHeading(ID_AUTO_SAVE, "AutoSave").ShownIf(all),
        Row::Unsigned(ID_INTERVAL, "AutoSaveInterval")
            .Range(0, LONGEST_SAVE_INTERVAL)
            .Unit(QStringLiteral("min"))
            .EnabledBy(ID_AUTO_SAVE)
            .ShownIf(all),
        Row::Text(ID_BACKUP_FOLDER).ReadOnly().EnabledBy(ID_AUTO_SAVE).ShownIf(all),
    });
    SetValue(ID_BACKUP_FOLDER, CLitIO::GetSpecialFolder() + QStringLiteral("Bak"));
}

QString CLitPageGeneralSettings::GetShownLanguage() const {
    const QString chosen = GetValue(ID_LANGUAGE).toString();
    return chosen.isEmpty() ? platform::textLanguage() : ToLanguageCode(chosen);
}

QWidget* CLitPageGeneralSettings::CreateLanguageList() {
    auto* const list = new CLitLanguageSelect;
    list->SelectLanguage(GetShownLanguage());
    list->m_onChoice = [this, list](int) {
        SetValue(ID_LANGUAGE, list->GetSelectedLanguage());
        OnEdited();
    };
    return list;
}

void CLitPageGeneralSettings::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
    if (auto* const list = FindControl<CLitLanguageSelect>(*this, ID_LANGUAGE))
        list->SelectLanguage(GetShownLanguage());
}

void CLitPageGeneralSettings::SaveValues() {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString before = preferences.GetLanguage();
    CLitPagePreferences::SaveValues();
    if (preferences.GetLanguage() != before)
        platform::tell(
            platform::text(TEXT_RESTART_FOR_LANGUAGE, {CLitAppInfo::Instance().GetProductName()}),
            platform::PromptIcon::Information);
}
