#include "gui/pages/application/LitPageAdvancedSettings.h"

#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/LitPageRegistrar.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "gui/pages/LitSettingsGrid.h"
#include "gui/panels/properties/LitPropListCtrl.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

constexpr int ADVANCED_SETTINGS_DIALOG = 14314, ADVANCED_SETTINGS_ICON = 14258;

// clang-format off
constexpr QStringView HIDDEN_PREFERENCES[] = {
    u"Look", u"PlaySound", u"RefreshProgressUI", u"TypeSettings", u"PathFolderInstall",
    u"SettingsActivePage", u"RibbonLook", u"RibbonLookSet", u"RibbonLookMsg",
    u"IOChecksumVerification", u"IOImportNoPick", u"IOOpenVRKFileIfExist",
    u"IOVRKAlwaysGenerated", u"IOBlockaraOEMVersion", u"IOBlockaraVersion",
    u"OutlineComputeSharedEdgesOnLoading", u"IOWriteStatisticsFile", u"IOVRMLExportNaming",
    u"IOVRMLExportZIP", u"IOVRMLExportWriteNormals", u"IOTK5FullyShatteredInCacheMode",
    u"IOGenerateUnicodeOBJ", u"IOPellowUseMorvamodeler", u"IOCheckTesselation", u"IOPreview",
    u"IOProERemoveRevisionNumber", u"IOU3dQualityOutput", u"Cache.ViewsImages", u"ViewScale",
    u"CapturesAutoHtmlSession", u"CapturesAutoImageName", u"CapturesUserComments",
    u"ClashInteractiveRatio",
};
/// Only other programs follow these, or there is nothing here that could follow them. The presets
/// set some of them all the same.
constexpr QStringView FOREIGN_PREFERENCES[] = {
    u"AutoSave", u"AutoSaveInterval", u"CleanInterval", u"Cache.Modifiers",
    u"CreateAsChildIfPossible", u"ExternalVectorViewWindow", u"FTACaptureCameraAutoDolly",
    u"Gizmos", u"HardwareSupport.DIBOffScreen", u"HardwareSupport.MSAAOnIdle",
    u"HardwareSupport.PBuffer",
    u"HardwareSupport.PBuffer.Static", u"HardwareSupport.PickingBuffer", u"HardwareSupport.SwapDIB",
    u"IOErrorLevel", u"IOSaveVrkGeomAs", u"MergeKeepDraws", u"MiniToolbar", u"PathFolderFilters",
    u"PathFolderImages", u"PathFolderStyles", u"PathFolderThumnails", u"PathFolderVectorization",
    u"PathFolderWidget", u"PathParasolid", u"PickingDepth", u"SimplificationMethod",
    u"SmartDocking", u"SplitVideoFiles", u"SpreadViewportMode", u"SvgOutput.ShowPaper",
    u"VectoShowEllipsesInBlue",
};
/// The place of the program and the administrator of the computer decide these.
constexpr QStringView FIXED_PREFERENCES[] = {
    u"PathFolderBin", u"PathFolderHelp", u"PathFolderGUI", u"PathFolderMaps", u"PathFolderHtml",
    u"PathFolderStudio", u"PathFolderProfiles", u"DisableDocumentPropertiesPages",
    u"DisableDefaultDocumentPropertiesPages", u"DisableApplicationPreferencesPages",
};
constexpr QStringView ADVANCED_PREFERENCES[] = {
    u"CrossHighlighting", u"PropertiesValueNbOfDecimal", u"CurvesHighLighting",
    u"AnnotationRelativePlayer", u"ShowDiggerCP", u"HardwareSupport.Advanced",
    u"HardwareSupport.SilhouetteShader", u"HardwareSupport.HighLightEffect",
    u"HardwareSupport.ShadowBufferSize", u"HardwareSupport.MirrorBufferSize",
    u"HardwareSupport.DedicatedDepthBuffer", u"AdvancedCurvesDetection", u"SvgOutput.ShowTooltip",
    u"ForceNetGUIDResolutionAtLoading", u"SupportEmailDump", u"DisableMatchingProperties",
    u"DebugInformationProperties",
};
// clang-format on

