/*
 * Checks what the preferences hold after a start, a change, a save and another start. Start builds
 * a new CLitPreferences over the same folder and registry keys, so a changed value seen after it
 * has come through storage and not from memory. Values of the user, the machine, the host, presets
 * and exported files are mixed to show which one wins and which one is saved. CLitAppInfo and PATH
 * belong to the whole process, so the fixture sets the kind and version before each test and puts
 * PATH back after it.
 */
#include "engine/settings/preferences/LitPreferences.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitHostPreferences.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/services/LitAppInfo.h"
#include "sgl/draw/sglCapabilities.h"
#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

#include <QDir>

#include <numbers>

namespace {

class LitPreferencesTest : public ::testing::Test {
protected:
    // The kind and version have to be set before Start, because the defaults and the handling of
    // saved values depend on them.
    LitPreferencesTest() {
        CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
        CLitAppInfo::Instance().SetVersion("6.11.0.2227");
    }
    // PATH was read when the fixture was built. Putting it back keeps changes made during a start
    // away from the next test.
    ~LitPreferencesTest() override {
        CLitAppInfo::Instance().SetKind(0);
        qputenv("PATH", m_path);
    }

    /// As the next start of the program finds them.
    LitRef<CLitPreferences> Start() {
        // Each call makes a separate object, so two of them can stand for two programs running at
        // once. The install folder is expected to be the parent of the Bin folder given here.
        const auto preferences = LitMake<CLitPreferences>();
        preferences->Initialise(m_user.path("program/Bin"));
        return preferences;
    }

