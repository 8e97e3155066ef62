/*
 * Checks the pages for import, video, HTML and drawing output. Most of it is a table for the
 * shared PageTable test, where an edit names a control, an input and the setting it has to arrive
 * in. The tests after it drive single pages directly, without a dialog: the context or document is
 * given first, then the values are loaded, and Create is called only where controls are looked at.
 */
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/profiles/LitPublishHtmlManager.h"
#include "engine/settings/profiles/LitVideoCameraManager.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/lists/LitImageListCtrl.h"
#include "gui/controls/sheets/LitPropertyValue.h"
#include "gui/pages/import/LitPageFeatureFilter.h"
#include "gui/pages/import/LitPageInputImport.h"
#include "gui/pages/output/LitPageBrava2D.h"
#include "gui/pages/output/LitPageOutputAVI.h"
#include "gui/pages/output/LitPageOutputHtml.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/gui/pages/PageTable.h"

#include <QTreeWidget>

namespace {

// The settings of the video are kept in the current profile, so the edit brings its own reader,
// which looks the property up when it is called. The lambda keeps only the pointer `key`, which
// therefore has to be a string literal or live as long.
PageEdit VideoEdit(int control, const QVariant& input, const char* key,
                   const QVariant& stored = {}) {
    return {control, input, key, stored, [key](CLitVornic& core) {
                return GetPageValue(
                    core.GetVideoCameraManager()->GetCurrentProfile()->FindPropertyByName(
                        QString(key)));
            }};
}

/// Three with pictures, and one whose picture is missing.
std::shared_ptr<void> WriteHtmlProfiles(CLitVornic&) {
    const QString folder = CLitPreferences::GetInstance().GetPathFolderUser() + "/Profiles/";
    QDir().mkpath(folder);
    for (const QString name : {"A", "Simple", "Z", "Blind"}) {
        QFile file(folder + name + ".vrkPublishHtmlSet");
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write("<Profile><PreviewImage Value='" + name.toUtf8() + ".bmp'/></Profile>");
        QImage picture(120, 90, QImage::Format_RGB32);
        // The remainder keeps the hue within 0 to 359, the range that fromHsv takes.
        picture.fill(QColor::fromHsv(int(qHash(name) % 360), 90, 220));
        if (name != "Blind") picture.save(folder + name + ".bmp");
    }
    // Starts from false, so that the tick in the Html case is a real change.
    CLitGUISettings::Instance().SetPublishHTML64bit(false);
    return {};
}

// The stored value is given where it differs from the input: 75 in the refinement field is stored
// as 0.75, and a choice from a list as its number. One choice of an import profile sets several
// options, so control 14524 appears twice, once for each option checked. The feature filter runs
// for the defaults only, as a document shows no path to edit.
const PageCase IMPORT_PAGES[] = {
    {"Import",
     makePage<CLitPageInputImport>,
     {{13839, true, "IOUseFlatMethod", 0},
      {13836, true, "IOImportPMIs"},
      {13765, true, "IOImportPMIsOverrideColor"}},
     DOCUMENT_AND_DEFAULTS},
    {"ImportProfile",
     makePage<CLitPageInputImport>,
     {{14524, "Blockara with Surface Parts", "IOMergeFileInOneActor", true},
      {14524, "Blockara with Surface Parts", "IOImportAsBodies", false}}},
    {"Refinement",
     makePage<CLitPageInputRefinement>,
     {{13827, 75, "IORefinement", 0.75},
      {13932, "Absolute (Advanced users only, use carefully)", "IORefinementType", 1},
      {13941, true, "IOSetEdgeLength"},
      {13942, 2.5, "IOEdgeLengthValue"}},
     DOCUMENT_AND_DEFAULTS},
    {"Update",
     makePage<CLitPageInputUpdate>,
     {{13766, true, "UpdateAddNewObjects"}, {14498, "Hidden actors", "View.VisibleBehavior", 1}},
     DOCUMENT_AND_DEFAULTS},
    {"FeatureFilter",
     makePage<CLitPageFeatureFilter>,
     {{13765, true, "IOFilterFeatures"}, {14350, "/a.xml", "IOFeaturesFilterPath"}},
     {LitPageContext::Defaults}},
    {"Video",
     makePage<CLitPageOutputAVI>,
     {VideoEdit(13813, true, "VideoCamera.AviOutput"),
      VideoEdit(13838, 720, "VideoCamera.AviOutput.Height"),
      VideoEdit(13753, "Seconds", "VideoCamera.AviOutput.RangeAll", 2),
      VideoEdit(14504, 2.5, "VideoCamera.AviOutput.RangeSeconds")}},
    {"Html",
     makePage<CLitPageOutputHtml>,
     {{14404,
       true,
       "64bit",
       {},
       [](CLitVornic&) { return CLitGUISettings::Instance().GetPublishHTML64bit(); }}},
     {LitPageContext::Document},
     WriteHtmlProfiles},
    {"DrawingViewer",
     makePage<CLitPageBrava2D>,
     {{14022, false, "BurnIn", {}, [](CLitVornic& core) {
           return core.m_switches.m_bBurnInMarkup;
       }}}}};

} // namespace

