/*
 * Holds the program's preferences as a property set and moves them between the registry, XML
 * profiles and the running program. LoadPreferences reads them, settles the preset, applies the
 * values and records them in m_storedValues, through which SavePreferences later writes. Values
 * from LitSetForHost are noted in a set of their own, so that saving can leave them out until they
 * change. The two mouse button maps live beside the properties and are turned into texts for
 * saving. Registered documents get the undo limit and are redrawn.
 */
#include "engine/settings/preferences/LitPreferences.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitHostPreferences.h"
#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/property/LitPropertyList.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/values/LitLogFont.h"
#include "platform/Folders.h"

#include <QFileInfo>

#include <algorithm>
#include <numbers>
#include <set>

// Of the two values in the list only the one for a missing preference is used here; the initial
// one is dropped. The forms without _AS take the name itself as the key.
#define LIT_PREFERENCE_AS(kind, name, key, group, initial, missing)                                \
    LIT_DEFINE_SETTING(CLitPreferences, kind, name, key, group, missing)
#define LIT_PREFERENCE(kind, name, ...) LIT_PREFERENCE_AS(kind, name, #name, __VA_ARGS__)
#define LIT_LATER_PREFERENCE_AS(kind, name, key, group, missing)                                   \
    LIT_DEFINE_SETTING(CLitPreferences, kind, name, key, group, missing)
#define LIT_LATER_PREFERENCE(kind, name, ...)                                                      \
    LIT_LATER_PREFERENCE_AS(kind, name, #name, __VA_ARGS__)
#include "engine/settings/preferences/LitPreferences.def"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

namespace {

constexpr char REGISTRY_PATH[] = "Software\\Quillon Merquel\\KavroVornic";
constexpr float MAX_PERSPECTIVE = 160; // degrees

using IDs = std::set<std::int32_t>;

IDs IDsOf(std::initializer_list<QStringView> keys) {
    IDs ids;
    for (const QStringView key : keys)
        ids.insert(CLitPropIDServer::Instance().GetID(key));
    return ids;
}

/// They follow from where the program lies, so they are never stored.
const IDs& InstallationFolders() {
    static const IDs ids =
        IDsOf({u"PathFolderInstall", u"PathFolderBin", u"PathFolderHelp", u"PathFolderGUI",
               u"PathFolderMaps", u"PathFolderHtml", u"PathFolderStudio", u"PathFolderProfiles"});
    return ids;
}

/// Only those that can be used are read.
const IDs& TemporaryFolders() {
    static const IDs ids = IDsOf({u"PathFolderWork", u"PathFolderCache"});
    return ids;
}

/// The program, the administrator or the environment names them at each start, unless the user has
/// chosen others.
bool IsFoundAtStart(const CLitProperty& property) {
    static const IDs others = IDsOf({u"PathParasolid"});
    return dynamic_cast<const CLitPropPath*>(&property) || others.contains(property.GetID());
}

/// Set by the administrator of the computer.
const IDs& DisabledPages() {
    static const IDs ids =
        IDsOf({u"DisableDocumentPropertiesPages", u"DisableDefaultDocumentPropertiesPages",
               u"DisableApplicationPreferencesPages"});
    return ids;
}

const auto& PerspectiveSetting() {
    static const LitSetting<LitSettingProperty::Degrees, LitSettingUnits::Degrees> setting(
        u"CameraPerspectiveDefault", 64, 60);
    return setting;
}
const LitSetting<LitSettingProperty::Count>& MaxUndoSetting() {
    static const LitSetting<LitSettingProperty::Count> setting(u"MaxUndo", 61, 10);
    return setting;
}
const LitSetting<LitSettingProperty::Flag>& GUIFontSetting() {
    static const LitSetting<LitSettingProperty::Flag> setting(u"UseDefaultGUIFont", 63, true);
    return setting;
}

/// As a host has set them.
CLitPropertySet& HostValues() {
    static LitValue<CLitPropertySet> values;
    return *values;
}

// Changes state as well as answering: once a value differs from the host's, the note is dropped
// and the property counts as the user's from then on. If a host sets MaxUndo to 5, it is left out
// while it is 5; after the user picks 20 it is saved, even if 5 is chosen again later.
bool IsOfHost(const CLitProperty& property) {
    const CLitProperty* const value = HostValues().FindProperty(property.GetID());
    if (!value || property.IsEqual(value)) return value;
    HostValues().RemoveProperty(property.GetID());
    return false;
}

std::int32_t MatchingID() {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"DisableMatchingProperties");
    return id;
}

std::int32_t FamilyStylesID() {
    static const std::int32_t id =
        CLitPropIDServer::Instance().GetID(u"Style.FamiliesDefaultStyle");
    return id;
}

} // namespace