    UserFolder m_user;
    const QByteArray m_path = qgetenv("PATH");
};

TEST_F(LitPreferencesTest, the_first_start_has_the_defaults_of_a_player) {
    const auto preferences = Start();
    EXPECT_EQ(preferences->GetTypeSettings(), 3u);
    EXPECT_EQ(preferences->GetMaxUndo(), 60u);
    EXPECT_EQ(preferences->GetHardwareSupportMSAA(), 8u);
    EXPECT_TRUE(preferences->GetHardwareSupportAdvanced());
    EXPECT_EQ(preferences->GetMouseSensitivity(), 4u);
    EXPECT_FLOAT_EQ(preferences->GetCameraPerspectiveDefault(), std::numbers::pi_v<float> / 4);
    EXPECT_EQ(preferences->GetPathFolderInstall(), m_user.path("program"));
    EXPECT_TRUE(QFileInfo::exists(preferences->GetPathFolderMaps() + "/TexCheck.bmp"));
    EXPECT_EQ(preferences->GetPathFolderTextures(), preferences->GetPathFolderMaps());
    EXPECT_TRUE(QFileInfo(preferences->GetPathFolderWork()).isDir());
    // Without a default in players
    EXPECT_EQ(preferences->GetPickingDepth(), 20u);
    EXPECT_FALSE(preferences->FindPropertyByName(u"PickingDepth"));
}

TEST_F(LitPreferencesTest, saved_preferences_hold_at_the_next_start) {
    auto preferences = Start();
    preferences->SetGizmosSize(77);
    preferences->SetKeyboardRotation(2.5f);
    preferences->SetMiniToolbar(false);
    preferences->SetRefreshProgressUI(false);
    preferences->SetFamiliesDefaultStyle({});
    // The map is changed in place through the returned reference. The copy below is needed because
    // the object itself is replaced before the comparison.
    preferences->GetRightButtonMap().Set(CLitNavigationMap::LIT_KEY_CTRL,
                                         CLitNavigationMap::LIT_NAVIGATE_ZOOM);
    const CLitNavigationMap map = preferences->GetRightButtonMap();
    preferences->SetPathFolderWork("/elsewhere");
    preferences->SetPathFolderMaps("/nowhere");
    preferences->SavePreferences(false, true, false);
    // Set after the save and therefore lost. Finding 77 and not 78 shows that the next start reads
    // what was saved.
    preferences->SetGizmosSize(78);

    preferences = Start();
    EXPECT_EQ(preferences->GetGizmosSize(), 77u);
    EXPECT_EQ(preferences->GetKeyboardRotation(), 2.5f);
    EXPECT_FALSE(preferences->GetMiniToolbar());
    EXPECT_FALSE(preferences->GetRefreshProgressUI());
    EXPECT_EQ(preferences->GetRightButtonMap(), map);
    // They aren't the user's to keep.
    EXPECT_NE(preferences->GetPathFolderWork(), "/elsewhere");
    EXPECT_NE(preferences->GetPathFolderMaps(), "/nowhere");

    // The same stored false no longer counts once the version has moved from 6.11 to 6.12, and the
    // default true is back.
    CLitAppInfo::Instance().SetVersion("6.12.0.1");
    EXPECT_TRUE(Start()->GetRefreshProgressUI());
}

TEST_F(LitPreferencesTest, programs_side_by_side_keep_what_others_have_set) {
    // Both start before either saves, so the second still holds a MaxUndo of 60 when it writes. A
    // save of all its values would put 60 over the 200 of the first.
    const auto one = Start(), other = Start();
    one->SetMaxUndo(200);
    one->SavePreferences(false, true, false);
    other->SetGizmosSize(77);
    other->SavePreferences(false, true, false);
    const auto next = Start();
    EXPECT_EQ(next->GetMaxUndo(), 200u);
    EXPECT_EQ(next->GetGizmosSize(), 77u);
}

TEST_F(LitPreferencesTest, only_the_user_s_own_choices_are_saved_as_such) {
    const platform::RegistryKey machine = CLitPreferences::GetMachineRegistryKey();
    // The machine's value is in effect while the user's preferences are saved. If the save copied
    // it to the user, it would still be there after the machine's value is emptied.
    machine.setValue("DisableMatchingProperties", QString("actor"));
    Start()->SavePreferences(false, true, false);
    machine.setValue("DisableMatchingProperties", QString());
    EXPECT_EQ(Start()->GetEffectiveDisableMatchingProperties(), QString());

    // The second pass exposes a copy made by the first: a saved "/net/paths.xml" could then hide
    // the machine's new "/net/new/paths.xml".
    for (const QString file : {"/net/paths.xml", "/net/new/paths.xml"}) {
        machine.setValue("DataPath.PathFolderDataPathInstall", file);
        const auto preferences = Start();
        EXPECT_EQ(preferences->GetDataPathFile(), file);
        preferences->SavePreferences(false, true, false);
    }
    machine.setValue("DataPath.PathFolderDataPathInstall", QString());

    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The instance is shared by the whole process, so its state is copied here and put back at the
    // end of the test.
    const LitRef<CLitPreferences> before = LitClone(preferences);
    // Both values come from the host, but only GizmosSize is then set by the user as well.
    // ShowPaper therefore holds in the running program and is gone at the next start, while the
    // size is saved as 44.
    LitSetForHost([](CLitPreferences& page) {
        page.SetShowPaper(true);
        page.SetGizmosSize(33);
    });
    preferences.SetGizmosSize(44);
    preferences.SavePreferences(false, true, false);
    EXPECT_TRUE(preferences.GetShowPaper());
    EXPECT_FALSE(Start()->GetShowPaper());
    EXPECT_EQ(Start()->GetGizmosSize(), 44u);
    preferences.CopyFrom(*before);
}

TEST_F(LitPreferencesTest, folders_are_found_at_each_start_unless_one_is_chosen) {
    const QString found = Start()->GetPathFolderWork();
    const platform::RegistryKey key = CLitPreferences::GetRegistryKey();
    // The last argument is true in the saves here that are meant to keep folders. Even so, folders
    // that were merely found must not be written, or later starts would be bound to them.
    Start()->SavePreferences(false, false, true);
    for (const char* const name : {"PathFolderWork", "PathFolderCache", "PathFolderUser"})
        EXPECT_FALSE(key.value(name)) << name;

    // A plain file, so no folder "file/work" can be made beneath it.
    m_user.write("file", "");
    // What earlier versions stored, and what can't be used any more.
    for (const QString& folder : {m_user.path("old/KavroVornic"), m_user.path("file/work")}) {
        key.setValue("PathFolderWork", folder);
        EXPECT_EQ(Start()->GetPathFolderWork(), found);
    }
    const auto preferences = Start();
    preferences->SetPathFolderWork(m_user.path("chosen"));
    preferences->SavePreferences(false, true, true);
    EXPECT_EQ(Start()->GetPathFolderWork(), m_user.path("chosen"));
}

TEST_F(LitPreferencesTest, the_user_s_folder_can_be_cleared_and_lies_in_the_home) {
    const auto preferences = Start();
    const QString usual = preferences->GetPathFolderUser();
    // The cases run in this order on one object: the empty text comes last and has to undo the
    // folder chosen before it. "other" has no root and is taken as relative to the home, just like
    // "~/mine".
    const std::pair<const char*, QString> CASES[] = {
        {"~/mine", m_user.path("mine")}, {"other", m_user.path("other")}, {"", usual}};
    for (const auto& [typed, folder] : CASES) {
        preferences->SetPathFolderUser(typed);
        EXPECT_EQ(preferences->GetPathFolderUser(), folder) << typed;
        preferences->SavePreferences(false, false, true);
        EXPECT_EQ(Start()->GetPathFolderUser(), folder) << typed;
        // The key reads back as the full folder and not as the typed text. For the empty text that
        // is the usual folder.
        EXPECT_EQ(CLitPreferences::GetRegistryKey().text("PathFolderUser"), folder) << typed;
    }
}

TEST_F(LitPreferencesTest, the_folder_of_textures_can_be_cleared_and_lies_in_the_home) {
    const auto preferences = Start();
    const QString usual = preferences->GetPathFolderTextures();
    // Unlike the case above, the text here is a blank, which also counts as cleared.
    const std::pair<const char*, QString> CASES[] = {
        {"~/mine", m_user.path("mine")}, {"other", m_user.path("other")}, {" ", usual}};
    for (const auto& [typed, folder] : CASES) {
        preferences->SetPathFolderTextures(typed);
        preferences->SavePreferences(false, false, true);
        EXPECT_EQ(preferences->GetPathFolderTextures(), folder) << typed;
        EXPECT_EQ(Start()->GetPathFolderTextures(), folder) << typed;
    }
}

TEST_F(LitPreferencesTest, only_the_picking_depth_is_saved_when_the_program_ends) {
    // Set before Start because a player has no PickingDepth property by default.
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_AUTHORING);
    {
        // The end of this scope lets go of the last reference, and no save is called. The 33 of
        // the picking depth reaches the key that way, while the gizmo size falls back to 120.
        const auto preferences = Start();
        preferences->SetPickingDepth(33);
        preferences->SetGizmosSize(33);
    }
    EXPECT_EQ(Start()->GetGizmosSize(), 120u);
    EXPECT_EQ(CLitPreferences::GetRegistryKey().number("PickingDepth"), 33u);
}

