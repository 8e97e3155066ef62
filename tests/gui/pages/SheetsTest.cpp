/*
 * Runs the dialogs of preferences and document properties the way a user does, with keys, clicks,
 * typed text and the wheel, and then looks at the settings, the document and the prompts they
 * leave behind. Two tables feed the shared PageTable and DialogTable tests; the rest builds a
 * dialog on the document of the SheetTest fixture. A typical test shows the dialog, selects a
 * page, lets pending events run, edits a control and applies. The selecting matters, because a
 * page has no controls before it is first turned to.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "gui/controls/dialogs/LitDlgInput.h"
#include "gui/controls/frame/LitWindowState.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/pages/application/LitPageCamerasSettings.h"
#include "gui/pages/document/LitPageAnimation.h"
#include "gui/pages/document/LitPageFileHistory.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/document/LitPageSecurity.h"
#include "gui/pages/document/LitPageSignature.h"
#include "gui/pages/document/LitPageUnits.h"
#include "gui/pages/LitDlgVornicProperties.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/pages/LitPagePreferences.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"
#include "gui/pages/output/LitPageImageOutput.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/DialogTable.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"
#include "tests/support/SmallDisk.h"

#include <QLineEdit>
#include <QLocale>
#include <QScopeGuard>
#include <QTreeWidget>

#include <numbers>

namespace {

/// A row of each kind that the pages of saving lack.
class SamplePreferencesPage : public CLitPagePreferences {
public:
    // Counts up from 20, so ID_COLOUR is 26. The heading below takes 30 and the check box of
    // LongPage takes 40; further rows need numbers outside all of these.
    enum Control { ID_FPS = 20, ID_ANGLE, ID_INERTIA, ID_ACTION, ID_FOLDER, ID_BROWSE, ID_COLOUR };

    SamplePreferencesPage() : CLitPagePreferences(1, 13632) {
        // Two rows store something other than what they show. The angle goes through a getter and
        // setter with a factor of 180/pi, which turns radians into degrees, so 30 in the field
        // stands for about 0.5236 there. The check box is inverted: a tick on "No inertia" means
        // that CameraInertia is false.
        AddRows({
            Row::Heading(30).Labelled("Camera"),
            Row::Unsigned(ID_FPS, "CameraFpsMin").Range(0, 30).Labelled("Minimum FPS"),
            Row::Unsigned(ID_ANGLE, "CameraPerspectiveDefault")
                .Via(&CLitPreferences::GetCameraPerspectiveDefault,
                     &CLitPreferences::SetCameraPerspectiveDefault)
                .Scaled(180 / std::numbers::pi)
                .Labelled("Angle"),
            Row::CheckHeading(ID_INERTIA, "CameraInertia").Inverted().Labelled("No inertia"),
            Row::Radios(ID_ACTION, "ShadowMap.Action", {{0, "Always"}, {1, "On idle"}})
                .Labelled("Shadows"),
            Row::Path(ID_FOLDER, "PathFolderHelp", ID_BROWSE, {}).Labelled("Help"),
            Row::Colour(ID_COLOUR, "SampleColor").Labelled("Colour"),
        });
        // The colour row refers to a property that the page itself puts into the shared
        // preferences. This happens in each construction, so a derived page such as LongPage does
        // it too.
        CLitPreferences::GetInstance().AddProperty(LitMake<CLitPropColor>(u"SampleColor"));
    }
};

// An entry is the control, the input and the key, followed by the stored value where that differs
// from the input. Clearing "No inertia" is to store true, and choosing "On idle" is to store 1,
// the number paired with that text in the row above.
const PageCase ROW_KINDS = {"RowKinds",
                            makePage<SamplePreferencesPage>,
                            {{SamplePreferencesPage::ID_ANGLE, 30, "CameraPerspectiveDefault"},
                             {SamplePreferencesPage::ID_INERTIA, false, "CameraInertia", true},
                             {SamplePreferencesPage::ID_ACTION, "On idle", "ShadowMap.Action", 1},
                             {SamplePreferencesPage::ID_FOLDER, "/help", "PathFolderHelp"},
                             {SamplePreferencesPage::ID_COLOUR, QColor(0x008080), "SampleColor"}}};

// Hands back m_strValue whatever DoModal answers, so the table can tell a confirmed dialog from a
// cancelled one by the text alone. In the form with several lines the value has \r\n between them,
// while the control is given \n: "a\nb" comes back as "a\r\nb".
QString RunInput(bool multiLine) {
    CLitDlgInput dialog;
    dialog.SetMultiLine(multiLine);
    dialog.m_strValue = multiLine ? "old\r\nlines" : "old";
    dialog.DoModal();
    return dialog.m_strValue;
}

// Gives two flags, first that of the document and then that of the working copy of the defaults.
// "1 0" thus means that only the document was changed, and "0 1" only the defaults. The document
// is passed in every context, so a dialog that writes to the wrong side is found out by the other
// digit.
template <LitPageContext context>
QString RunProperties(CLitVornic& core) {
    CLitDlgVornicProperties(context, &core).DoModal();
    return QStringLiteral("%1 %2")
        .arg(core.GetIOManager()->GetIOReduceAccuracy())
        .arg(CLitVornicPreferences::GetWorkingCopy().GetIOReduceAccuracy());
}

// Each row has a name, the call that runs the dialog, the expected title, the inputs by control
// number, and the result after confirming and after cancelling. The last two have to differ, or
// the row couldn't tell whether cancelling drops the input.
const DialogCase SHEET_DIALOGS[] = {
    {"Input",
     [](CLitVornic&) { return RunInput(false); },
     "Enter the Name",
     {{12021, "new"}},
     "new",
     "old"},
    {"MultiInput",
     [](CLitVornic&) { return RunInput(true); },
     "Enter the Name",
     {{12021, "a\nb"}},
     "a\r\nb",
     "old\r\nlines"},
    {"DocumentProperties",
     RunProperties<LitPageContext::Document>,
     "Document Properties",
     {{14119, true}},
     "1 0",
     "0 0"},
    {"SyncProperties",
     RunProperties<LitPageContext::Sync>,
     "Sync Document Properties",
     {{14119, true}},
     "1 0",
     "0 0"},
    {"DefaultProperties",
     RunProperties<LitPageContext::Defaults>,
     "Default Document Properties",
     {{14119, true}},
     "0 1",
     "0 0"},
    {"Preferences",
     [](CLitVornic& core) {
         // No control is edited in this row: confirming alone has to write TypeSettings, and
         // cancelling must leave the key without it.
         CLitPropSheetPreferences(&core).DoModal();
         return CLitPreferences::GetRegistryKey().value("TypeSettings") ? "stored" : "nothing";
     },
     "Application Preferences",
     {},
     "stored",
     "nothing"},
};

class SheetTest : public testing::Test {
protected:
    void SetUp() override { m_core->GetSceneManager()->CreateScene(); }

    // The tree beside the pages has to mark the same page as the stack, so each test that asks for
    // the title checks this as well.
    static QString GetActiveTitle(const CLitTreePropSheet& sheet) {
        const QString title = sheet.GetPageCtrl().GetPages().GetActivePage()->GetPageTitle();
        EXPECT_EQ(sheet.findChild<QTreeWidget*>("101")->currentItem()->text(0), title);
        return title;
    }

    // Members are built in this order and destroyed in reverse, so the settings and the prompts
    // are in place before the document is made and remain until it is gone.
    OwnSettings m_settings;
    ScriptedPrompts m_prompts;
    const LitRef<CLitVornic> m_core = MakeDocument();
};

/// The dialog of preferences with the Camera page in front.
struct SamplePreferences : CLitPropSheetPreferences {
    // The page can be looked up only after Create. Selecting it and running the events comes
    // before any use of GetFps, whose control belongs to that page.
    SamplePreferences() : CLitPropSheetPreferences(nullptr) {
        Create();
        m_pPage = GetPageCtrl().FindPage(LitPageKey::Camera);
        GetPageCtrl().SelectPage(*m_pPage);
        EXPECT_TRUE(showActive(*this));
        runEvents();
    }
    QComboBox& GetPresets() const { return *findChild<QComboBox*>("102"); }
    QLineEdit& GetFps() const {
        return *FindControl<QLineEdit>(*m_pPage, CLitPageCamerasSettings::ID_LEAST_FPS);
    }

    // Owned by the dialog, and valid as long as that is.
    CLitPageData* m_pPage;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Sheets, PageTable, testing::Values(ROW_KINDS), nameOfCase);
INSTANTIATE_TEST_SUITE_P(Sheets, DialogTable, testing::ValuesIn(SHEET_DIALOGS), nameOfCase);

TEST_F(SheetTest, a_dialog_gets_the_pages_that_it_asks_for) {
    // The first two rows ask for the same set and differ only in the context: the defaults have no
    // History page.
    const struct {
        std::uint32_t m_nSet;
        LitPageContext m_context;
        const char* m_titles;
    } cases[] = {
        {LIT_PAGES_SAVE, LitPageContext::Document,
         "Security,Signature,VRK Output,Animation,History"},
        {LIT_PAGES_SAVE, LitPageContext::Defaults, "Security,Signature,VRK Output,Animation"},
        {LIT_PAGES_EXPORT, LitPageContext::Document,
         "Product Export,Security,Signature,VRK Output"},
        {LIT_PAGES_IMAGE, LitPageContext::Document, "Anti-Aliasing,Resolution"},
        {LIT_PAGES_ALL, LitPageContext::Document,
         "Security,Signature,Viewport,Viewport Background,Selection,Image Quality,Output,Animation,"
         "Image Output,History,Paper Space,Units,Advanced Properties"}};
    for (const auto& [set, context, expected] : cases) {
        CLitVornicTreePropSheetCtrl sheet(context);
        sheet.SetPageSet(set);
        sheet.Create();
        QStringList titles;
        // The Project page is passed over in every row, so its presence isn't tested here.
        for (const CLitPageData* const page : sheet.GetPages().GetDataPages())
            if (page != sheet.FindPage(LitPageKey::Project)) titles << page->GetPageTitle();
        EXPECT_EQ(titles.join(u',').toStdString(), expected);
    }
}

TEST_F(SheetTest, the_dialog_makes_room_for_the_longer_texts_of_other_languages) {
    struct LongPage : SamplePreferencesPage {
        LongPage() { AddRows({Row::Check(40).Labelled(QString(90, u'm'))}); }
    };
    CLitPropSheetPreferences sheet(nullptr);
    // Added before the dialog is first shown, so that the size it opens with can take the label of
    // 90 wide letters into account.
    sheet.GetPageCtrl().AddPage(std::make_unique<LongPage>());
    ASSERT_TRUE(showActive(sheet));
    sheet.GetPageCtrl().SelectPageAt(0);
    runEvents();
    // Compared as one text, so that a failure lists every fault that was found.
    EXPECT_EQ(findLayoutFaults(sheet).join(u'\n').toStdString(), "");
}

TEST_F(SheetTest, keys_turn_the_pages_and_the_last_one_is_remembered) {
    {
        // The dialog is gone at the end of this block; what the next one knows of the page can
        // only come from the stored state.
        CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
        ASSERT_TRUE(showActive(sheet));
        // Controls are made when a page is first turned to, so this one is still empty.
        EXPECT_FALSE(sheet.GetPageCtrl().FindPage(LitPageKey::Signature)->HasControls());
        // One page back and two forward make one forward in all, which is where a single ctrl+Tab
        // leads in the test after this.
        pressKeys("ctrl+shift+Tab ctrl+Tab ctrl+Tab");
        EXPECT_EQ(GetActiveTitle(sheet), "Signature");
    }
    CLitDlgVornicProperties again(LitPageContext::Document, m_core.get());
    again.Create();
    EXPECT_EQ(GetActiveTitle(again), "Signature");

    // A stored number can be larger than the count of pages. 99 has to end at the last page, not
    // at an index that doesn't exist.
    GetWindowStateKey("DocumentPreferences").setValue("ActivePage", 99u);
    CLitDlgVornicProperties beyond(LitPageContext::Defaults, nullptr);
    beyond.Create();
    const CLitStackedWnd& pages = beyond.GetPageCtrl().GetPages();
    EXPECT_EQ(pages.GetCurrentIndex(), pages.GetCount() - 1);
}

TEST_F(SheetTest, whoever_turns_a_page_from_one_of_its_controls_goes_on_in_the_next) {
    CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
    ASSERT_TRUE(showActive(sheet));
    // Asks for the active page anew each time, so after ctrl+Tab it means the page turned to. If
    // nothing has the focus, the answer is false.
    const auto isInPage = [&] {
        return sheet.GetPageCtrl().GetPages().GetActivePage()->isAncestorOf(
            QApplication::focusWidget());
    };
    pressKeys("Tab");
    ASSERT_TRUE(isInPage());
    pressKeys("ctrl+Tab");
    EXPECT_EQ(GetActiveTitle(sheet), "Signature");
    EXPECT_TRUE(isInPage());
}

TEST_F(SheetTest, the_wheel_changes_only_the_control_that_was_chosen) {
    const SamplePreferences sheet;
    QComboBox& presets = sheet.GetPresets();
    presets.setCurrentIndex(0);
    // Points at the middle of the list in the coordinates of the dialog and turns the wheel there.
    // A failed ASSERT in here leaves only the lambda, not the test.
    const auto turnWheel = [&] {
        const QPoint place = presets.mapTo(&sheet, presets.rect().center());
        const QString move = QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
        ASSERT_TRUE(sendAndHandle(toCommands(sheet, {move, "click 5"})));
    };
    // The pointer is over the list, but the focus is elsewhere: the index must stay at 0. Only
    // after setFocus does the same turn move it to 1.
    turnWheel();
    EXPECT_EQ(presets.currentIndex(), 0);
    presets.setFocus();
    turnWheel();
    EXPECT_EQ(presets.currentIndex(), 1);
}

TEST_F(SheetTest, an_unreadable_number_keeps_the_dialog_open_on_its_field) {
    CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
    ASSERT_TRUE(showActive(sheet));
    // A valid change on another page. It must not reach the document while the number on the
    // Animation page can't be read.
    enterInto(*FindControl(sheet, CLitPageSecurity::ID_REDUCE_ACCURACY), true);
    CLitPageData& animation = *sheet.GetPageCtrl().FindPage(LitPageKey::Animation);
    sheet.GetPageCtrl().SelectPage(animation);
    runEvents();
    QWidget& fps = *FindControl(animation, CLitPageAnimation::ID_FPS);
    enterInto(fps, "fast");
    // The wrong number is left behind on a hidden page, so OK has to bring that page back to the
    // front. Turning the page gives no message by itself, as the single prompt below shows.
    sheet.GetPageCtrl().SelectPageAt(0);
    clickOn(*FindControl(sheet, LIT_ID_OK));
    EXPECT_TRUE(sheet.isVisible());
    EXPECT_EQ(m_prompts.texts, QStringList{"Please enter a positive integer."});
    EXPECT_TRUE(fps.isVisible() && fps.hasFocus());
    EXPECT_FALSE(m_core->GetIOManager()->GetIOReduceAccuracy());

    // Typed without a click, since the field already has the focus. The digits have to replace
    // "fast" and not follow it, and the line end confirms the dialog.
    typeText("25\n");
    EXPECT_FALSE(sheet.isVisible());
    EXPECT_EQ(m_core->GetKeyframer()->GetFPS(), 25u);
    EXPECT_TRUE(m_core->GetIOManager()->GetIOReduceAccuracy());
}

TEST_F(SheetTest, settings_that_cannot_be_saved_are_told_once) {
    const SmallDisk disk(20);
    // Serves both kinds of dialog. The dialog has to close although saving fails, and exactly one
    // of the prompts may speak of it, however many settings were to be written.
    const auto confirm = [this](CLitTreePropSheet& sheet, LitPageKey key, int control,
                                const QVariant& input) {
        // The prompts are shared by both calls; without this the second would count the message of
        // the first.
        m_prompts.texts.clear();
        ASSERT_TRUE(showActive(sheet));
        CLitPageData& page = *sheet.GetPageCtrl().FindPage(key);
        sheet.GetPageCtrl().SelectPage(page);
        runEvents();
        enterInto(*FindControl(page, control), input);
        clickOn(*FindControl(sheet, LIT_ID_OK));
        EXPECT_FALSE(sheet.isVisible());
        EXPECT_EQ(m_prompts.texts.filter("could not be saved").size(), 1);
    };
    CLitPropSheetPreferences preferences(nullptr);
    confirm(preferences, LitPageKey::Camera, CLitPageCamerasSettings::ID_LEAST_FPS, 7);
    CLitDlgVornicProperties defaults(LitPageContext::Defaults, nullptr);
    confirm(defaults, LitPageKey::Security, CLitPageSecurity::ID_REDUCE_ACCURACY, true);
}

TEST_F(SheetTest, one_undo_takes_back_what_any_page_has_changed) {
    const auto project = LitMake<CLitProjectSet>();
    // Refers into the project, which `project` keeps alive for the whole test. Undo and Redo have
    // to work on this very list for describe to see them.
    CLitVersionHistoryList& history = project->GetVersionHistory();
    for (int save = 0; save < 3; ++save)
        history.EnsureCurrentEntry();
    m_core->SetProjectSet(project);
    CLitCommandManager& commands = *m_core->GetCommandManager();
    // Signature, level of detail, anti-aliasing and number of saves in one text. The untouched
    // document gives "0 1 0 3".
    const auto describe = [&] {
        return QStringLiteral("%1 %2 %3 %4")
            .arg(m_core->GetIOManager()->m_record.m_signature.m_bOn)
            .arg(m_core->GetProjectOptions().GetLevelOfDetail())
            .arg(m_core->GetImageManager()->GetCurrentProfile()->GetHiResolutionAA())
            .arg(history.m_entries.size())
            .toStdString();
    };
    // An input left empty means that the control is a button to be clicked. Cleaning the history
    // keeps the count at 3, so the last row expects the same numbers as before; its step is
    // followed through CanUndo and GetHistoryText instead.
    const struct {
        LitPageKey m_page;
        int m_nControl;
        QVariant m_input;
        const char* m_pChanged;
    } cases[] = {{LitPageKey::Signature, CLitPageSignature::ID_SIGNED, true, "1 1 0 3"},
                 {LitPageKey::Project, CLitPageProject::ID_DETAIL, "High", "0 3 0 3"},
                 {LitPageKey::ImageOutput, CLitPageImageAA::ID_ON, true, "0 1 1 3"},
                 {LitPageKey::History, CLitPageFileHistory::ID_CLEAN, {}, "0 1 0 3"}};
    for (const auto& [key, control, input, changed] : cases) {
        SCOPED_TRACE(changed);
        CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
        ASSERT_TRUE(showActive(sheet));
        CLitPageData& page = *sheet.GetPageCtrl().FindPage(key);
        sheet.GetPageCtrl().SelectPage(page);
        runEvents();
        const QString saves = history.GetHistoryText();
        // Applying a page that was only opened must not make a step, or the user would have to
        // undo nothing.
        ASSERT_TRUE(sheet.Apply());
        EXPECT_FALSE(commands.CanUndo()) << "it was only looked at";
        if (input.isValid())
            enterInto(*FindControl(page, control), input);
        else
            clickOn(*FindControl(page, control));
        ASSERT_TRUE(sheet.Apply());
        EXPECT_EQ(describe(), changed);
        const QString changedSaves = history.GetHistoryText();
        ASSERT_TRUE(commands.CanUndo());
        // The menu of the BOM pane makes no step.
        CLitKBOMManager& bom = *m_core->GetBOMManager();
        bom.ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY);
        // Read after the toggle and before Undo. The step may take back only what the page
        // changed; one that restored the whole former state would lose the filter too.
        const std::uint32_t filter = bom.GetBOMFilter();
        commands.Undo();
        EXPECT_EQ(bom.GetBOMFilter(), filter);
        EXPECT_EQ(describe(), "0 1 0 3");
        EXPECT_EQ(history.GetHistoryText(), saves);
        // A single Undo has emptied the list, so the page made one step and not several.
        EXPECT_FALSE(commands.CanUndo());
        commands.Redo();
        EXPECT_EQ(describe(), changed);
        EXPECT_EQ(history.GetHistoryText(), changedSaves);
        // Puts the document back to "0 1 0 3" and drops the step that could be done again, so each
        // row starts from the same state.
        commands.Undo();
        commands.ClearHistory();
    }
}

TEST_F(SheetTest, another_unit_leaves_the_accuracy_of_saved_geometry_as_it_is) {
    for (const LitPageContext context : {LitPageContext::Document, LitPageContext::Defaults}) {
        // The defaults and the document's manager share this base, so the same checks run on
        // either.
        CLitIOManagerPropSet* settings = &CLitVornicPreferences::GetInstance();
        if (context == LitPageContext::Document) settings = m_core->GetIOManager();
        settings->SetIOReduceAccuracyValue(0.1f);
        CLitDlgVornicProperties sheet(context, m_core.get());
        ASSERT_TRUE(showActive(sheet));
        const auto show = [&](LitPageKey key) -> CLitPageData& {
            CLitPageData& page = *sheet.GetPageCtrl().FindPage(key);
            sheet.GetPageCtrl().SelectPage(page);
            runEvents();
            return page;
        };
        // Opened before the unit is changed, so its fields are filled while the accuracy is still
        // 0.1.
        CLitPageData& security = show(LitPageKey::Security);
        enterInto(*FindControl(show(LitPageKey::Units), CLitPageUnits::ID_UNIT), "Inches");
        ASSERT_TRUE(sheet.Apply());
        // The number is converted so that the length stays: 0.1 becomes about 0.003937 in inches,
        // and times 25.4 that is 0.1 again.
        EXPECT_NEAR(settings->GetIOReduceAccuracyValue() * 25.4, 0.1, 1e-5);

        // The page beside it doesn't bring back the former number.
        show(LitPageKey::Security);
        // An edit makes the Security page store its values. If its accuracy field still held 0.1,
        // the product below would be 2.54.
        enterInto(*FindControl(security, CLitPageSecurity::ID_REDUCE_ACCURACY), true);
        ASSERT_TRUE(sheet.Apply());
        EXPECT_NEAR(settings->GetIOReduceAccuracyValue() * 25.4, 0.1, 1e-5);

        enterInto(*FindControl(show(LitPageKey::Units), CLitPageUnits::ID_MODEL_UNIT), "Meters");
        ASSERT_TRUE(sheet.Apply());
        EXPECT_NEAR(settings->GetIOReduceAccuracyValue() * 25.4, 0.1, 1e-5);
    }
}

TEST_F(SheetTest, numbers_are_shown_and_read_with_the_decimal_sign_of_the_desktop) {
    QLocale::setDefault(QLocale(QLocale::German));
    // The default locale holds for the whole process. The guard puts it back even when an ASSERT
    // leaves the test early, so later tests don't read numbers with a comma.
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    m_core->GetIOManager()->SetIOReduceAccuracyValue(0.25f);
    m_core->GetIOManager()->SetIOReduceAccuracy(true);
    CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
    ASSERT_TRUE(showActive(sheet));
    CLitPageData& page = *sheet.GetPageCtrl().FindPage(LitPageKey::Security);
    sheet.GetPageCtrl().SelectPage(page);
    auto& field = dynamic_cast<QLineEdit&>(*FindControl(page, CLitPageSecurity::ID_ACCURACY));
    EXPECT_EQ(field.text(), "0,25");
    // 1.5 has an exact form as a float, so the check below can ask for equality.
    field.setText("1,5");
    ASSERT_TRUE(sheet.Apply());
    EXPECT_EQ(m_core->GetIOManager()->GetIOReduceAccuracyValue(), 1.5f);
}

TEST_F(SheetTest, the_administrator_locks_pages_and_the_password_is_always_locked) {
    // The entry OUTPUT locks the control looked at on the Output page. The one for security leaves
    // the accuracy check box usable, while the password field is disabled.
    CLitPreferences::GetMachineRegistryKey().setValue("DisableDocumentPropertiesPages",
                                                      QString("OUTPUT; security"));
    m_core->GetIOManager()->SetPassword("gear");
    CLitDlgVornicProperties sheet(LitPageContext::Document, m_core.get());
    sheet.Create();
    // Create alone fills the first page only; Output has to be selected before its control can be
    // found.
    sheet.GetPageCtrl().SelectPage(*sheet.GetPageCtrl().FindPage(LitPageKey::Output));
    EXPECT_FALSE(FindControl(sheet, 13870)->isEnabled());
    EXPECT_TRUE(FindControl(sheet, CLitPageSecurity::ID_REDUCE_ACCURACY)->isEnabled());
    EXPECT_FALSE(FindControl(sheet, CLitPageSecurity::ID_PASSWORD)->isEnabled());
    // Gives the Security page something to store, so that Apply runs over the page with the locked
    // password, which must come out unchanged.
    FindControl<QAbstractButton>(sheet, CLitPageSecurity::ID_REDUCE_ACCURACY)->click();
    EXPECT_TRUE(sheet.Apply());
    EXPECT_EQ(m_core->GetIOManager()->GetPassword(), "gear");
}

TEST_F(SheetTest, the_list_of_presets_follows_the_pages) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Remembered so that the refused 31 can be shown to have left the preference alone.
    const std::uint32_t before = preferences.GetCameraFpsMin();
    SamplePreferences sheet;
    enterInto(sheet.GetPresets(), "High speed");
    EXPECT_EQ(sheet.GetFps().text(), "10");
    enterInto(sheet.GetFps(), 23);
    EXPECT_EQ(sheet.GetPresets().currentText(), "Customized");
    savePicture(sheet, "Customized");
    // With 10 all values match the preset again, so its name returns without being chosen.
    enterInto(sheet.GetFps(), 10);
    EXPECT_EQ(sheet.GetPresets().currentText(), "High speed");
    // One above the limit of 30. Apply refuses it and the dialog keeps the text.
    enterInto(sheet.GetFps(), 31);
    EXPECT_FALSE(sheet.Apply());
    EXPECT_EQ(m_prompts.texts, QStringList{"Please enter an integer between 0 and 30."});
    EXPECT_EQ(preferences.GetCameraFpsMin(), before);

    enterInto(sheet.GetFps(), 23);
    clickOn(*FindControl(sheet, CLitTreePropSheet::ID_APPLY));
    EXPECT_TRUE(sheet.isVisible());
    EXPECT_EQ(preferences.GetCameraFpsMin(), 23u);
    EXPECT_EQ(preferences.GetTypeSettings(), CLitPreferencesCtrl::PRESET_CUSTOMIZED);
    // The customized 23 goes to the preferences; the preset itself must keep its 10.
    EXPECT_EQ(CLitPreferences::GetPreset(CLitPreferencesCtrl::PRESET_HIGH_SPEED).GetCameraFpsMin(),
              10u);
}

TEST_F(SheetTest, values_that_nobody_touched_are_stored_as_they_were) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetAmbientOcclusionAction(3);
    preferences.SetCameraPerspectiveDefault(0.5f);
    preferences.SetCameraFpsMin(40);
    // The Camera page is opened and filled but not edited. The 40 is above its limit of 30, yet
    // Apply must neither complain nor cut it down, since limits apply to what the user enters.
    EXPECT_TRUE(SamplePreferences().Apply());
    EXPECT_EQ(preferences.GetCameraFpsMin(), 40u) << "more than the page takes";
    EXPECT_EQ(preferences.GetAmbientOcclusionAction(), 3u);
    EXPECT_FLOAT_EQ(preferences.GetCameraPerspectiveDefault(), 0.5f);
}

TEST_F(SheetTest, a_profile_holds_what_the_pages_show) {
    const QString path = m_settings.m_user.path("mine.set");
    // One answer for each file prompt, first for saving and then for loading, both with the same
    // path.
    m_prompts.files = {{{path}}, {{path}}};
    SamplePreferences sheet;
    enterInto(sheet.GetFps(), 23);
    clickOn(*FindControl(sheet, CLitPropSheetPreferences::ID_SAVE));
    // Moves the field from 23 to 10, so that the 23 seen after loading can only come from the
    // file.
    enterInto(sheet.GetPresets(), "High speed");
    clickOn(*FindControl(sheet, CLitPropSheetPreferences::ID_LOAD));
    EXPECT_EQ(sheet.GetFps().text(), "23");
    EXPECT_EQ(sheet.GetPresets().currentText(), "Customized");
    // Saving and loading a profile fill the pages only; without Apply nothing goes to the
    // registry.
    EXPECT_FALSE(CLitPreferences::GetRegistryKey().value("CameraFpsMin"));
}

TEST(EnumLabelsTest, labels_replace_the_items_and_leave_the_value) {
    const EnumLabelTable table = BuildEnumLabelTable();
    for (const auto& [id, labels] : table)
        for (const LitEnumLabel& label : labels)
            EXPECT_FALSE(label.m_label.isEmpty()) << id << ' ' << label.m_nValue;

    const auto set = LitMake<CLitPropertySet>();
    // Starts with an item that the labels don't know and with a value that has no item. Three
    // items afterwards mean that "old" was replaced and not added to, and value 1 now reads
    // "Stretch".
    const auto mode = LitMake<CLitPropEnum>(u"ViewportBkImageFillMode");
    mode->AddItem(9, "old");
    mode->SetValue(1);
    mode->SetVisible(false);
    set->SetProperty(mode);
    ApplyEnumLabels(table, *set);
    EXPECT_EQ(mode->GetItems().size(), 3);
    EXPECT_EQ(mode->GetValueDisplayText(), "Stretch");
    EXPECT_FALSE(mode->IsVisible());
}
