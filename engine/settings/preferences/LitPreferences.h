#pragma once

#include "engine/settings/document/LitPairFamilyGroupType.h"
#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/preferences/LitStoredValues.h"
#include "Fennix/object/LitNavigationMap.h"
#include "Fennix/property/LitPropertySet.h"

#include "platform/Registry.h"

#include <map>
#include <vector>

class CLitVornic;

/// How the program behaves for this user, whatever the document. Initialise() reads the values from
/// the registry and SavePreferences() writes them there; setting one changes it in memory alone.
class CLitPreferences : public CLitPropertySet {
public:
    static CLitPreferences& GetInstance();

    /// Empty, but for the navigation maps.
    CLitPreferences();
    CLitPreferences(const CLitPreferences& other);
    ~CLitPreferences() override;
    CLitPreferences* Clone() const override;
    /// With the navigation maps.
    virtual void CopyFrom(const CLitPreferences& source);

    /// Once, when the program starts and has told CLitAppInfo what it is: defaults, stored values,
    /// folders and environment. Takes the folder of the program.
    void Initialise(const QString& moduleFolder);
    /// True when every preference was stored.
    bool LoadPreferences(bool redraw);
    /// What was changed here. Player programs leave the user's folder as it is; a work folder that
    /// the user has chosen is saved on demand.
    void SavePreferences(bool redraw, bool isPlayer, bool withWorkFolder);
    /// Without the language and the folders and files of this computer.
    void ExportXml(const QString& path, bool redraw) const;
    /// What was exported, into a copy that the program doesn't follow yet.
    void ReadProfile(const QString& path);
    /// The same, and open documents follow.
    void ImportXml(const QString& path, bool redraw);

    /// Where the values are kept, for whoever writes a single one.
    static platform::RegistryKey GetRegistryKey();
    /// The same for this version of the program.
    static platform::RegistryKey GetVersionedRegistryKey();
    /// Settings of the administrator for all users.
    static platform::RegistryKey GetMachineRegistryKey();

    /// Every open document, so that changes reach it. Not counted; null is ignored.
    /// @{
    void RegisterDocument(CLitVornic* core);
    void UnregisterDocument(CLitVornic* core);
    void RedrawAllDocuments() const;
    /// @}

    void SetDefaults();
    /// Sets the defaults for programs other than players.
    void SetStandardDefaults();
    void SetPlayerDefaults();

    /// Preferences that go together, by number: 0 standard, 2 high speed, 3 high quality, 4 safe.
    /// @{
    using Presets = std::map<std::int32_t, LitRef<CLitPreferences>>;
    static const Presets& GetPresetTable();
    /// An empty one for a number without a preset.
    static const CLitPreferences& GetPreset(std::int32_t number);
    static bool HasPreset(std::int32_t number);
    /// Appends the numbers of those that the preferences follow now.
    void FindMatchingPresets(std::vector<std::int32_t>& numbers) const;
    /// @}

#define LIT_PREFERENCE LIT_DECLARE_SETTING
#define LIT_PREFERENCE_AS LIT_DECLARE_SETTING_AS
#define LIT_LATER_PREFERENCE LIT_DECLARE_SETTING
#define LIT_LATER_PREFERENCE_AS LIT_DECLARE_SETTING_AS
#include "engine/settings/preferences/LitPreferences.def"

    /// Opening angle of new cameras in radians, at most 160 degrees.
    float GetCameraPerspectiveDefault() const;
    void SetCameraPerspectiveDefault(float radians);
    /// Steps that each document can undo; open documents follow at once.
    std::uint32_t GetMaxUndo() const;
    void SetMaxUndo(std::uint32_t count);
    /// New interface fonts start from the system's own.
    bool GetUseDefaultGUIFont() const;
    void SetUseDefaultGUIFont(bool on);

    /// Without a separator at the end.
    QString GetPathFolderInstall() const;
    void SetPathFolderInstall(const QString& folder);
    /// These create the folder when it is missing.
    /// @{
    QString GetPathFolderUser() const;
    QString GetPathFolderWork() const;
    QString GetPathFolderCache() const;
    /// @}
    void SetPathFolderUser(const QString& folder);
    void SetPathFolderWork(const QString& folder);
    void SetPathFolderCache(const QString& folder);
    /// The file with the folders for CLitDataPathSet.
    QString GetDataPathFile() const;
    /// The one that the administrator has set up.
    static QString GetInstallDataPathFile();

    /// Of the interface, in three letters: the user's or else that of the installation.
    QString GetLanguage();
    void SetLanguage(const QString& language);
    static QString GetInstallLanguage();

    /// What the administrator of the computer has switched off, from the machine's registry: names
    /// of properties that a text search passes over (a regular expression), and pages.
    /// @{
    static QString GetDisableMatchingProperties();
    static QString GetDisableDocumentPropertiesPages();
    static QString GetDisableDefaultDocumentPropertiesPages();
    static QString GetDisableApplicationPreferencesPages();
    /// The administrator's, else the user's.
    QString GetEffectiveDisableMatchingProperties() const;
    void SetDisableMatchingProperties(const QString& expression);
    /// @}

    /// What dragging with the right and the middle mouse button does. They hold while the program
    /// runs; saving writes them into the texts of MouseButtonRight and MouseButtonMiddle.
    /// @{
    CLitNavigationMap& GetRightButtonMap() { return m_rightButton; }
    CLitNavigationMap& GetMiddleButtonMap() { return m_middleButton; }
    /// Reads both from the texts.
    void ApplyNavigationMaps();
    /// @}

    /// Style profiles by the group type of their objects; the type 102 stands for all others.
    CLitFamilyStyleList GetFamiliesDefaultStyle() const;
    void SetFamiliesDefaultStyle(const CLitFamilyStyleList& pairs);

    /// Pixels a side for a code of HardwareSupportShadowBufferSize or its like; 0 as the viewport.
    static std::int32_t GetBufferSize(std::uint32_t code);

private:
    static platform::RegistryKey GetKeyOf(const CLitProperty& property);
    /// Documents and fonts take over what was read from the registry or a file.
    void FollowLoadedValues(bool redraw);
    static Presets BuildPresets();

    // What the defaults consist of
    void SetConstants();
    void SetStandardConstants();
    void SetDisabledPages();
    void SetInstallationFolders();
    void SetStandardFolders();
    void SetPlayerFolders();
    void LoadChosenFolders();
    void ApplyPreset(std::int32_t number);

    // Set up by Initialise; copies never are.
    bool m_bStored = false;
    LitStoredValues m_storedValues;
    std::vector<CLitVornic*> m_documents;
    CLitNavigationMap m_rightButton;
    CLitNavigationMap m_middleButton;
};

/// The code of a language ("FRA") for such a code or a text with the number of a locale ("1036").
QString ToLanguageCode(const QString& text);