TEST_F(LitPreferencesTest, a_player_keeps_what_only_a_preset_has_brought) {
    auto preferences = Start();
    // The preset brings the PickingDepth property that a player lacks. It has to be merged before
    // the value is set, and the next start must then find the property again and show it.
    preferences->Merge(*LitClone(CLitPreferences::GetPreset(0)));
    preferences->SetPickingDepth(33);
    preferences->SavePreferences(false, true, false);
    preferences = Start();
    EXPECT_EQ(preferences->GetPickingDepth(), 33u);
    EXPECT_TRUE(preferences->FindPropertyByName(u"PickingDepth")->IsVisible());
}

TEST_F(LitPreferencesTest, damaged_settings_leave_the_defaults) {
    Start()->SavePreferences(false, true, false);
    // The values of a key lie in a file named @values, in folders that follow the key's path with
    // its backslashes turned into slashes.
    const QString file =
        QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/KavroVornic/" +
        QString(CLitPreferences::GetRegistryKey().path()).replace('\\', '/') + "/@values";
    QFile values(file);
    // ReadWrite doesn't cut the file off, so the damage replaces its first bytes and the remainder
    // stays behind them.
    ASSERT_TRUE(values.open(QFile::ReadWrite)) << qPrintable(file);
    values.write("GizmosSize=text:a lot\n\0\xff MaxUndo=");
    values.close();
    const auto preferences = Start();
    EXPECT_EQ(preferences->GetMaxUndo(), 60u);
    EXPECT_EQ(preferences->GetGizmosSize(), 120u);
    EXPECT_EQ(preferences->GetMouseButtonMiddle(), "(None,Pan)(Shift,Pan)(Ctrl,PanPaper)(Alt,Pan)");
}

