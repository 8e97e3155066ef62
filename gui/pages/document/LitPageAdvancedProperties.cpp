/*
 * Edits the settings in two fixed lists of keys, less those that other pages edit, and shows the
 * other pages' settings beside them as disabled entries. Values go from the document or the
 * defaults into m_values, from there into the grid, and back into m_values at each change. Writing
 * to the document then sends each changed key to the ground, the table on the sheet or the manager
 * that holds it. GetOwnKeys decides which keys take part in all these steps, so a key missing
 * there is neither loaded nor saved.
 */
#include "gui/pages/document/LitPageAdvancedProperties.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/document/LitVornicPropertiesUI.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/document/LitViewportChange.h"
#include "gui/pages/LitSettingsGrid.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"
#include "gui/panels/properties/LitPropListCtrl.h"

#include <algorithm>

namespace {

constexpr int ADVANCED_PROPERTIES_DIALOG = 14391, ADVANCED_PROPERTIES_ICON = 14258;

// clang-format off
constexpr QStringView ADVANCED_PROPERTIES[] = {
    u"IOIdentifierType", u"ShowCalloutExponentX1", u"PrimitiveOffset", u"Widget.BOM.Position",
    u"Widget.BOM.Percentage", u"Widget.BOM.Font", u"Widget.BOM.Left", u"Widget.BOM.Top",
    u"Widget.BOM.Width", u"Widget.BOM.Height", u"Widget.BOM.FilterOnVisibleCallouts", u"BOM.Filter",
};
// The list also routes: its keys are looked for in the ground actor first and written through
// LitGroundChange. Keys are compared as text, so their spelling has to stay exactly as it is.
constexpr QStringView GROUND_PROPERTIES[] = {
    u"Ground.Auto.Fit", u"Ground.Auto.Size", u"Ground.Auto.Center", u"Ground.Auto.Height",
    u"Ground.Diameter", u"Ground.Color", u"Viewport.Rennder.GroundAlpha", u"Ground.FallOff",
    u"Viewport.Rennder.GroundTexture", u"Ground.Grid.Show", u"Ground.Grid.Color",
    u"Ground.Grid.Alpha", u"Ground.Grid.SizeRatio", u"Ground.Grid.Scale", u"Ground.Border.Show",
    u"Ground.Border.Color", u"Viewport.Render.GroundReflect",
    u"Viewport.Rennder.GroundReflect.Opacity", u"Viewport.Render.GroundShadows",
    u"Viewport.Render.GroundShadowsNbPass",
};
// RefreshGrid leaves these out of the grid. Neither list above shares a key with this one, so it
// holds back settings of other pages, not the page's own.
constexpr QStringView UNLISTED_PROPERTIES[] = {
    u"IOFeaturesFilter", u"Unit.Angle", u"Unit.Area", u"Unit.Length", u"Unit.Volume",
    u"Signature.CRC", u"IONodeFeatureName", u"ReduceAccuracyValues", u"ReduceAccuracy",
    u"AVIChangeWndResolution", u"AVIHeight", u"AVIRange", u"AVIRangeEnd", u"AVIRangeStart",
    u"AVIWidth", u"FileVrkView", u"GroundReflect", u"GroundTexture", u"HiResolution.Animation",
    u"HiResolution.AnimationStep", u"HiResolution.AnimationStepUnit",
    u"HiResolution.Configuration", u"HiResolution.Inlay", u"HiResolution.InlayDate",
    u"HiResolution.InlayHour", u"HiResolution.InlayUserName", u"HighLighting", u"IOFileVrkView",
    u"IOImportBKConfigName", u"IOImportBKLightweight", u"LODLevelOfDetailFunction",
    u"LODOnVisibility", u"LODOneLevelOnly", u"LODProduct", u"LODVisibleActorsOnly",
    u"LaunchAction", u"OutlineOnDemand", u"IOImportViews", u"IOMergeFileInOneFile",
    u"IOPDFPublishType", u"IOPDFTemplate", u"IOProfileHighRes", u"IOProfileVecto",
    u"IOU3dScaleFactor", u"IOUseVrkView", u"ImageResolution.Type", u"LODScenario", u"LODViews",
    u"ProfileHighRes", u"ProfileVecto", u"UseVrkView", u"ViewportManager.HiResolution",
    u"ViewportManager.HiResolutionSizeX", u"ViewportManager.HiResolutionSizeY",
    u"ViewportManager.HiResolutionSizeXmm", u"ViewportManager.HiResolutionSizeYmm",
    u"ViewportManager.HiResolutionKARX", u"ViewportManager.HiResolutionKARY",
    u"ViewportManager.HiResolutionGrid", u"ViewportManager.HiResolutionBG",
    u"ViewportManager.HiResolutionJPGQuality", u"ViewportManager.HiResolutionQualityMode",
    u"ViewportManager.HiResolutionDesiredSize", u"Profile.AssociatedFile",
    u"Profile.Modifiable", u"IORelativeRefinementFunction", u"IOFeaturesFilterPath",
    u"SignaturePicturePath", u"AgreementMode", u"Security.Password",
};
// clang-format on

const CLitPageRegistrar s_advancedPropertiesPage(
    LitPropertiesPlace::Advanced, LitPageKey::Advanced,
    CLitPageRegistrar::Make<CLitPageAdvancedProperties, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

/// The manager or the ground's set in which the document keeps the setting; null for none.
CLitPropertySet* FindSettingHolder(const CLitVornic& core, QStringView key) {
    // A key of the ground is answered with the ground's set without a check that the set has it.
    // If there is no ground actor, the managers below are searched instead.
    CLitActorGround* const ground = core.GetSceneManager()->GetEnvironmentActor();
    if (ground && std::ranges::count(GROUND_PROPERTIES, key)) return &ground->GetSettings();
    // The order counts: if two of them have the key, the first one wins. Entries may be null and
    // are passed over.
    CLitPropertySet* const holders[] = {
        core.GetIOManager(), core.GetBOMManager(), core.GetCalloutManager(),
        core.GetViewportManager(),
        dynamic_cast<CLitPropertySet*>(core.GetObject<CLitVectorizeManager>())};
    for (CLitPropertySet* const holder : holders)
        if (holder && holder->FindPropertyByName(key)) return holder;
    return nullptr;
}

/// The table on the sheet keeps these itself, under keys of its own. Its font is no document
/// setting.
bool IsBomTableSetting(const CLitVornic& core, QStringView key) {
    // Without a table on the sheet the answer is false, and the key is then looked for in the
    // managers like the others.
    return key.startsWith(u"Widget.BOM.") && key != u"Widget.BOM.Font" && FindBomTable(&core);
}

/// The others stay as they are: another paper format may just have moved the table.
void WriteBomTableSettings(CLitVornic& core, const CLitVornicProperties& set,
                           const std::vector<QString>& keys) {
    // The caller must know that there is a table, as IsBomTableSetting has made sure for each key
    // in the list.
    CLitVectorImageBOM& table = *FindBomTable(&core);
    const auto settings = LitMake<CLitVornicProperties>();
    // Starts from what the table has now and lays just the changed keys over it. If only
    // "Widget.BOM.Left" was edited, top, width and height are those of the table at this moment,
    // not those the page loaded earlier.
    table.CopySettingsTo(*settings);
    for (const QString& key : keys)
        CopySettingValue(set, *settings, key);
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    table.AppendChanges(*settings, command->GetMap());
    // If the table finds no difference, no empty command gets into the history.
    if (!command->GetMap().IsEmpty()) core.GetCommandManager()->PushCommand(command);
}

} // namespace

CLitPageAdvancedProperties::CLitPageAdvancedProperties()
    : CLitPagePropertiesBase(ADVANCED_PROPERTIES_DIALOG) {
    SetPageIconId(ADVANCED_PROPERTIES_ICON);
    AddRows({Row::Custom(ID_GRID, [this] { return CreateGrid(); }).Grows()});
}

CLitPageAdvancedProperties::~CLitPageAdvancedProperties() = default;

// Without a sheet the set is empty, and GetOwnKeys then holds nothing back.
std::set<QString> CLitPageAdvancedProperties::GetKeysOfOtherPages() const {
    std::set<QString> keys;
    if (const CLitTreePropSheetCtrl* const sheet = FindSheet())
        for (const CLitPageData* const page : sheet->GetPages().GetDataPages())
            page->CollectEditedProperties(keys);
    return keys;
}

// Worked out anew at each call, as the answer depends on the other pages, on the ground actor and
// on whether the sheet has a table. Among the defaults there is no holder to ask for, so both
// lists count in full.
std::set<QString> CLitPageAdvancedProperties::GetOwnKeys() const {
    std::set<QString> keys;
    const std::set<QString> others = GetKeysOfOtherPages();
    const auto add = [&](QStringView key) {
        const bool isKept =
            EditsDefaults() || (GetVornic() && (FindSettingHolder(*GetVornic(), key) ||
                                                IsBomTableSetting(*GetVornic(), key)));
        if (isKept && !others.contains(key.toString())) keys.insert(key.toString());
    };
    std::ranges::for_each(ADVANCED_PROPERTIES, add);
    std::ranges::for_each(GROUND_PROPERTIES, add);
    return keys;
}

// The grid

QWidget* CLitPageAdvancedProperties::CreateGrid() {
    CLitGUISettings& settings = CLitGUISettings::Instance();
    m_pGrid = new CLitSettingsGrid(GetVornic(), settings.GetPropertiesShowAdvancedProperties());
    // The grid edits a set of its own, so its values are carried over to m_values here;
    // SaveToProperties reads nothing else.
    m_pGrid->GetList().m_onChanged = [this] {
        for (const QString& key : GetOwnKeys())
            CopySettingValue(*m_pGrid->GetList().GetPropertySet(), *m_values, key);
        OnEdited();
    };
    // Capturing the local reference binds the settings object itself, which the function uses long
    // after CreateGrid has returned.
    m_pGrid->m_onFilterChanged = [this, &settings] {
        settings.SetPropertiesShowAdvancedProperties(m_pGrid->IsAdvancedOnly());
        RefreshGrid();
    };
    return m_pGrid;
}

// Needs the grid and, for the page's own keys, m_values, so CreateGrid and LoadFromProperties have
// to come first. It collects the unsaved values of the whole sheet in a temporary set, picks the
// entries to list from it and hands them to the grid.
void CLitPageAdvancedProperties::RefreshGrid() {
    const auto all = LitMake<CLitVornicProperties>();
    if (auto* const sheet = dynamic_cast<CLitVornicTreePropSheetCtrl*>(FindSheet()))
        sheet->SavePagesToProperties(*all);
    // Comes after the other pages, so that for the page's own keys the values in m_values are the
    // ones that count.
    SaveToProperties(*all);
    LitMake<CLitVornicPropertiesUI>()->TakeOverProperties(*all);

    const auto listed = LitMake<CLitPropertySet>();
    const auto list = [&](const QString& key, std::uint8_t marks) {
        CLitProperty* const property = all->FindPropertyByName(key);
        if (!property || std::ranges::count(UNLISTED_PROPERTIES, key)) return;
        // The filter hides an entry but doesn't leave it out. With the filter on, "Ground.Color"
        // is in the list unseen, while "Widget.BOM.Font" is shown.
        property->SetVisible(!m_pGrid->IsAdvancedOnly() ||
                             std::ranges::count(ADVANCED_PROPERTIES, key));
        property->SetMarks(marks);
        listed->SetProperty(property);
    };
    // The two loops can't list a key twice, since GetOwnKeys has already taken out the keys of
    // other pages.
    for (const QString& key : GetOwnKeys())
        list(key, 0);
    for (const QString& key : GetKeysOfOtherPages())
        list(key, LIT_PROP_DISABLED);
    m_pGrid->Show(listed);
}

void CLitPageAdvancedProperties::CommitGrid() {
    // Runs before the page is left or applied, so that a value still being typed isn't passed
    // over. The page may be applied without its grid ever having been created.
    if (m_pGrid) m_pGrid->EndEditing();
}

// Values

void CLitPageAdvancedProperties::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    // Starts with an empty set, so no value of an earlier load survives. The properties are
    // cloned, as edits in m_values must not reach the set they came from; a key that the set lacks
    // is skipped.
    m_values = LitMake<CLitPropertySet>();
    for (const QString& key : GetOwnKeys())
        if (const CLitProperty* const property = set.FindPropertyByName(key))
            m_values->SetProperty(LitClone(*property));
    // A hidden grid can wait, because OnSetActive refreshes it when the page is shown.
    if (m_pGrid && m_pGrid->isVisible()) RefreshGrid();
}

