/*
 * Builds the preferences dialog around a CLitPreferencesCtrl and adds two buttons that load and
 * save a profile file. Both handlers ask for a path and hand it to the control, which does the
 * reading and writing. Cancelling the file dialog yields an empty path and ends the action.
 */
#include "gui/pages/LitPropSheetPreferences.h"

#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/pages/LitPagePreferences.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "platform/Texts.h"

#include <QHBoxLayout>
#include <QPushButton>

namespace {

constexpr int TEXT_APPLICATION_PREFERENCES = 14237;
constexpr int TEXT_LOAD_BUTTON = 14233, TEXT_LOAD_PROFILE = 14234;
constexpr int TEXT_SAVE_BUTTON = 14236, TEXT_SAVE_PROFILE = 14235;
constexpr int TEXT_PROFILE_FILTER = 76001;
constexpr int PICTURE_APPLICATION = 128;

/// Empty when the user cancelled.
QString AskForProfile(platform::FileTask task, int title, QWidget* owner) {
    CLitFileDialog dialog(
        {.task = task,
         .filter = platform::text(TEXT_PROFILE_FILTER) + QStringLiteral("|*.set|"),
         .title = platform::text(title),
         .owner = owner});
    return dialog.DoModal() ? dialog.GetPathName() : QString();
}

} // namespace

CLitPropSheetPreferences::CLitPropSheetPreferences(CLitVornic* core, QWidget* parent)
    : CLitTreePropSheet(TEXT_APPLICATION_PREFERENCES, parent) {
    auto control = std::make_unique<CLitPreferencesCtrl>();
    control->m_headerIcon = GetCommandIcon(PICTURE_APPLICATION);
    // The control hands its core to the pages when they are added, so it gets the core before the
    // sheet takes it over.
    control->SetVornic(core);
    SetPageCtrl(std::move(control));
    SetStateName(QStringLiteral("Preferences"));
}

CLitPreferencesCtrl& CLitPropSheetPreferences::GetPreferencesCtrl() const {
    // The cast holds because the constructor installs a control of just this type. Another type
    // given to SetPageCtrl() would break it.
    return static_cast<CLitPreferencesCtrl&>(GetPageCtrl());
}

void CLitPropSheetPreferences::CreateExtraControls(QHBoxLayout& row) {
    const auto add = [&](int id, int text, void (CLitPropSheetPreferences::*onClick)()) {
        auto* const button = NewControl<QPushButton>(id, platform::text(text));
        // Qt makes push buttons in a dialog auto-default, and Enter could then press one of these
        // instead of the dialog's default button.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, onClick);
        row.addWidget(button);
    };
    add(ID_LOAD, TEXT_LOAD_BUTTON, &CLitPropSheetPreferences::OnLoadProfile);
    add(ID_SAVE, TEXT_SAVE_BUTTON, &CLitPropSheetPreferences::OnSaveProfile);
}

void CLitPropSheetPreferences::OnLoadProfile() {
    const QString path = AskForProfile(platform::FileTask::Open, TEXT_LOAD_PROFILE, this);
    // The check comes first, so a refused file leaves the pages and the pending profile as they
    // were.
    if (!path.isEmpty() && CLitPagePreferences::CheckSettingsFile(path))
        GetPreferencesCtrl().LoadProfile(path);
}

void CLitPropSheetPreferences::OnSaveProfile() {
    // If the pages can't be updated, the user isn't even asked for a file name.
    if (!GetPageCtrl().GetPages().UpdateAllPages(true)) return;
    const QString path = AskForProfile(platform::FileTask::Save, TEXT_SAVE_PROFILE, this);
    if (!path.isEmpty()) GetPreferencesCtrl().SaveProfile(path);
}