TEST_F(LitPreferencesTest, the_number_of_the_preset_follows_the_values) {
    auto preferences = Start();
    for (const int preset : {0, 3, 4, 2}) {
        // As the preferences are confirmed with another one chosen before.
        preferences->SetTypeSettings(1);
        preferences->Merge(*LitClone(CLitPreferences::GetPreset(preset)));
        preferences->SavePreferences(false, true, false);
        preferences = Start();
        EXPECT_EQ(preferences->GetTypeSettings(), std::uint32_t(preset));
    }

    // The values are still those of preset 2 from the last pass. A lowest frame rate of 33 makes
    // them differ from it, so the number 1 is kept as it was set.
    preferences->SetTypeSettings(1);
    preferences->SetCameraFpsMin(33);
    preferences->SavePreferences(false, true, false);
    EXPECT_EQ(Start()->GetTypeSettings(), 1u) << "they follow none";
}

TEST_F(LitPreferencesTest, exported_preferences_carry_nothing_of_this_computer) {
    const auto preferences = Start();
    preferences->SetGizmosSize(55);
    preferences->SetLanguage("DEU");
    CLitFamilyStyleList styles;
    styles.AddUnique(LitMake<CLitPairFamilyGroupType>(3, "Pipes"));
    styles.AddUnique(LitMake<CLitPairFamilyGroupType>(102, "Valves: all"));
    preferences->SetFamiliesDefaultStyle(styles);
    const platform::RegistryKey machine = CLitPreferences::GetMachineRegistryKey();
    // The same text is set for the machine and in the preferences. The export must leave it out,
    // or the import would bring it to a computer whose administrator has set nothing.
    machine.setValue("DisableMatchingProperties", QString("actor"));
    preferences->SetDisableMatchingProperties("actor");
    preferences->ExportXml(m_user.path("out.xml"), false);

    machine.setValue("DisableMatchingProperties", QString());

    const auto other = Start();
    // These values differ from the exported ones, so each result shows its source: 55 comes from
    // the file, while FRA stays because the language isn't imported.
    other->SetLanguage("FRA");
    other->SetGizmosSize(1);
    other->SetFamiliesDefaultStyle({});
    other->ImportXml(m_user.path("out.xml"), false);
    EXPECT_EQ(other->GetGizmosSize(), 55u);
    EXPECT_EQ(other->GetLanguage(), "FRA");
    EXPECT_EQ(other->GetEffectiveDisableMatchingProperties(), QString());
    const CLitFamilyStyleList read = other->GetFamiliesDefaultStyle();
    ASSERT_EQ(read.GetCount(), 2u);
    EXPECT_EQ(read[1]->m_nGroupType, 102);
    // The colon and the blank inside the name must not split it when the list is read from text.
    EXPECT_EQ(read[1]->m_strStyleName, "Valves: all");

    QFile file(m_user.path("out.xml"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_FALSE(file.readAll().contains("PathFolder"));
}

TEST_F(LitPreferencesTest, open_documents_take_a_new_undo_limit) {
    const LitRef<CLitVornic> core = LitMake<CLitVornic>();
    const auto preferences = Start();
    // Registered documents get a new limit at once. After UnregisterDocument the limit of 6 no
    // longer reaches this one, which stays at 5.
    preferences->RegisterDocument(core.get());
    preferences->SetMaxUndo(5);
    EXPECT_EQ(core->GetCommandManager()->GetUndoLimit(), 5u);
    preferences->UnregisterDocument(core.get());
    preferences->SetMaxUndo(6);
    EXPECT_EQ(core->GetCommandManager()->GetUndoLimit(), 5u);
}

// Scenes are built for it.
TEST_F(LitPreferencesTest, a_profile_leaves_a_running_program_its_texture_units) {
    const auto preferences = Start();
    preferences->SetHardwareSupportOGL(false);
    preferences->ExportXml(m_user.path("safe.set"), false);
    // The number is static, so the old one is kept here and put back by the exchange in the check
    // below, which also yields the value the import has left.
    const int units = std::exchange(sgl::s_num_texture_units, 4);
    preferences->ImportXml(m_user.path("safe.set"), false);
    EXPECT_EQ(std::exchange(sgl::s_num_texture_units, units), 4);
}

TEST_F(LitPreferencesTest, the_administrator_decides_for_all_users) {
    m_user.write("machine/KavroVornic/Software/Quillon Merquel/KavroVornic/Preferences/@values",
                 "");
    const platform::RegistryKey machine = CLitPreferences::GetMachineRegistryKey();
    const QString folder = m_user.path("opt/player");
    // The doubled and the trailing slash are stored as written, but the folder is expected back
    // without them.
    ASSERT_TRUE(machine.setValue("PathFolderInstall", m_user.path("opt//player/")));
    machine.setValue("InstallLangID", QString("1036"));
    machine.setValue("DisableApplicationPreferencesPages", QString("Hardware"));
    // What is no longer there is no longer used.
    EXPECT_EQ(Start()->GetPathFolderInstall(), m_user.path("program"));
    // The stored value is the same as before. It takes effect now because the folder exists, and
    // the Bin folder follows it.
    ASSERT_TRUE(QDir().mkpath(folder));
    const auto preferences = Start();
    EXPECT_EQ(preferences->GetPathFolderInstall(), folder);
    EXPECT_EQ(preferences->GetPathFolderBin(), folder + "/Bin");
    EXPECT_EQ(preferences->GetLanguage(), "FRA");
    EXPECT_EQ(CLitPreferences::GetDisableApplicationPreferencesPages(), "Hardware");
}

TEST_F(LitPreferencesTest, folders_are_made_when_their_parent_can_be) {
    CLitPreferences preferences;
    // The object lives on the stack, so its count is raised by hand: references taken and dropped
    // during the calls then can't bring it to zero and delete it.
    preferences.AddRef();
    preferences.SetPathFolderUser(m_user.path("a/b"));
    EXPECT_EQ(preferences.GetPathFolderUser(), m_user.path("a/b"));
    EXPECT_TRUE(QFileInfo(m_user.path("a/b")).isDir());
    // Two parents are missing here and just one for "a/b". The path is kept as a setting, but not
    // even "c" is made.
    preferences.SetPathFolderWork(m_user.path("c/d/e"));
    EXPECT_EQ(preferences.GetPathFolderWork(), m_user.path("c/d/e"));
    EXPECT_FALSE(QFileInfo::exists(m_user.path("c")));
}

TEST(LitLanguageCodeTest, takes_codes_and_numbers_of_locales) {
    const struct {
        const char *text, *code;
    } CASES[] = {{"", ""},        {"DEU", "DEU"},  {"xyz", "xyz"},      {"1036", "FRA"},
                 {"3079", "DEU"}, {"2058", "ESP"}, {"2064", "ITA"},     {"1049", "ENU"},
                 {"de", "ENU"},   {"1033", "ENU"}, {"1036 1033", "ENU"}};
    for (const auto& [text, code] : CASES)
        EXPECT_EQ(ToLanguageCode(text), code) << text;
}

} // namespace