CLitPreferences& CLitPreferences::GetInstance() {
    static LitValue<CLitPreferences> preferences;
    return *preferences;
}

void LitSetForHost(const std::function<void(CLitPreferences&)>& change) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Comparing with this clone shows what the host has changed. A value that it sets to what it
    // was already isn't noted and remains the user's.
    const LitRef<CLitPreferences> before = LitClone(preferences);
    change(preferences);
    std::vector<CLitProperty*> properties;
    preferences.GetProperties(properties);
    for (const CLitProperty* const property : properties)
        if (!property->IsEqual(before->FindProperty(property->GetID())))
            HostValues().SetProperty(LitClone(*property));
}

CLitPreferences::CLitPreferences() {
    // Made before the program's preferences, it is still there when they go.
    CLitPreferencesSettings::PickingDepth();
    m_rightButton.SetRotatePreset();
    m_middleButton.SetPanPreset();
}

CLitPreferences::CLitPreferences(const CLitPreferences& other) : CLitObject(), CLitPropertySet() {
    CLitPreferences::CopyFrom(other);
}

CLitPreferences::~CLitPreferences() {
    // Only the picking depth is written at the end, and only with m_bStored set. Other changes are
    // lost unless SavePreferences is called.
    const CLitProperty* const depth =
        m_bStored ? FindProperty(CLitPreferencesSettings::PickingDepth().GetID()) : nullptr;
    if (depth) m_storedValues.Save(*depth, GetRegistryKey());
}

CLitPreferences* CLitPreferences::Clone() const { return new CLitPreferences(*this); }

// Takes the properties and the two button maps. The registered documents, m_storedValues and
// m_bStored aren't copied.
void CLitPreferences::CopyFrom(const CLitPreferences& source) {
    CLitPropertySet::Assign(source);
    m_rightButton = source.m_rightButton;
    m_middleButton = source.m_middleButton;
}

platform::RegistryKey CLitPreferences::GetRegistryKey() {
    return platform::RegistryKey::currentUser().subkey(QLatin1String(REGISTRY_PATH) +
                                                       QStringLiteral("\\Preferences"));
}

platform::RegistryKey CLitPreferences::GetVersionedRegistryKey() {
    return platform::RegistryKey::currentUser().subkey(
        QStringLiteral("%1\\%2\\Preferences")
            .arg(QLatin1String(REGISTRY_PATH),
                 CLitAppInfo::GetMajorMinor(CLitAppInfo::Instance().GetVersion())));
}

platform::RegistryKey CLitPreferences::GetMachineRegistryKey() {
    // The path comes from the user's key, so both places change together.
    return platform::RegistryKey::localMachine().subkey(GetRegistryKey().path());
}

platform::RegistryKey CLitPreferences::GetKeyOf(const CLitProperty& property) {
    // This one is kept apart for each version of the program. Loading and saving both ask here, so
    // a value is read from where it was written.
    static const IDs versioned = IDsOf({u"RefreshProgressUI"});
    return versioned.contains(property.GetID()) ? GetVersionedRegistryKey() : GetRegistryKey();
}

// Returns false when a property of this set couldn't be loaded, but carries on with the rest all
// the same. The steps build on each other: values, folders, preset, effects, record.
bool CLitPreferences::LoadPreferences(bool redraw) {
    bool isComplete = true;
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    for (CLitProperty* property : properties)
        if (!InstallationFolders().contains(property->GetID()) &&
            !TemporaryFolders().contains(property->GetID()))
            isComplete &= property->LoadFromRegistry(GetKeyOf(*property));
    // Some presets have more than the defaults.
    std::vector<CLitProperty*> others;
    GetPreset(0).GetProperties(others);
    for (const CLitProperty* const other : others) {
        if (FindProperty(other->GetID())) continue;
        const LitRef<CLitProperty> chosen = LitClone(*other);
        chosen->SetVisible(true);
        // Joins the set only if the registry has a value for it. Its absence doesn't make the
        // loading incomplete.
        if (chosen->LoadFromRegistry(GetKeyOf(*chosen))) SetProperty(chosen);
    }
    LoadChosenFolders();

    std::vector<std::int32_t> presets;
    FindMatchingPresets(presets);
    // The current type stays if it is among the matches, even when it isn't the first: with
    // matches 3 and 5, type 5 stays and type 1 becomes 3. Without a match nothing changes.
    if (!presets.empty() &&
        std::ranges::find(presets, std::int32_t(GetTypeSettings())) == presets.end())
        SetTypeSettings(std::uint32_t(presets.front()));

    FollowLoadedValues(redraw);
    // Last, so that what the steps above have set counts as loaded and not as a change by the
    // user.
    m_storedValues.Assign(*this);
    return isComplete;
}

