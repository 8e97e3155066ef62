/*
 * Fills a set of preferences with its starting values and keeps the table of presets. Initialise
 * works in a fixed order: the installation folder first, then the defaults, which derive their
 * folders from it, then the stored values on top, and at last the log folder and the environment,
 * which need the final folders. SetDefaults serves both kinds of program; the standard or the
 * player step then adds its own values. The presets are built once, on first use, and shared by
 * all instances.
 */
#include "engine/settings/preferences/LitPreferences.h"

#include "engine/settings/preferences/LitSetting.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"

#include <QDir>

#include <algorithm>
#include <numbers>

namespace {

/// The libraries that read other formats are found by these.
void SetEnvironment(const QString& installFolder) {
    const QString libraries = installFolder + QStringLiteral("/Tarvik/win_b64/code/bin");
    // The folder goes in front, so that its libraries win over those of later entries. When PATH
    // has it already nothing changes, so a second call doesn't lengthen it.
    const QStringList path =
        qEnvironmentVariable("PATH").split(QDir::listSeparator(), Qt::SkipEmptyParts);
    if (!path.contains(libraries))
        qputenv("PATH",
                QFile::encodeName((QStringList(libraries) + path).join(QDir::listSeparator())));
    qputenv("PSDIR", QFile::encodeName(installFolder + QStringLiteral("/Parasolid")));
    qputenv("P_SCHEMA", QFile::encodeName(installFolder + QStringLiteral("/Parasolid/Schema")));
}

} // namespace

void CLitPreferences::Initialise(const QString& moduleFolder) {
    const bool isPlayer = CLitAppInfo::Instance().IsPlayerProgram();
    const platform::RegistryKey machine = GetMachineRegistryKey();
    const QString folderKey = QStringLiteral("PathFolderInstall");
    m_bStored = true;

    QString binFolder = QDir::cleanPath(QString(moduleFolder).replace('\\', '/'));
    // The program sits one level below the installation: C:\Kavro\Bin is turned into C:/Kavro/Bin,
    // and its parent C:/Kavro is kept. The defaults build on this value, so it has to be there
    // before them.
    SetPathFolderInstall(QFileInfo(binFolder).path());
    if (!isPlayer) {
        // Recorded for the players, which take this folder over as long as it exists and otherwise
        // keep the one that they were started from.
        machine.setValue(folderKey, GetPathFolderInstall());
    } else if (const QString installed = machine.text(folderKey).value_or(QString());
               !installed.isEmpty() && QFileInfo(installed).isDir()) {
        SetPathFolderInstall(installed);
        binFolder = GetPathFolderInstall() + QStringLiteral("/Bin");
    }

    if (isPlayer)
        SetPlayerDefaults();
    else
        SetStandardDefaults();
    // The defaults have just put Bin below the installation folder; the folder found above
    // replaces that before the stored values are read.
    SetPathFolderBin(binFolder);
    LoadPreferences(!isPlayer);
    // After loading, because a stored folder may have replaced the default one.
    CLitIO::SetLogFolder(GetPathFolderUser());
    SetEnvironment(GetPathFolderInstall());
}

void CLitPreferences::SetConstants() {
// Each entry of the list becomes a call of its setter with the initial value. The later ones
// expand to nothing, so this list gives them no value.
#define LIT_PREFERENCE(kind, name, group, initial, missing) Set##name(initial);
#define LIT_PREFERENCE_AS(kind, name, key, group, initial, missing) Set##name(initial);
#define LIT_LATER_PREFERENCE(...)
#include "engine/settings/preferences/LitPreferences.def"
    constexpr std::int32_t LABEL_DEBUG_PROPERTIES = 21041;
    FindPropertyByName(u"DebugInformationProperties")->SetLabelId(LABEL_DEBUG_PROPERTIES);
    SetCameraPerspectiveDefault(std::numbers::pi_v<float> / 4);
    SetUseDefaultGUIFont(true);
    // The administrator's expression replaces the user's; without one, the value already here is
    // written back.
    SetDisableMatchingProperties(GetEffectiveDisableMatchingProperties());
    SetDisabledPages();

    // The text is made from the map, so that both say the same from the start.
    m_rightButton.SetRotatePreset();
    SetMouseButtonRight(m_rightButton.ToText());
    m_middleButton.SetPanPreset();
    SetMouseButtonMiddle(m_middleButton.ToText());
}

void CLitPreferences::SetStandardConstants() {
    // These values also go into preset 0, so a change here alters what FindMatchingPresets
    // compares for it.
    SetMaxUndo(20);
    SetAntiAliasingOnIdle(false);
    SetAntiAliasingNbPass(8);
    SetPickingDepth(20);
    SetFamiliesDefaultStyle({});
    SetAutoSave(false);
    SetAutoSaveInterval(15);
    SetCleanInterval(15);
    SetAnnotationRelativeVornic(true);
}

void CLitPreferences::SetDefaults() {
    SetConstants();
    SetInstallationFolders();
    // Last, so that preset 3 wins wherever the constants have set the same preference.
    ApplyPreset(3);
}

void CLitPreferences::SetStandardDefaults() {
    SetDefaults();
    SetStandardConstants();
    // Without an entry the text is empty, and GetLanguage then turns to the language of the
    // installation.
    SetLanguage(GetRegistryKey().text(QStringLiteral("Language")).value_or(QString()));
    SetStandardFolders();
}