const CLitPageRegistrar s_advancedSettingsPage(LitPreferencesPlace::Advanced, LitPageKey::Advanced,
                                               CLitPageRegistrar::Make<CLitPageAdvancedSettings>);

std::vector<CLitProperty*> ListPreferences(const CLitPreferences& preferences) {
    std::vector<CLitProperty*> properties;
    preferences.GetProperties(properties);
    return properties;
}

} // namespace

CLitPageAdvancedSettings::CLitPageAdvancedSettings()
    : CLitPagePreferences(ADVANCED_SETTINGS_DIALOG) {
    SetPageIconId(ADVANCED_SETTINGS_ICON);
    AddRows({Row::Custom(ID_GRID, [this] { return CreateGrid(); }).Grows()});
}

CLitPageAdvancedSettings::~CLitPageAdvancedSettings() = default;

CLitPreferencesCtrl* CLitPageAdvancedSettings::FindPreferencesCtrl() const {
    return dynamic_cast<CLitPreferencesCtrl*>(FindSheet());
}

QWidget* CLitPageAdvancedSettings::CreateGrid() {
    CLitGUISettings& settings = CLitGUISettings::Instance();
    m_pGrid = new CLitSettingsGrid(GetVornic(), settings.GetPreferencesShowAdvancedPreferences());
    m_pGrid->GetList().m_onChanged = [this] { OnEdited(); };
    m_pGrid->m_onFilterChanged = [this, &settings] {
        settings.SetPreferencesShowAdvancedPreferences(m_pGrid->IsAdvancedOnly());
        ShowList();
    };
    ShowList();
    return m_pGrid;
}

void CLitPageAdvancedSettings::ShowList() {
    if (!m_pGrid) return;
    for (CLitProperty* const property : ListPreferences(*m_listed)) {
        const QString& key = property->GetName();
        property->SetVisible(m_pGrid->IsAdvancedOnly()
                                 ? std::ranges::count(ADVANCED_PREFERENCES, key) > 0
                                 : !std::ranges::count(FOREIGN_PREFERENCES, key) &&
                                       !std::ranges::count(FIXED_PREFERENCES, key));
    }
    m_pGrid->Show(m_listed);
}

void CLitPageAdvancedSettings::LoadFromPreferences(const CLitPreferences& preferences) {
    m_listed = LitClone(preferences);
    for (const QStringView key : HIDDEN_PREFERENCES)
        if (const CLitProperty* const hidden = m_listed->FindPropertyByName(key))
            m_listed->RemoveProperty(hidden->GetID());
    ShowList();
}

void CLitPageAdvancedSettings::SaveToPreferences(CLitPreferences& preferences) {
    for (const CLitProperty* const property : ListPreferences(*m_listed)) {
        CopySettingValue(*m_listed, preferences, property->GetName());
        if (preferences.HasProperty(property->GetID())) continue;
        // A preset has brought it.
        const LitRef<CLitProperty> added = LitClone(*property);
        added->SetVisible(true);
        preferences.SetProperty(added);
    }
    preferences.ApplyNavigationMaps();
}

void CLitPageAdvancedSettings::LoadFromOtherPages() {
    const CLitPreferencesCtrl* const control = FindPreferencesCtrl();
    if (!control) return;
    // Pages may show other values than they were given, without any edit.
    const LitRef<CLitPreferences> shown = LitClone(control->GetWorkingPreferences());
    for (auto* const page : control->GetPages().GetPagesOf<CLitPagePreferences>()) {
        const QScopedValueRollback quiet(page->m_bReportErrors, false);
        if (page != this) page->SaveToPreferences(*shown);
    }
    LoadFromPreferences(*shown);
}

void CLitPageAdvancedSettings::CommitList() {
    if (m_pGrid) m_pGrid->EndEditing();
    // Every edit has gone into the working preferences.
    if (CLitPreferencesCtrl* const control = FindPreferencesCtrl())
        control->LoadPagesFromPreferences(control->GetWorkingPreferences());
}