void CLitPageAdvancedProperties::SaveToProperties(CLitVornicPropertiesBase& set) {
    for (const QString& key : GetOwnKeys())
        CopySettingValue(*m_values, set, key);
}

void CLitPageAdvancedProperties::ReadFromDocument(CLitVornicProperties& set) {
    for (const QString& key : GetOwnKeys())
        if (const CLitPropertySet* const holder = FindSettingHolder(*GetVornic(), key))
            CopySettingValue(*holder, set, key);
    // The table comes last, so where a manager also keeps one of its settings, the table's value
    // is the one shown.
    if (const CLitVectorImageBOM* const table = FindBomTable(GetVornic()))
        table->CopySettingsTo(set);
}

void CLitPageAdvancedProperties::WriteToDocument(const CLitVornicProperties& set) {
    CLitVornic& core = *GetVornic();
    // The filter is handed to the manager's own setter, with a mask of all bits, before the
    // general loop runs.
    if (core.GetBOMManager() && IsChanged(set, u"BOM.Filter"))
        core.GetBOMManager()->SetFilterFlags(set.GetBOMFilter(), ~0u);
    std::vector<QString> tableKeys;
    LitGroundChange ground(core);
    for (const QString& key : GetOwnKeys()) {
        if (!IsChanged(set, key)) continue;
        // Has to be asked first: a manager may hold the same key, but with a table on the sheet
        // the value belongs to the table. It also protects the last branch, since a document's own
        // key that isn't the table's is sure to have a holder to dereference.
        if (IsBomTableSetting(core, key))
            tableKeys.push_back(key);
        else if (std::ranges::count(GROUND_PROPERTIES, key))
            ground.Set(key, set);
        else
            CopySettingValue(set, *FindSettingHolder(core, key), key);
    }
    // Ground and table changes are gathered during the loop and handed over once each, rather than
    // key by key. The redraw follows when all of them are in place.
    ground.Push();
    if (!tableKeys.empty()) WriteBomTableSettings(core, set, tableKeys);
    core.RedrawAll();
}
