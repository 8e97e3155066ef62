/*
 * Exercises the application's preferences on the real sheet: a table of pages with edits and the
 * settings they must reach, then tests of how the pages work together. An edit first lives in the
 * sheet, where the grid and the other pages already see it; Apply checks it and writes it to the
 * preferences singleton, from where it also reaches open documents and the set of data paths.
 * Tests queue answers to file prompts in m_prompts.files and read the messages shown from
 * m_prompts.texts.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/application/LitLanguages.h"
#include "gui/pages/application/LitLanguageSelect.h"
#include "gui/pages/application/LitPageCamerasSettings.h"
#include "gui/pages/application/LitPageDataPathsSettings.h"
#include "gui/pages/application/LitPageDeviceAcceleratorSettings.h"
#include "gui/pages/application/LitPageGeneralSettings.h"
#include "gui/pages/application/LitPageHardwareSupportSettings.h"
#include "gui/pages/application/LitPageInputSettings.h"
#include "gui/pages/application/LitPagePathsSettings.h"
#include "gui/pages/application/LitPageSelectionSettings.h"
#include "gui/pages/application/LitPageViewportsSettings.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "platform/Texts.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/GridRows.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/gui/pages/PageTable.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QCoreApplication>
#include <QTreeWidget>

namespace {

// The defaults come first, since they would overwrite the two values set after them. Nothing has
// to be held or undone afterwards, hence the empty pointer.
std::shared_ptr<void> PrepareAllPreferences(CLitVornic&) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetStandardDefaults();
    preferences.SetHardwareSupportAdvanced(true);
    preferences.SetPathFolderTextures("/maps");
    return {};
}

// An edit gives the control, the input, the key of the setting and, where it differs from the
// input, the stored value: choosing "40 min" must store 40. Edits without a key only prepare a
// later one, so their order matters. In Navigation, "Pan" is entered first, then "Alt" is picked
// and given "Zoom"; the single setting MouseButtonRight must then hold both (None,Pan) and
// (Alt,Zoom).
const PageCase APPLICATION_PAGES[] = {
    {.name = "General",
     .make = makePage<CLitPageGeneralSettings>,
     .edits = {{14270, 7, "MaxUndo"},
               {14314, true, "AutoSave"},
               {14305, "40 min", "AutoSaveInterval", 40}},
     .prepare = PrepareAllPreferences},
    {.name = "ViewportSettings",
     .make = makePage<CLitPageViewportsSettings>,
     .edits = {{14474, "On demand", "ShadowMap.Action", 2},
               {14457, "Disabled", "PerPixelLighting.Control", 2},
               {14464, "On idle", "AntiAliasingOnIdle", true},
               {14468, "4 samples", "HardwareSupport.MSAA", 4},
               {13766, true, "ShowPaper"}},
     .prepare = PrepareAllPreferences},
    {"Camera",
     makePage<CLitPageCamerasSettings>,
     {{14239, 30, "CameraPerspectiveDefault"}, {13757, "2.5", "KeyboardRotation", 2.5}}},
    {"SelectionSettings",
     makePage<CLitPageSelectionSettings>,
     {{14243, 38, "MouseSensitivity", 7},
      {14238, 37, "ImageIntensityFactor", 0.74},
      {14246, 41, "GizmosSize", 123}}},
    {"Input", makePage<CLitPageInputSettings>, {{14250, true, "IOOpenVRKFileIfExist"}}},
    {"Navigation",
     makePage<CLitPageDeviceAcceleratorSettings>,
     {{14182, "Pan"},
      {14178, "Alt"},
      {14169, "Zoom", "MouseButtonRight",
       "(None,Pan)(Shift,RotateViewpoint)(Ctrl,RotateFree)(Alt,Zoom)"}}},
    {"NavigationOfHost",
     makePage<CLitPageDeviceAcceleratorSettings>,
     {{14187, {}, "MouseButtonMiddle", "(None,RotateModel)(Shift,Zoom)(Ctrl,Pan)(Alt,RotateRoll)"},
      {14195, true, "MouseWheelReverse"}}},
    {"Hardware",
     makePage<CLitPageHardwareSupportSettings>,
     {{13753, "Standard", "HardwareSupport.Advanced", false},
      {14288, false, "HardwareSupport.AuxBuffer"}}},
    {.name = "Paths",
     .make = makePage<CLitPagePathsSettings>,
     .edits = {{14256, "/textures", "PathFolderTextures"}},
     .prepare = PrepareAllPreferences},
    {"DataPaths",
     makePage<CLitPageDataPathsSettings>,
     {{14317, "Only resolved paths", "DataPath.ResolutionType", 1}}},
};

// The members are built in the order they stand, so the test's own settings and the scripted
// prompts are there before the sheet and outlive it. A test that needs certain preferences sets
// them before its first call of Show.
class PreferencesTest : public testing::Test {
protected:
    // Can be called again to change pages within the same open sheet; edits made on the page left
    // behind stay pending. The events are run so that the page has been laid out before real input
    // is sent to it.
    CLitPageData& Show(LitPageKey key) {
        EXPECT_TRUE(showActive(m_sheet));
        CLitPageData& page = *m_sheet.GetPageCtrl().FindPage(key);
        m_sheet.GetPageCtrl().SelectPage(page);
        runEvents();
        return page;
    }

    OwnSettings m_settings;
    ScriptedPrompts m_prompts;
    CLitPreferences& m_preferences = CLitPreferences::GetInstance();
    CLitPropSheetPreferences m_sheet{nullptr};
};

// Adds a folder of made-up languages, two of the program's version and one of another. The
// interface language and the version belong to the whole process, so both are put back after each
// test.
class LanguagesTest : public PreferencesTest {
protected:
    void SetUp() override {
        CLitAppInfo::Instance().SetVersion("6.11.0.2227");
        // Languages are looked up below this folder, so it must be set before the sheet is shown
        // and fills its list.
        m_preferences.SetPathFolderBin(m_settings.m_user.path("bin"));
        Install("FRA", "Francais", "6.11.0.2227");
        Install("JPN", "Nihongo [Asia]", "6.11.0.2227");
        // Differs from the program's version in the last number only, 2226 against 2227, which is
        // enough to keep it out.
        Install("DEU", "Deutsch", "6.11.0.2226");
    }
    void TearDown() override {
        platform::setTextLanguage("ENU");
        CLitAppInfo::Instance().SetVersion(m_version);
    }
    // A language is a folder named after the program plus the code, with its version and its
    // texts. Text 15000 is the name shown in the list and 14294.0 the title of the general page;
    // the other texts are absent, so they must fall back to English.
    void Install(const QString& code, const QByteArray& name, const QByteArray& version) {
        const QString folder = "bin/" + m_program + code;
        m_settings.m_user.write(folder + "/version", version + '\n');
        m_settings.m_user.write(folder + "/all.txt", "15000 " + name + "\n14294.0 Generale\n");
    }

    const QString m_program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    // Read when the fixture is constructed, before SetUp replaces the version, so TearDown can
    // restore the real one.
    const QString m_version = CLitAppInfo::Instance().GetVersion();
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Application, PageTable, testing::ValuesIn(APPLICATION_PAGES), nameOfCase);

TEST_F(PreferencesTest, the_grid_and_the_other_pages_show_each_others_edits) {
    m_preferences.SetHardwareSupportAdvanced(false);
    // The grid starts out restricted to advanced settings, so CameraFpsMin has no row until
    // ToggleAdvancedOnly lifts the restriction.
    CLitGUISettings::Instance().SetPreferencesShowAdvancedPreferences(true);
    enterInto(*FindControl(Show(LitPageKey::Camera), CLitPageCamerasSettings::ID_LEAST_FPS), 23);
    CLitPageData& advanced = Show(LitPageKey::Advanced);
    EXPECT_FALSE(GetGrid(advanced).FindItem("CameraFpsMin"));
    ToggleGridRow(advanced, "HardwareSupport.Advanced");
    savePicture(m_sheet, "AdvancedSettings");
    ToggleAdvancedOnly(advanced);
    // The 23 typed on the camera page shows up here although nothing has been applied yet.
    EXPECT_EQ(GetGridValue(advanced, "CameraFpsMin"), 23);
    // PlaySound has no row even in the full list.
    EXPECT_FALSE(GetGrid(advanced).FindItem("PlaySound"));
    for (const auto& [key, task] :
         {std::pair("PathFolderTextures", platform::FileTask::ChooseFolder),
          {"DataPath.PathFolderDataPath", platform::FileTask::Open}}) {
        // The button must ask for the right kind of thing: a folder for the textures, an existing
        // file for the data paths.
        GetGrid(advanced).FindItem(key)->OnButtonClick();
        ASSERT_FALSE(m_prompts.filePrompts.empty());
        EXPECT_EQ(m_prompts.filePrompts.back().task, task) << key;
    }
    savePicture(m_sheet, "AllSettings");

    // The switch made in the grid is already visible on the hardware page, while the preference
    // itself stays false until Apply.
    EXPECT_TRUE(Show(LitPageKey::HardwareSupport)
                    .GetValue(CLitPageHardwareSupportSettings::ID_PATH)
                    .toBool());
    EXPECT_FALSE(m_preferences.GetHardwareSupportAdvanced());
    ASSERT_TRUE(m_sheet.Apply());
    EXPECT_TRUE(m_preferences.GetHardwareSupportAdvanced());
    EXPECT_EQ(m_preferences.GetCameraFpsMin(), 23u);
}

TEST_F(PreferencesTest, every_preset_is_applied_whole) {
    Show(LitPageKey::General);
    auto& presets = *FindControl<QComboBox>(m_sheet, CLitTreePropSheetCtrl::ID_PROFILES);
    for (const char* const name : {"High quality", "High speed", "Safe", "Standard"}) {
        enterInto(presets, name);
        ASSERT_TRUE(m_sheet.Apply());
        std::vector<std::int32_t> matches;
        // Several presets may match the same settings, so the test looks for the id of the chosen
        // one among them instead of expecting a single match.
        m_preferences.FindMatchingPresets(matches);
        EXPECT_EQ(std::ranges::count(matches, presets.currentData().toInt()), 1) << name;
    }
}

// The name in the list follows the pending values and not the last choice: the first click on the
// OpenGL box turns it into "Customized", the second restores the old values and with them the
// name.
TEST_F(PreferencesTest, a_preset_is_recognised_again_when_an_edit_is_taken_back) {
    const CLitPageData& page = Show(LitPageKey::HardwareSupport);
    const auto& openGL = *FindControl(page, CLitPageHardwareSupportSettings::ID_OPENGL);
    auto& presets = *FindControl<QComboBox>(m_sheet, CLitTreePropSheetCtrl::ID_PROFILES);
    for (const char* const name : {"High speed", "Safe", "High quality", "Standard"}) {
        enterInto(presets, name);
        // Applied first, so that the clicks start from a preset that is really in force.
        ASSERT_TRUE(m_sheet.Apply());
        clickOn(openGL);
        EXPECT_EQ(presets.currentText(), "Customized");
        clickOn(openGL);
        EXPECT_EQ(presets.currentText(), name);
    }
}

TEST_F(PreferencesTest, effects_can_be_chosen_once_their_path_is_applied) {
    m_preferences.SetHardwareSupportAdvanced(false);
    // The reference is kept across Apply, so the control that was disabled must itself become
    // enabled, without the page being opened again.
    const auto& effect =
        *FindControl(Show(LitPageKey::Viewports), CLitPageViewportsSettings::ID_SHADOWS);
    EXPECT_FALSE(effect.isEnabled());
    enterInto(*FindControl<QComboBox>(m_sheet, CLitTreePropSheetCtrl::ID_PROFILES), "High quality");
    ASSERT_TRUE(m_sheet.Apply());
    EXPECT_TRUE(effect.isEnabled());
}

// The limit passes through three places: the file holds 3, loading puts it into the sheet while
// the preferences keep 20, and Apply writes it to the preferences and on to the undo limit of the
// document that is already open.
TEST_F(PreferencesTest, a_loaded_profile_reaches_open_documents) {
    m_preferences.SetMaxUndo(20);
    const LitRef<CLitVornic> core = MakeDocument();
    // A clone, so that the exported value differs from the one in force.
    const LitRef<CLitPreferences> profile = LitClone(m_preferences);
    profile->SetMaxUndo(3);
    const QString file = m_settings.m_user.path("profile.set");
    profile->ExportXml(file, false);
    Show(LitPageKey::General);
    // Queued before the click, because the button opens the file prompt at once.
    m_prompts.files = {{{file}}};
    clickOn(*FindControl(m_sheet, CLitPropSheetPreferences::ID_LOAD));
    EXPECT_EQ(m_preferences.GetMaxUndo(), 20u) << "nobody has confirmed it";
    ASSERT_TRUE(m_sheet.Apply());
    EXPECT_EQ(core->GetCommandManager()->GetUndoLimit(), 3u);
}

TEST_F(PreferencesTest, a_profile_leaves_everybody_their_own_files) {
    // Remembered before the profile is loaded; it is entered again below as a valid choice.
    const QString own = m_preferences.GetDataPathFile(), file = m_settings.m_user.path("old.set");
    m_preferences.SetMaxUndo(20);
    // Earlier versions wrote everything.
    const LitRef<CLitPreferences> profile = LitClone(m_preferences);
    profile->SetMaxUndo(3);
    // A path from somebody else's machine, which must not replace the user's own when the profile
    // is loaded.
    profile->SetDataPathPathFolderDataPath("/home/anna/DataPath.xml");
    ASSERT_TRUE(profile->SaveToXmlFile(file));
    Show(LitPageKey::General);
    m_prompts.files = {{{file}}};
    clickOn(*FindControl(m_sheet, CLitPropSheetPreferences::ID_LOAD));

    QWidget& field = *FindControl(Show(LitPageKey::DataPaths), CLitPageDataPathsSettings::ID_FILE);
    // One refused value holds back the whole sheet: the undo limit from the profile stays pending
    // too, so the preferences still say 20.
    enterInto(field, "/missing.xml");
    EXPECT_FALSE(m_sheet.Apply());
    EXPECT_EQ(m_preferences.GetMaxUndo(), 20u) << "the user may still cancel";
    // An empty field means no file and is as valid as the user's own path. The first pass also
    // brings in the pending limit of 3, which the second leaves alone.
    for (const QString& none : {QString(), own}) {
        enterInto(field, none);
        ASSERT_TRUE(m_sheet.Apply());
        EXPECT_EQ(m_preferences.GetDataPathFile(), none);
        EXPECT_EQ(m_preferences.GetMaxUndo(), 3u);
    }
}

// Choosing a file fills the tree from it, but the program's own set changes only on Apply. Apply
// reads the file again even if its path is unchanged, and a damaged file leaves the former path
// and folders in place.
TEST_F(PreferencesTest, a_file_of_data_paths_is_shown_at_once_and_read_again_when_applied) {
    const QString file = m_settings.m_user.path("other.xml");
    const auto other = LitMake<CLitDataPathSet>();
    // Adds to the same set on each call, so the second file holds both /manuals and /more. The
    // folder is named by its path without the leading slash: "/manuals" becomes "manuals".
    const auto write = [&](const QString& path) {
        const auto folder = LitMake<CLitPropDataPath>(path.mid(1));
        folder->SetValue(path);
        other->GetList(LIT_PATH_LINK)->GetList().AddUnique(folder);
        return other->SaveToXmlFile(file);
    };
    ASSERT_TRUE(write("/manuals"));
    // Counts in the set the program works with, not in the tree on the page, so that the two can
    // be told apart.
    const auto countLinkFolders = [] {
        return GetDataPathSet().GetList(LIT_PATH_LINK)->GetValue().GetCount();
    };

    CLitPageData& page = Show(LitPageKey::DataPaths);
    m_prompts.files = {{{file}}};
    clickOn(*FindControl(page, CLitPageDataPathsSettings::ID_BROWSE));
    const auto& tree = *FindControl<QTreeWidget>(page, CLitPageDataPathsSettings::ID_TREE);
    EXPECT_EQ(tree.findItems("/manuals", Qt::MatchRecursive).size(), 1);
    // The tree already shows the folder, the program doesn't use it yet.
    EXPECT_EQ(countLinkFolders(), 0u);
    ASSERT_TRUE(m_sheet.Apply());
    EXPECT_EQ(countLinkFolders(), 1u);
    EXPECT_EQ(m_preferences.GetDataPathFile(), file);

    // The file changes behind the page's back: no control is touched before the next Apply, which
    // must still find the second folder.
    ASSERT_TRUE(write("/more"));
    ASSERT_TRUE(m_sheet.Apply());
    EXPECT_EQ(countLinkFolders(), 2u);
    EXPECT_EQ(tree.findItems("/more", Qt::MatchRecursive).size(), 1);

    m_settings.m_user.write("damaged", "no settings");
    enterInto(*FindControl(page, CLitPageDataPathsSettings::ID_FILE),
              m_settings.m_user.path("damaged"));
    // Resolving works on what has been typed, but a file it can't read raises no message here; the
    // refusal belongs to Apply.
    clickOn(*FindControl(page, CLitPageDataPathsSettings::ID_RESOLVE));
    EXPECT_EQ(m_prompts.texts, QStringList()) << "the user may still cancel";
    EXPECT_FALSE(m_sheet.Apply());
    EXPECT_EQ(m_preferences.GetDataPathFile(), file);
    EXPECT_EQ(countLinkFolders(), 2u);
    // The set is shared by the whole process; folders left in it would upset tests that count from
    // zero.
    GetDataPathSet().Reset();
}

TEST_F(PreferencesTest, a_file_without_settings_is_refused) {
    const QString file = m_settings.m_user.path("broken");
    m_settings.m_user.write("broken", "no settings");
    CLitPageData& page = Show(LitPageKey::DataPaths);
    // One answer for each of the two buttons. Each refusal adds one message, so the count goes
    // from 1 to 2.
    m_prompts.files = {{{file}}, {{file}}};
    clickOn(*FindControl(page, CLitPageDataPathsSettings::ID_BROWSE));
    EXPECT_EQ(m_prompts.texts.size(), 1);
    clickOn(*FindControl(m_sheet, CLitPropSheetPreferences::ID_LOAD));
    EXPECT_EQ(m_prompts.texts.size(), 2);
}

TEST_F(LanguagesTest, a_chosen_language_is_spoken_after_the_next_start) {
    auto& list = *FindControl<CLitLanguageSelect>(Show(LitPageKey::General),
                                                  CLitPageGeneralSettings::ID_LANGUAGE);
    QStringList names;
    for (int item = 0; item < list.count(); ++item)
        names << list.itemText(item);
    // Deutsch is missing because its version differs, and English is offered although no folder
    // was installed for it.
    EXPECT_EQ(names.join(u',').toStdString(), "English (United States),Francais,Nihongo [Asia]");

    m_preferences.SetLanguage("ENU");
    // The sheet is already open, so its pages must load again to show the language that was just
    // set.
    m_sheet.GetPageCtrl().GetPages().LoadAllValues();
    enterInto(list, "Francais");
    // Applied twice on purpose: the request to restart may appear only for the Apply that changes
    // the language.
    ASSERT_TRUE(m_sheet.Apply() && m_sheet.Apply());
    EXPECT_EQ(m_prompts.texts.filter("please restart").size(), 1);
    EXPECT_EQ(CLitPageGeneralSettings().GetPageTitle(), "General");

    // Stands for the next start. Until this call the page titles remain English, though the new
    // language is already stored.
    LoadInterfaceLanguage(m_program);
    EXPECT_EQ(CLitPageGeneralSettings().GetPageTitle(), "Generale");
    // The installed texts have no title for this page, so the English one remains.
    EXPECT_EQ(CLitPageCamerasSettings().GetPageTitle(), "Camera");
}

TEST_F(LanguagesTest, a_language_of_another_version_is_not_loaded) {
    // Set directly, past the list that wouldn't offer it, as when the program was updated after
    // the choice; loading has to check the version itself.
    m_preferences.SetLanguage("DEU");
    LoadInterfaceLanguage(m_program);
    EXPECT_EQ(platform::textLanguage(), "ENU");
}