INSTANTIATE_TEST_SUITE_P(ImportAndOutput, PageTable, testing::ValuesIn(IMPORT_PAGES), nameOfCase);

// Saving in this context goes to the working copy, and the stored defaults stay as they were. The
// page works without controls here, since Create is never called.
TEST(ImportPagesTest, options_in_the_open_dialog_hold_for_that_import_only) {
    const OwnSettings settings;
    CLitPageInputImport page;
    page.SetContext(LitPageContext::OpenDialog);
    page.LoadValues();
    page.SetValue(CLitPageInputImport::ID_POINTS, true);
    page.SaveValues();
    EXPECT_TRUE(CLitVornicPreferences::GetWorkingCopy().GetIOImportPoints());
    EXPECT_FALSE(CLitVornicPreferences::GetInstance().GetIOImportPoints());
}

TEST(ImportPagesTest, a_document_shows_its_feature_filter_without_a_path) {
    const LitRef<CLitVornic> core = MakeDocument();
    CLitFeatureFilter filter;
    const auto parameters = LitMake<CLitKnowledgeParamFilter>();
    // The tree has to show three levels, the type Hole, its feature Bore and the parameter
    // Diameter, which is why the check below goes down two children.
    parameters->m_names << "Diameter";
    (filter.m_types["Hole"] = LitMake<CLitNameFilter>())->m_features["Bore"] = parameters;
    core->GetIOManager()->SetIOFeaturesFilter(filter);
    CLitPageFeatureFilter page;
    page.SetVornic(core.get());
    page.LoadValues();
    page.Create();
    const auto& tree = *FindControl<QTreeWidget>(page, CLitPageFeatureFilter::ID_TREE);
    ASSERT_EQ(tree.topLevelItemCount(), 1);
    EXPECT_EQ(tree.topLevelItem(0)->child(0)->child(0)->text(0), "Diameter");
    // The page is never shown, so isVisible would be false for every control; isHidden tells that
    // this one was hidden on purpose.
    EXPECT_TRUE(FindControl(page, CLitPageFeatureFilter::ID_PATH)->isHidden());
}

TEST(HtmlPageTest, lists_the_profiles_with_pictures_and_makes_the_chosen_one_current) {
    const OwnSettings settings;
    const LitRef<CLitVornic> core = MakeDocument();
    // Has to come before the page loads its values, or there would be no files to list.
    WriteHtmlProfiles(*core);
    CLitPageOutputHtml page;
    page.SetVornic(core.get());
    page.LoadValues();
    page.Create();
    auto& list = *FindControl<CLitImageListCtrl>(page, CLitPageOutputHtml::ID_PROFILES);
    QStringList titles;
    for (int row = 0; row < list.count(); ++row)
        titles << list.item(row)->text();
    // Simple comes first and the others follow by name. Blind is left out, as its picture doesn't
    // exist.
    ASSERT_EQ(titles.join(u' ').toStdString(), "Simple A Z");
    // Row 2 is Z, which isn't the first, so a page that ignored the choice wouldn't pass by
    // chance.
    list.setCurrentRow(2);
    page.SaveValues();
    EXPECT_EQ(core->GetPublishHtmlManager()->GetCurrentProfileName(), list.GetDataPath(2));
}