void CLitPreferences::SavePreferences(bool redraw, bool isPlayer, bool withWorkFolder) {
    static const IDs work = IDsOf({u"PathFolderWork"}), user = IDsOf({u"PathFolderUser"});
    // It hides the user's own.
    const bool isMatchingSet = !GetDisableMatchingProperties().isEmpty();
    // The maps are objects of their own; without this step, changes to them wouldn't reach the
    // properties that are saved.
    SetMouseButtonRight(m_rightButton.ToText());
    SetMouseButtonMiddle(m_middleButton.ToText());
    // In full: other programs read them, too.
    if (const QString folder = GetPathFolderUser(); !folder.isEmpty()) SetPathFolderUser(folder);
    const QString typed = GetPathFolderTextures().trimmed();
    // A text of nothing but blanks counts as empty and gives the folder of the maps. If that is
    // empty as well, the setting stays as it is.
    const QString textures = typed.isEmpty() ? GetPathFolderMaps() : platform::typedFolder(typed);
    if (!textures.isEmpty()) SetPathFolderTextures(textures);

    // Collected after the setters above, which may have added properties.
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    {
        // The inner block ends the batch before any redrawing starts.
        const platform::RegistryBatch batch;
        for (const CLitProperty* property : properties) {
            const std::int32_t id = property->GetID();
            // Left out are folders of the installation, pages disabled by the administrator, the
            // user folder for a player, the work folder unless asked for, a pattern hidden by the
            // administrator's, and values of a host. Folders found at the start are skipped as
            // long as m_storedValues contains them, so one that the user has changed is written.
            // IsOfHost can drop a note, so it is asked only about properties that passed the tests
            // before it.
            if (InstallationFolders().contains(id) || DisabledPages().contains(id) ||
                (isPlayer && user.contains(id)) || (!withWorkFolder && work.contains(id)) ||
                (isMatchingSet && id == MatchingID()) || IsOfHost(*property) ||
                (IsFoundAtStart(*property) && m_storedValues.Contains(*property)))
                continue;
            m_storedValues.Save(*property, GetKeyOf(*property));
        }
    }
    if (redraw) RedrawAllDocuments();
}

void CLitPreferences::ExportXml(const QString& path, bool redraw) const {
    // Whatever belongs to this computer is removed from the copy, so the running preferences keep
    // it. The loops go through the properties of the original and aren't disturbed by the removal.
    const LitRef<CLitPreferences> copy = LitClone(*this);
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    for (const CLitProperty* property : properties)
        if (dynamic_cast<const CLitPropPath*>(property)) copy->RemoveProperty(property->GetID());
    for (const std::int32_t id : IDsOf({u"Language", u"PathParasolid"}))
        copy->RemoveProperty(id);
    for (const std::int32_t id : DisabledPages())
        copy->RemoveProperty(id);
    if (!GetDisableMatchingProperties().isEmpty()) copy->RemoveProperty(MatchingID());
    copy->SaveToXmlFile(path);
    if (redraw) RedrawAllDocuments();
}

void CLitPreferences::ReadProfile(const QString& path) {
    // Has to be taken before the reading, which overwrites the values it keeps for falling back.
    const LitRef<CLitPreferences> own = LitClone(*this);
    LoadFromXmlFile(path);
    // Earlier versions exported places on the computer of whoever saved the profile, too.
    std::vector<CLitProperty*> properties;
    own->GetProperties(properties);
    for (CLitProperty* const property : properties)
        if (const auto* const read = Find<CLitPropPath>(property->GetID());
            read && !QFileInfo::exists(read->GetValue()))
            SetProperty(property);
}