void CLitPreferences::SetPlayerDefaults() {
    SetDefaults();
    SetMaxUndo(60);
    SetLanguage({});
    SetAntiAliasingOnIdle(false);
    SetAntiAliasingNbPass(4);
    SetAnnotationRelativePlayer(false);
    SetPlayerFolders();
}

void CLitPreferences::ApplyPreset(std::int32_t number) {
    std::vector<CLitProperty*> properties;
    GetPreset(number).GetProperties(properties);
    for (const CLitProperty* property : properties) {
        // The presets are shared, so it is a copy that is made visible and put in. A number
        // without a preset yields an empty one and changes nothing.
        const LitRef<CLitProperty> copy = LitClone(*property);
        copy->SetVisible(true);
        SetProperty(copy);
    }
}

const CLitPreferences::Presets& CLitPreferences::GetPresetTable() {
    static const Presets presets = BuildPresets();
    return presets;
}

// SetDefaults must not be called from here: it applies preset 3 through GetPresetTable, whose
// static object would still be under construction.
CLitPreferences::Presets CLitPreferences::BuildPresets() {
    Presets presets;
    const auto add = [&presets](std::int32_t number) -> CLitPreferences& {
        return *(presets[number] = LitMake<CLitPreferences>());
    };

    CLitPreferences& standard = add(0);
    // This reads the machine's registry too, so preset 0 keeps the administrator's texts as they
    // were when the table was built.
    standard.SetConstants();
    standard.SetStandardConstants();
    // The number of the preset in use isn't one of its values.
    for (const QStringView key : {u"RefreshProgressUI", u"TypeSettings"})
        standard.RemoveProperty(CLitPropIDServer::Instance().GetID(key));

    CLitPreferences& fast = add(2);
    fast.SetAntiAliasingType(1);
    fast.SetAntiAliasingOnIdle(false);
    fast.SetCameraInertia(false);
    fast.SetCurvesHighLighting(false);
    fast.SetSelectionHiddenEdges(false);
    fast.SetHighLighting(false);
    fast.SetCameraFpsMin(10);
    fast.SetHardwareSupportOGL(true);
    fast.SetHardwareSupportAdvanced(true);
    fast.SetAmbientOcclusionControl(0);
    fast.SetAmbientOcclusionAction(2);
    fast.SetShadowMapControl(0);
    fast.SetShadowMapAction(2);
    fast.SetPerPixelLightingControl(0);
    fast.SetPerPixelLightingAction(2);
    fast.SetDepthOfFieldControl(0);
    fast.SetDepthOfFieldAction(2);
    fast.SetHardwareSupportMSAA(0);

    CLitPreferences& fine = add(3);
    fine.SetCurvesHighLighting(false);
    fine.SetSelectionHiddenEdges(true);
    fine.SetHighLighting(true);
    fine.SetCameraFpsMin(7);
    fine.SetHardwareSupportOGL(true);
    fine.SetHardwareSupportAdvanced(true);
    fine.SetAmbientOcclusionControl(0);
    fine.SetAmbientOcclusionAction(1);
    fine.SetShadowMapControl(0);
    fine.SetShadowMapAction(3);
    fine.SetPerPixelLightingControl(0);
    fine.SetPerPixelLightingAction(0);
    fine.SetDepthOfFieldControl(0);
    fine.SetDepthOfFieldAction(2);
    fine.SetHardwareSupportMSAA(8);

    // CameraFpsMin is left out, so this preset neither sets nor compares it.
    CLitPreferences& safe = add(4);
    safe.SetAntiAliasingType(1);
    safe.SetAntiAliasingOnIdle(false);
    safe.SetCameraInertia(false);
    safe.SetCurvesHighLighting(false);
    safe.SetSelectionHiddenEdges(false);
    safe.SetHighLighting(false);
    safe.SetHardwareSupportAuxBuffer(false);
    safe.SetHardwareSupportOGL(false);
    safe.SetHardwareSupportAdvanced(false);
    safe.SetAmbientOcclusionControl(2);
    safe.SetShadowMapControl(2);
    safe.SetPerPixelLightingControl(2);
    safe.SetDepthOfFieldControl(2);
    safe.SetHardwareSupportMSAA(0);
    return presets;
}

const CLitPreferences& CLitPreferences::GetPreset(std::int32_t number) {
    // Static, because the caller gets a reference that has to outlive the call.
    static const LitValue<CLitPreferences> none;
    const auto preset = GetPresetTable().find(number);
    return preset == GetPresetTable().end() ? *none : *preset->second;
}

bool CLitPreferences::HasPreset(std::int32_t number) { return GetPresetTable().contains(number); }

void CLitPreferences::FindMatchingPresets(std::vector<std::int32_t>& numbers) const {
    for (const auto& [number, preset] : GetPresetTable()) {
        std::vector<CLitProperty*> properties;
        preset->GetProperties(properties);
        // Some keys are only for some programs.
        if (std::ranges::all_of(properties, [this](const CLitProperty* property) {
                // A preference that is missing here doesn't count against the preset, so an empty
                // set matches them all, and several numbers can come out at once. With
                // CameraFpsMin at 7, preset 2 is out because it has 10.
                const CLitProperty* const own = FindProperty(property->GetID());
                return !own || property->IsEqual(own);
            }))
            numbers.push_back(number);
    }
}
