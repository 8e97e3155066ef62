/*
 * Covers the pages and dialogs that belong to a document: two tables feed the shared page and
 * dialog tests, and separate tests take the cases that need several pages or a prepared document.
 * A page gets its document through SetVornic, takes over the present values with LoadValues, is
 * built by Create and writes back with SaveValues. In a sheet the edits stay pending until Apply.
 * Where a row can't name a setting by its key, it brings a function that reads the value from the
 * document.
 */
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/controls/dialogs/LitDlgMSXMLError.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/document/LitPageImageQuality.h"
#include "gui/pages/document/LitPagePaperOutput.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/document/LitPageSecurity.h"
#include "gui/pages/document/LitPageSelection.h"
#include "gui/pages/document/LitPageUnits.h"
#include "gui/pages/document/LitPageViewports.h"
#include "gui/pages/document/LitPageViewportsBk.h"
#include "gui/pages/LitDlgVornicProperties.h"
#include "gui/pages/output/LitPageImageOutput.h"
#include "gui/pages/output/LitPageLocalization.h"
#include "gui/player/LitDlgSignatureSplash.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/DialogTable.h"
#include "tests/gui/pages/GridRows.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/support/ScriptedPrompts.h"

namespace {

// The page set is a template parameter so that each instance is a function without arguments,
// which is what a row of the table takes.
template <std::uint32_t sets>
std::unique_ptr<CLitPageVornic> MakeProjectPageOf() {
    return std::make_unique<CLitPageProject>(LitPageRequest{.m_nPageSet = sets});
}

// Lengths are kept in metres: 25.4 m are 1000 inches, so after the edits in the Units row, with
// one decimal, a comma and no unit name, the text is "1000,0".
QVariant ReadLengthUnit(CLitVornic& core) {
    return core.GetUnitManager()->GetLengthUnit().FormatValue(25.4, true);
}

// Volumes are kept in cubic metres: 2 m³ are 2000000 cm³, shown with two decimals and a point,
// since the edits to the length format don't touch them.
QVariant ReadVolumeUnit(CLitVornic& core) {
    return core.GetUnitManager()->GetVolumeUnit().FormatValue(2, true);
}

// For pages whose settings are checked among the defaults only; rows with DOCUMENT_AND_DEFAULTS
// run in both contexts.
const std::vector<LitPageContext> DEFAULTS_ONLY = {LitPageContext::Defaults};

// What a viewport keeps is changed here among the defaults, and in the player's tests on the
// screen.
const PageCase DOCUMENT_PAGES[] = {
    {"Viewports",
     makePage<CLitPageViewports>,
     {{14100, 50, "GhostAlpha"},
      {13869, 90, "OutlineAngle", 1.5708},
      {14077, "Top;left"},
      {14080, 10},
      {14083, 80},
      {14116, false, "ViewUser2", "Top,left;10.000000;80.000000;persp;"}},
     DOCUMENT_AND_DEFAULTS},
    {"ViewportsOfNewDocuments",
     makePage<CLitPageViewports>,
     {{13826, true, "BackCulling"},
      {13849, "X -", "Vertical", 3},
      {13765, false, "Viewport.Render.GroundGrid"}},
     DEFAULTS_ONLY},
    {"Background",
     makePage<CLitPageViewportsBk>,
     {{13809, QColor(0x008080), "ViewportBkColor"},
      {13812, true, "ViewportBkImage"},
      {13814, "Stretch", "ViewportBkImageFillMode", 1}},
     DEFAULTS_ONLY},
    {"Selection",
     makePage<CLitPageSelection>,
     {{14197, QColor(0x008080), "HighLightColor"}},
     DOCUMENT_AND_DEFAULTS},
    {"ImageQuality",
     makePage<CLitPageImageQuality>,
     {{13752, "Variable (based on callout text)"}, {13756, 7, "CalloutMinSize"}},
     DOCUMENT_AND_DEFAULTS},
    {"AntiAliasing",
     makePage<CLitPageImageAA>,
     {{13750, true, "ViewportManager.HiResolutionAA"},
      {13660, "Multisample", "ViewportManager.HiResolutionAAType", 0}}},
    {"Inlay",
     makePage<CLitPageImageInlay>,
     {{13758, true, "HiResolution.Inlay"}, {13760, true, "HiResolution.InlayUserName"}}},
    {"Resolution",
     makePage<CLitPageOutputResolution>,
     {{14204, "x4", "ImageResolution.Type", 2}},
     DOCUMENT_AND_DEFAULTS},
    {"Localization",
     makePage<CLitPageLocalization>,
     {{13737, "English (United States)", "IOLanguage", "ENU"}, {13753, true, "IOPackage64Bits"}},
     DOCUMENT_AND_DEFAULTS},
    {"Paper",
     makePage<CLitPagePaperOutput>,
     {{14407, "A3", "Vectorize.Paper.Height", 420},
      {14412, "Portrait", "Vectorize.Paper.Landscape", false},
      {14418, "0.3 cm", "PaperOutput.LineWidth", 3},
      {14421, 14, "PaperOutput.FontSize"}},
     DOCUMENT_AND_DEFAULTS},
    {"Units",
     makePage<CLitPageUnitsSystem>,
     {{14077, "Inches"},
      {14078, "1"},
      {14079, ","},
      {14080, "None", "length", "1000,0", ReadLengthUnit},
      {14082, "Meters", "volume", "2000000.00 cm³", ReadVolumeUnit}}},
    {"Project",
     MakeProjectPageOf<LIT_PAGES_ALL>,
     {{14067, "High", "detail", 3,
       [](CLitVornic& core) { return core.GetProjectOptions().GetLevelOfDetail(); }},
      {14138, true, "launch", 1,
       [](CLitVornic& core) { return core.GetIOManager()->GetLaunchAction(); }}}},
    {"NewProject",
     MakeProjectPageOf<LIT_PAGES_PROJECT>,
     {{13757, "/projects"},
      {13756, "Alpha", "views", "Alpha/Alpha.vrkView",
       [](CLitVornic& core) {
           // A document has no project set until it becomes a project, so the reader answers with
           // an empty text instead of following a null pointer. The expected root is relative to
           // the project folder: the name "Alpha" gives "Alpha/Alpha.vrkView".
           return core.GetProjectSet() ? core.GetProjectSet()->GetViewRoot() : QString();
       }}}},
};

// Turns the dialog's result into a word the table can compare. With or without the question, OK
// must give "yes" and Escape "no".
template <bool asks>
QString RunSplash(CLitVornic&) {
    return CLitDlgSignatureSplash({}, "For our customers only.", asks).DoModal() == LIT_ID_OK
               ? "yes"
               : "no";
}

// None of these dialogs takes any input, so their edits are empty and only the way of leaving them
// counts. ParserMissing compares the bare result of DoModal: 1 after OK, 2 after Escape.
const DialogCase MESSAGE_DIALOGS[] = {
    {"Agreement", RunSplash<true>, "Signature", {}, "yes", "no"},
    {"Notice", RunSplash<false>, "Signature", {}, "yes", "no"},
    {"ParserMissing",
     [](CLitVornic&) {
         return QString::number(CLitDlgMSXMLError(QUrl("http://localhost/")).DoModal());
     },
     "Loading error",
     {},
     "1",
     "2"},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Document, PageTable, testing::ValuesIn(DOCUMENT_PAGES), nameOfCase);
INSTANTIATE_TEST_SUITE_P(Messages, DialogTable, testing::ValuesIn(MESSAGE_DIALOGS), nameOfCase);

// Follows edits between the grid and the ordinary pages of one sheet. Switching pages must neither
// lose a pending edit nor let the grid write back an older value, and the document changes only on
// Apply.
TEST(AdvancedPropertiesTest, the_grid_edits_its_own_settings_and_follows_the_other_pages) {
    const OwnSettings settings;
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    // A password is set so that its row can't be missing merely for want of a value.
    core->GetIOManager()->SetPassword("secret");
    // The row is toggled, so the test compares with the value found here and doesn't depend on the
    // default.
    const bool exponent = core->GetCalloutManager()->GetShowCalloutExponentX1();
    CLitGUISettings::Instance().SetPropertiesShowAdvancedProperties(true);
    CLitDlgVornicProperties sheet(LitPageContext::Document, core.get());
    ASSERT_TRUE(showActive(sheet));
    CLitPageData& advanced = *sheet.GetPageCtrl().FindPage(LitPageKey::Advanced);
    sheet.GetPageCtrl().SelectPage(advanced);
    runEvents();
    // Absent while the grid is restricted to advanced settings; the same row is read near the end,
    // once the full list is shown.
    EXPECT_FALSE(GetGrid(advanced).FindItem("IOReduceAccuracy"));
    ToggleGridRow(advanced, "ShowCalloutExponentX1");
    savePicture(sheet, "AdvancedProperties");
    ToggleAdvancedOnly(advanced);
    // The password stays out of the grid even when the full list is shown.
    EXPECT_FALSE(GetGrid(advanced).FindItem("Security.Password"));
    savePicture(sheet, "AllProperties");

    // A grid that was visited earlier doesn't bring back what it showed then.
    sheet.GetPageCtrl().SelectPageAt(0);
    runEvents();
    enterInto(*FindControl(sheet, CLitPageSecurity::ID_REDUCE_ACCURACY), true);
    // The toggle made in the grid has outlived the change of page, but the document hasn't
    // received it yet.
    EXPECT_EQ(core->GetCalloutManager()->GetShowCalloutExponentX1(), exponent);
    ASSERT_TRUE(sheet.Apply());
    EXPECT_NE(core->GetCalloutManager()->GetShowCalloutExponentX1(), exponent);
    EXPECT_TRUE(core->GetIOManager()->GetIOReduceAccuracy());
    sheet.GetPageCtrl().SelectPage(advanced);
    runEvents();
    EXPECT_EQ(GetGridValue(advanced, "IOReduceAccuracy"), true);

    // The parts list grows with its sheet.
    const double width = GetGridValue(advanced, "Widget.BOM.Width").toDouble();
    CLitPageData& paper = *sheet.GetPageCtrl().FindPage(LitPageKey::PaperOutput);
    sheet.GetPageCtrl().SelectPage(paper);
    runEvents();
    enterInto(*FindControl(paper, CLitPagePaperOutput::ID_FORMAT), "A2");
    // The grid is the current page again when Apply runs, so its width from before the change of
    // format must not win over the new one.
    sheet.GetPageCtrl().SelectPage(advanced);
    runEvents();
    ASSERT_TRUE(sheet.Apply());
    // Two steps up in the A series double both sides, as from A4 with 210 x 297 mm to A2 with 420
    // x 594 mm, and the parts list has to grow by the same factor.
    EXPECT_NEAR(GetGridValue(advanced, "Widget.BOM.Width").toDouble(), 2 * width, 0.1);
}

TEST(ProjectPageTest, a_document_that_was_saved_as_a_project_offers_its_options) {
    const OwnSettings settings;
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    // Both the path and the project set are given, as they would be for a document saved as a
    // project; the page then has something to load from.
    core->SetDocumentPath("/machine.vrk");
    core->SetProjectSet(LitMake<CLitProjectSet>());
    CLitDlgVornicProperties sheet(LitPageContext::Document, core.get());
    ASSERT_TRUE(showActive(sheet));
    CLitPageData& page = *sheet.GetPageCtrl().FindPage(LitPageKey::Project);
    sheet.GetPageCtrl().SelectPage(page);
    EXPECT_TRUE(FindControl(page, CLitPageProject::ID_LOAD)->isEnabled());
}

// For a custom format the orientation decides, not the order in which the sides were typed: 300 x
// 150 entered as portrait becomes 150 x 300, and 150 x 300 entered as landscape becomes 300 x 150.
TEST(PaperPageTest, the_longer_side_of_a_paper_of_ones_own_lies_where_the_orientation_says) {
    const OwnSettings settings;
    const LitRef<CLitVornic> core = MakeDocument();
    CLitPaperOutputManager& paper = *core->GetPaperOutputManager();
    // Takes a new page through its whole life for each change, so nothing is carried over from the
    // previous one but what the document keeps. The values are loaded before Create and saved
    // after the change, and the resulting paper size is returned.
    const auto edit = [&](const std::function<void(CLitPagePaperOutput&)>& change) {
        CLitPagePaperOutput page;
        page.SetVornic(core.get());
        page.LoadValues();
        page.Create();
        change(page);
        page.SaveValues();
        return paper.GetPaperSize();
    };
    for (const bool across : {true, false})
        for (const QSize typed : {QSize(300, 150), QSize(150, 300)})
            EXPECT_EQ(edit([&](CLitPagePaperOutput& page) {
                          // Choosing the custom format comes first, so that the typed sides are
                          // taken as they are and not as those of a standard sheet.
                          page.SetValue(CLitPagePaperOutput::ID_FORMAT, CLitPaperServer::CUSTOM);
                          page.SetValue(CLitPagePaperOutput::ID_WIDTH, typed.width());
                          page.SetValue(CLitPagePaperOutput::ID_HEIGHT, typed.height());
                          page.SetValue(CLitPagePaperOutput::ID_ORIENTATION, across);
                      }),
                      across ? QSizeF(300, 150) : QSizeF(150, 300));

    // A sheet that was made otherwise stays as it is.
    paper.SetWidth(300);
    paper.SetHeight(150);
    // Width and orientation may contradict each other here, as 300 x 150 with landscape off does.
    // Saving a page on which only the font size was changed must not put that right: the size read
    // before the edit has to come back.
    for (const bool across : {true, false}) {
        paper.SetLandscape(across);
        const QSizeF sheet = paper.GetPaperSize();
        EXPECT_EQ(edit([](CLitPagePaperOutput& page) {
                      page.SetValue(CLitPagePaperOutput::ID_FONT_SIZE, 20);
                  }),
                  sheet);
    }
}

// The same path is entered twice, first with text behind it and then with a real picture, so only
// the content of the file can make the difference.
TEST(BackgroundPageTest, a_picture_that_cannot_be_read_does_not_replace_the_present_one) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    CLitViewportManager& settings = *core->GetViewportManager();
    settings.SetBkLogoPath("present.png");
    CLitPageViewportsBk page;
    page.SetVornic(core.get());
    page.LoadValues();
    page.Create();
    QFile file(folder.filePath("text.png"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The name ends in .png but the content is plain text, so a check of the suffix alone would
    // let it through.
    file.write("no picture");
    file.close();
    // Created before SaveValues, which reports the refusal through a prompt that would otherwise
    // not be answered by the test.
    ScriptedPrompts prompts;
    page.SetValue(CLitPageViewportsBk::ID_LOGO_PATH, file.fileName());
    page.SaveValues();
    EXPECT_EQ(prompts.texts, QStringList("This file type is not supported!"));
    EXPECT_EQ(settings.GetBkLogoPath(), "present.png");
    // Saving replaces the text file under the same name; QImage takes the PNG format from the
    // suffix.
    QImage picture(2, 2, QImage::Format_RGB32);
    ASSERT_TRUE(picture.save(file.fileName()));
    // Loading puts the field back to the path the document kept, so the second attempt is a change
    // again.
    page.LoadValues();
    page.SetValue(CLitPageViewportsBk::ID_LOGO_PATH, file.fileName());
    page.SaveValues();
    EXPECT_EQ(settings.GetBkLogoPath(), file.fileName());

    // A package takes it along without a question, though its path was typed.
    LitFileOrigins& origins = core->GetIOManager()->GetFileOrigins();
    // Records a package from the same folder as opened before the picture is put to the question.
    origins.AddOpened(folder.filePath("a.vrk"));
    std::vector<LitPackageResource> resources{{file.fileName(), file.fileName()}};
    EXPECT_TRUE(origins.ConfirmResources(resources));
    // The list is handed over for changing, so the answer alone isn't enough: the picture must
    // still be in it.
    EXPECT_EQ(resources.size(), 1u);
}