void CLitPreferences::ImportXml(const QString& path, bool redraw) {
    ReadProfile(path);
    // Unlike LoadPreferences, this leaves m_storedValues alone, so imported values count as
    // changes at the next save.
    FollowLoadedValues(redraw);
}

void CLitPreferences::FollowLoadedValues(bool redraw) {
    // Setting a value to itself isn't idle here: these setters pass it on to the open documents
    // and to CLitLogFont, which loading a property doesn't do.
    SetMaxUndo(GetMaxUndo());
    SetUseDefaultGUIFont(GetUseDefaultGUIFont());
    ApplyNavigationMaps();
    if (redraw) RedrawAllDocuments();
}

void CLitPreferences::RegisterDocument(CLitVornic* core) {
    // The list doesn't own the documents, so each must be unregistered before it is destroyed.
    // Null is ignored.
    if (core) m_documents.push_back(core);
}

void CLitPreferences::UnregisterDocument(CLitVornic* core) { std::erase(m_documents, core); }

void CLitPreferences::RedrawAllDocuments() const {
    // Drawing may close a document.
    const std::vector<CLitVornic*> documents = m_documents;
    // Goes through the copy, as closing a document changes m_documents. The lookup comes before
    // each use because the pointer of a document that has gone would still be in the copy.
    for (CLitVornic* core : documents)
        if (std::ranges::find(m_documents, core) != m_documents.end())
            if (CLitViewportManager* const viewports = core->GetViewportManager())
                viewports->RedrawAll(LIT_REDRAW_FULL);
}

float CLitPreferences::GetCameraPerspectiveDefault() const {
    // The limit holds for reading only: a stored 200 stays 200 but is returned as 160 degrees,
    // about 2.79 radians. Callers work in radians, the property in degrees.
    const float degrees = std::min(PerspectiveSetting().Get(*this), MAX_PERSPECTIVE);
    return float(degrees * std::numbers::pi / 180);
}
void CLitPreferences::SetCameraPerspectiveDefault(float radians) {
    PerspectiveSetting().Set(*this, float(radians * 180 / std::numbers::pi));
}

std::uint32_t CLitPreferences::GetMaxUndo() const { return MaxUndoSetting().Get(*this); }
void CLitPreferences::SetMaxUndo(std::uint32_t count) {
    // Reaches the documents registered at this moment. RegisterDocument doesn't pass the limit on
    // to later ones.
    for (CLitVornic* core : m_documents)
        if (CLitCommandManager* const commands = core->GetCommandManager())
            commands->SetUndoLimit(count);
    MaxUndoSetting().Set(*this, count);
}

bool CLitPreferences::GetUseDefaultGUIFont() const { return GUIFontSetting().Get(*this); }
void CLitPreferences::SetUseDefaultGUIFont(bool on) {
    CLitLogFont::UseDefaultGUIFont(on);
    GUIFontSetting().Set(*this, on);
}

void CLitPreferences::ApplyNavigationMaps() {
    // The presets come first, so that the texts are read onto the defaults and not onto
    // assignments left from before.
    m_rightButton.SetRotatePreset();
    m_middleButton.SetPanPreset();
    m_rightButton.FromText(GetMouseButtonRight());
    m_middleButton.FromText(GetMouseButtonMiddle());
}

CLitFamilyStyleList CLitPreferences::GetFamiliesDefaultStyle() const {
    // The shared ID ties getter and setter to one property; while it is absent, the list is empty.
    const auto* const property = Find<CLitPropertyList<CLitPairFamilyGroupType>>(FamilyStylesID());
    return property ? property->GetValue() : CLitFamilyStyleList();
}
void CLitPreferences::SetFamiliesDefaultStyle(const CLitFamilyStyleList& pairs) {
    const auto property = LitMake<CLitPropertyList<CLitPairFamilyGroupType>>(FamilyStylesID());
    property->SetValue(pairs);
    SetProperty(property);
}

std::int32_t CLitPreferences::GetBufferSize(std::uint32_t code) {
    switch (code) {
    case 0:
        return 0;
    case 2:
        return 64;
    case 4:
    case 5:
    case 6:
    case 7:
    case 8:
    case 9:
        // Doubles with each code: 4 gives 256, 7 gives 2048 and 9 gives 8192. Codes outside the
        // cases, such as 1, 3 or 10, give 128.
        return 256 << (code - 4);
    default:
        return 128;
    }
}
