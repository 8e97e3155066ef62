#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"

/// Stores the preferences and the defaults of documents, as a dialog has changed them. With
/// `report`, the user is told when that fails.
void LitStoreSettings(bool report);

/// The pages of the application's preferences, and the list of presets above them. The list always
/// names the preset that the pages' values follow.
class CLitPreferencesCtrl : public CLitTreePropSheetCtrl, public CLitVornicHandler {
public:
    enum Preset {
        PRESET_STANDARD,
        PRESET_CUSTOMIZED,
        PRESET_HIGH_SPEED,
        PRESET_HIGH_QUALITY,
        PRESET_SAFE
    };

    CLitPreferencesCtrl();

    /// Also stores the preferences.
    bool Apply() override;

    /// Contents of the pages.
    const CLitPreferences& GetWorkingPreferences() const { return *m_WorkingPreferences; }
    void LoadPagesFromPreferences(const CLitPreferences& preferences);
    /// The pages show these now.
    void SyncWorkingPreferences(const CLitPreferences& preferences);
    /// The pages show what the file holds. The preferences follow it only with Apply().
    void LoadProfile(const QString& path);
    /// Writes what the pages show.
    void SaveProfile(const QString& path);

protected:
    void AddPages() override;
    void OnPagesAdded() override;
    QString GetDisabledPageKeys() const override;
    void FillProfiles() override;
    void OnProfileChanged() override;
    void OnPageEdited(CLitPageData& page) override;

private:
    /// The present one if the working preferences still follow it.
    int FindPresetType() const;
    void SelectPreset(int type);

    LitValue<CLitPreferences> m_WorkingPreferences;
    int m_nPresetType;
    /// Loaded, but not applied yet.
    QString m_profile;
};
