/*
 * Drives the player's real dialogs with simulated clicks and keys and compares what they leave
 * behind: document state, undo history, rendered pixels, printed pages and image files. The
 * fixture opens a fresh sample document and waits until its thumbnails are finished. Its helpers
 * then run a command, fill in a page of the property sheet, and turn the view, a printed page or a
 * saved image into a QImage for comparison. Scripted prompts normally answer in place of dialogs,
 * so they are switched off while a real dialog is in use and put back afterwards. Preferences are
 * shared by the whole process, so several tests restore their defaults on leaving.
 */
#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/text/Lit2dWidgetText.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/dialogs/LitFileDialogPreview.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/pages/application/LitPageCamerasSettings.h"
#include "gui/pages/application/LitPageDeviceAcceleratorSettings.h"
#include "gui/pages/application/LitPageGeneralSettings.h"
#include "gui/pages/document/LitPageAnimation.h"
#include "gui/pages/document/LitPageFileHistory.h"
#include "gui/pages/document/LitPageImageQuality.h"
#include "gui/pages/document/LitPagePaperOutput.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/document/LitPageUnits.h"
#include "gui/pages/document/LitPageViewports.h"
#include "gui/pages/document/LitPageViewportsBk.h"
#include "gui/pages/output/LitPageImageOutput.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "gui/player/printing/LitDlgPrintPreview.h"
#include "platform/PrintPrompts.h"
#include "samples/sample/Values.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/gui/pages/GridRows.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/support/Controls.h"
#include "tests/support/Photograph.h"

#include <QApplication>
#include <QCheckBox>
#include <QFile>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPrinter>
#include <QProcess>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QTimer>

#include <numbers>

namespace {

// Waits without a time limit and returns standard output only. A program that can't be started
// gives an empty string, so a missing tool shows up as a failed comparison in the calling test.
QString GetProgramOutput(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    return process.readAllStandardOutput();
}

/// Prints to a file, on upright A4.
struct PdfPrompts : ScriptedPrompts, platform::PrintResponder {
    explicit PdfPrompts(const QString& path) : m_path(path) {}
    bool askForPrinter(QPrinter& printer, platform::PrinterTask task) override {
        // The name has to be read before the next line replaces it, because it is the player's own
        // proposal that a test may want to check.
        m_proposed = printer.outputFileName();
        printer.setOutputFileName(m_path);
        printer.setPageSize(QPageSize(QPageSize::A4));
        // Page setup turns the paper to landscape while printing keeps it upright. The preview
        // test relies on this difference to see that the preview follows the setup.
        printer.setPageOrientation(task == platform::PrinterTask::SetUp ? QPageLayout::Landscape
                                                                        : QPageLayout::Portrait);
        return true;
    }

    QString m_path;
    // The output file that the printer already carried when it was last asked for; a later prompt
    // overwrites it.
    QString m_proposed;
};

class PlayerDialogsTest : public OpenPlayer {
protected:
    // Thumbnails are finished in the background, so the tests begin after both the views and the
    // animation have theirs. The assertion is fatal: if the wait fails, the test body isn't run.
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        ASSERT_TRUE(waitFor([&] {
            return GetCore().GetViewportManager()->m_bThumbnailsValid &&
                   GetCore().GetKeyframer()->AreThumbnailsDone();
        }));
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }
    QImage ReadView() {
        // The first frame of a document is a draft.
        GetViewport().RedrawNow();
        GetViewport().RedrawNow();
        return GetViewport().ReadPicture()->ToImage();
    }
    /// The software driver rounds a pixel now and then.
    bool IsShown(const QImage& picture) {
        // Redraws before it compares, so it judges the present state and not the frame that
        // happened to be painted last.
        return test::CountDifferentPixels(ReadView(), picture) <= 10;
    }

    /// The view that is shown, or a page of all, on paper.
    QImage Print(const QString& name, int command = COMMAND_PRINT, int page = 1) {
        // The object is never passed to Run, but it has to live while the command runs, and its
        // path is needed again for the conversion below.
        const PdfPrompts prompts(m_user.path(name + ".pdf"));
        Run(command);
        // At 60 dots per inch an upright A4 page becomes roughly 496 by 702 pixels. With
        // -singlefile the picture is named without a page number, which is the name read back
        // below; -f picks the page.
        GetProgramOutput("pdftoppm", {"-r", "60", "-png", "-singlefile", "-f",
                                      QString::number(page), prompts.m_path, m_user.path(name)});
        return QImage(m_user.path(name + ".png"));
    }

    /// Runs the command with real dialogs, and expects `use` to close its dialog.
    void Use(int command, const std::function<void(QWidget&)>& use) {
        // Without a responder the player shows its own dialogs. The former responder is kept and
        // put back at the end, since later commands of the same test count on scripted answers.
        platform::PromptResponder* const scripted = platform::setPromptResponder(nullptr);
        // Waits until the dialog has gone, so that the caller sees the state after closing. A
        // `use` that leaves its dialog open makes this wait run out.
        const auto useAndWait = [&](QWidget& dialog) {
            use(dialog);
            waitFor([&] { return !dialog.isVisible(); });
        };
        EXPECT_TRUE(useModalDialog([&] { Run(command); }, useAndWait));
        platform::setPromptResponder(scripted);
    }
    // Types a bare file name over the proposed one and reads the image back from the user folder,
    // so the dialog has to start in that folder. The extension chooses PNG, and the line break
    // confirms.
    QImage SaveImageAs(const QString& name) {
        Use(COMMAND_SAVE_IMAGE_AS, [&](QWidget& dialog) {
            clickOn(*dialog.findChild<QLineEdit*>("fileNameEdit"));
            pressKeys("ctrl+a");
            typeText(name + ".png\n");
        });
        return QImage(m_user.path(name + ".png"));
    }
    // Selects the page anew on each call, so entries for different pages can follow in any order.
    // The dialog must be a property sheet, or the cast throws, and it must contain the page, since
    // the result of FindPage is dereferenced unchecked.
    static void Enter(QWidget& dialog, LitPageKey key, int control, const QVariant& value) {
        CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        sheet.SelectPage(*sheet.FindPage(key));
        // Lets the newly selected page come up before its control receives input.
        runEvents();
        enterInto(*FindControl(*sheet.FindPage(key), control), value);
    }
    // Goes through the pages without an edit, checks the layout and saves a picture of each, then
    // presses OK. As it closes the dialog itself, it can be handed to Use directly.
    static void VisitEveryPage(QWidget& dialog) {
        CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        for (const CLitPageData* const page : sheet.GetPages().GetDataPages()) {
            sheet.SelectPage(*page);
            runEvents();
            EXPECT_EQ(findLayoutFaults(dialog).join(u'\n').toStdString(), "")
                << qPrintable(page->GetPageTitle());
            savePicture(dialog, dialog.windowTitle() + u' ' + page->GetPageTitle());
        }
        clickOn(*FindControl(dialog, LIT_ID_OK));
    }
};

} // namespace

// Sets up values that a page could easily lose, such as a half transparent outline and a lighting
// mode chosen directly on the renderer, then confirms both sheets after visiting all their pages.
// Anything that a page writes back although nobody edited it shows up in the state, the history or
// the picture.
TEST_F(PlayerDialogsTest, ok_without_an_edit_changes_nothing) {
    CLitActor& part =
        *GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
    const CLitColor outline(200, 10, 10, 128);
    // These settings bypass the command history, so CanUndo has to be false at the end unless one
    // of the dialogs pushed a step.
    part.SetOutlineColor(outline);
    GetViewport().GetRenderer().SetLightingMode(6);
    GetViewport().SetZoom(2, true);
    const QImage before = ReadView();
    Use(COMMAND_DOCUMENT_PROPERTIES, VisitEveryPage);
    Use(COMMAND_APPLICATION_PREFERENCES, VisitEveryPage);
    EXPECT_EQ(part.GetOutlineColor(), outline);
    EXPECT_EQ(GetViewport().GetRenderer().GetLightingMode(), 6);
    EXPECT_FALSE(GetCore().GetCommandManager()->CanUndo());
    EXPECT_FALSE(GetCore().GetCommandManager()->IsModified());
    EXPECT_TRUE(IsShown(before));
}

TEST_F(PlayerDialogsTest, every_document_property_that_a_save_keeps_counts_as_a_change) {
    // The edit below enters the opposite, so it is a real change whatever the sample starts with.
    const bool ground = GetViewport().GetRenderer().IsGroundVisible();
    const struct {
        LitPageKey m_page;
        int m_nControl;
        QVariant m_value;
    } edits[] = {{LitPageKey::Animation, CLitPageAnimation::ID_FPS, 10},
                 {LitPageKey::Viewports, CLitPageViewports::ID_GROUND, !ground},
                 {LitPageKey::History, CLitPageFileHistory::ID_VERSION, "5.0"}};
    for (const auto& edit : edits) {
        // Each edit gets a dialog of its own, so that one property alone has to be enough to mark
        // the document as modified.
        Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
            Enter(dialog, edit.m_page, edit.m_nControl, edit.m_value);
            clickOn(*FindControl(dialog, LIT_ID_OK));
        });
        EXPECT_TRUE(GetCore().GetCommandManager()->IsModified()) << edit.m_nControl;
        // Clears the flag for the next round; otherwise the first edit would make all later checks
        // pass.
        GetCore().GetCommandManager()->SetSaved();
    }
}

TEST_F(PlayerDialogsTest, document_properties_are_seen_at_once_unless_cancelled) {
    const QImage before = ReadView();
    // The same entries are made twice and differ only in the closing button, so Cancel is tested
    // against exactly those edits that OK is later seen to apply.
    const auto edit = [&](int button) {
        Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
            Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_COLOR,
                  QColor(0x008080));
            Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_GRADIENT, false);
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_GROUND, false);
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_VERTICAL, "X +");
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_OUTLINE_ANGLE, 70);
            Enter(dialog, LitPageKey::ImageQuality, CLitPageImageQuality::ID_LIGHTING,
                  "Auto. soft");
            Enter(dialog, LitPageKey::Units, CLitPageUnits::ID_UNIT, "Inches");
            clickOn(*FindControl(dialog, button));
        });
    };
    // Cancel comes first, while the picture taken at the start is still the right one to compare
    // with.
    edit(LIT_ID_CANCEL);
    EXPECT_TRUE(IsShown(before));

    edit(LIT_ID_OK);
    // The animation doesn't take it back.
    GetCore().GetKeyframer()->SetTimePos(100, nullptr, true);
    // Reads a background pixel near the top right corner. The gradient is switched off, so the
    // plain colour reaches up there: 0x008080 is red 0, green 128, blue 128, or "#008080".
    EXPECT_EQ(ReadView().pixelColor(before.width() - 3, 3).name().toStdString(), "#008080");
    // The entry "Auto. soft" corresponds to lighting mode 1, and "X +" to vertical mode 0.
    EXPECT_EQ(GetViewport().GetRenderer().GetLightingMode(), 1);
    EXPECT_EQ(GetViewport().GetNavigator()->GetVerticalMode(), 0);
    EXPECT_EQ(GetCore().GetUnitManager()->GetLengthUnit().m_nRange, CLitUnit::LIT_UNIT_INCH);

    // The second half repeats the checks on the reopened file, so a property that is applied to
    // the view but not written to the document fails here.
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("changed.vrk"), true));
    Open("changed.vrk");
    ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
    EXPECT_FALSE(GetCore().GetSceneManager()->IsGroundGridOn());
    EXPECT_EQ(GetViewport().GetRenderer().GetLightingMode(), 1);
    EXPECT_EQ(GetViewport().GetNavigator()->GetVerticalMode(), 0);
    EXPECT_EQ(GetCore().GetUnitManager()->GetLengthUnit().m_nRange, CLitUnit::LIT_UNIT_INCH);
}

// Edits many properties in one dialog, then follows them through undo, redo, saving and reopening.
// It does so once for the document as opened and once with a view applied, because applying a view
// can bring settings of its own.
TEST_F(PlayerDialogsTest, document_properties_are_undone_and_saved_whatever_view_is_shown) {
    // The checks below address this tuple by position: element 1 is two-sidedness and element 4
    // the visible ground. Adding or moving an element means adapting those indices and the
    // expected tuple.
    const auto describe = [this] {
        const CLitRenderer& renderer = GetViewport().GetRenderer();
        return std::tuple(
            renderer.GetLightingMode(), renderer.IsTwoSided(), renderer.m_background.m_bGradient,
            renderer.m_background.m_color.IsEqualRGB(CLitColor(0, 128, 128)),
            renderer.IsGroundVisible(), int(GetCore().GetViewportManager()->GetGhostAlpha()),
            int(GetCore().GetKeyframer()->GetFPS()),
            int(GetCore().GetUnitManager()->GetLengthUnit().m_nRange),
            FindBomTable(&GetCore())->IsVisible());
    };
    // Kept out of the tuple because the expected tuple holds exact values, while the outline
    // colour is only required to differ from the former one.
    const auto getOutlineColor = [this] {
        return GetCore()
            .GetSceneManager()
            ->GetActors(LitActorCategory::LIT_GEOMETRY)
            .front()
            ->GetOutlineColor();
    };
    // Applies the third of the document's views, which must therefore have at least three.
    const auto show = [this] {
        CLitUICommands(&GetViewport(), &GetCore())
            .ApplyView(*GetCore().GetViewportManager()->GetViews()[2]);
    };
    for (const bool isInView : {false, true}) {
        SCOPED_TRACE(isInView);
        Open("sample.vrk");
        ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
        // Has to follow Open, as it is set on the document just opened. Without smoothing the
        // camera doesn't travel to its new place, so pictures aren't taken on the way.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        if (isInView) show();
        const CLitCommandManager& history = *GetCore().GetCommandManager();
        // Counted after the view may have been applied, so whatever that step adds to the history
        // is not undone further down.
        const std::size_t steps = history.GetDoneCount();
        const auto before = describe();
        const CLitColor outline = getOutlineColor();
        const QImage picture = ReadView();
        Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
            Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_COLOR,
                  QColor(0x008080));
            Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_GRADIENT, false);
            // Back culling is the opposite of two-sidedness, so entering the former two-sided
            // state flips it. If the model was two-sided, culling is switched on and IsTwoSided
            // becomes false, which is the negated element 1 expected below.
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_BACK_CULLING,
                  std::get<1>(before));
            Enter(dialog, LitPageKey::ImageQuality, CLitPageImageQuality::ID_LIGHTING,
                  "Auto. soft");
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_GROUND,
                  !std::get<4>(before));
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_BOM_TABLE, true);
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_GHOST_OPACITY, 50);
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_OUTLINE_COLOR,
                  QColor(0x008080));
            Enter(dialog, LitPageKey::Animation, CLitPageAnimation::ID_FPS, 10);
            Enter(dialog, LitPageKey::Units, CLitPageUnits::ID_UNIT, "Inches");
            clickOn(*FindControl(dialog, LIT_ID_OK));
        });
        const auto after = describe();
        // In the order of describe: lighting 1 for "Auto. soft", sidedness flipped, no gradient,
        // the new background colour, ground flipped, ghost alpha 50, 10 frames per second, inches
        // and a visible BOM table.
        EXPECT_EQ(after, std::tuple(1, !std::get<1>(before), false, true, !std::get<4>(before), 50,
                                    10, int(CLitUnit::LIT_UNIT_INCH), true));
        EXPECT_NE(getOutlineColor(), outline);
        // All of it is one step.
        Run(COMMAND_UNDO);
        // One undo has to bring back the whole tuple, although the edits came from five different
        // pages.
        EXPECT_EQ(describe(), before);
        EXPECT_EQ(getOutlineColor(), outline);
        // Removes anything that is still above the remembered count before the picture is
        // compared.
        while (history.GetDoneCount() > steps)
            Run(COMMAND_UNDO);
        // Tries again until it fits, since the view may need further frames to return to the old
        // picture.
        EXPECT_TRUE(waitFor([&] { return IsShown(picture); }));
        while (history.CanRedo())
            Run(COMMAND_REDO);
        EXPECT_EQ(describe(), after);

        ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("changed.vrk"), true));
        Open("changed.vrk");
        ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
        EXPECT_EQ(describe(), after);
        // Applying the view again after reopening must not bring back the settings it had before
        // the dialog; the change has to be stored for the view as well.
        if (isInView) show();
        EXPECT_EQ(describe(), after);
    }
}

// Compares the text of a property that contains a formatted size. The text has to be rewritten
// when the unit changes and again when that change is undone, although the selection stays the
// same.
TEST_F(PlayerDialogsTest, sizes_are_shown_in_the_units_that_the_document_has_by_now) {
    const auto getSize = [this] {
        return GetCore()
            .GetPropertyManager()
            ->GetShownProperties()
            .Find<CLitPropString>(u"Actor.Prop.BboxVolume")
            ->GetValue();
    };
    GetCore().GetSelectionManager()->Select(
        GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front());
    const QString size = getSize();
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        Enter(dialog, LitPageKey::Units, CLitPageUnits::ID_UNIT, "Inches");
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_NE(getSize(), size);
    Run(COMMAND_UNDO);
    EXPECT_EQ(getSize(), size);
}

TEST_F(PlayerDialogsTest, a_corrected_logo_that_is_chosen_again_is_shown_and_stays) {
    const QString path = m_user.path("logo.png");
    // Overwrites the same file each time, so the path stays equal while the picture behind it
    // changes.
    const auto write = [&](const QColor& color) {
        QImage logo(40, 20, QImage::Format_RGB32);
        logo.fill(color);
        ASSERT_TRUE(logo.save(path));
    };
    // It fades upwards.
    const auto isShown = [&](const QColor& color) {
        const QImage seen = ReadView();
        // Looks 20 pixels from the right and 2 from the bottom, inside the logo where it has faded
        // least.
        const QColor corner = seen.pixelColor(seen.width() - 20, seen.height() - 2);
        // Blue is left out because magenta and cyan both have 255 there. They differ fully in red
        // and green, so a tolerance of 30 for the blending can't confuse them.
        return std::abs(corner.red() - color.red()) < 30 &&
               std::abs(corner.green() - color.green()) < 30;
    };
    write(Qt::magenta);
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_LOGO, true);
        Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_LOGO_PATH, path);
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_TRUE(isShown(Qt::magenta));
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("changed.vrk"), true));
    Open("changed.vrk");
    ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));

    write(Qt::cyan);
    // A changed file alone has no effect: the reopened document goes on showing the picture it was
    // saved with until the logo is chosen again.
    EXPECT_TRUE(isShown(Qt::magenta));
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_GRADIENT, false);
        // The sheet itself is a real dialog, but the file chooser behind the browse button is
        // answered by the script. The responder is therefore set for this one click and removed
        // again.
        m_prompts.files = {{{path}}};
        platform::setPromptResponder(&m_prompts);
        clickOn(*FindControl(dialog, CLitPageViewportsBk::ID_BROWSE_LOGO));
        platform::setPromptResponder(nullptr);
        // Apply leaves the sheet open, so the new logo has to be visible before OK is pressed.
        clickOn(*FindControl(dialog, CLitTreePropSheet::ID_APPLY));
        EXPECT_TRUE(isShown(Qt::cyan));
        // A further edit after Apply makes OK write the page once more, which must not bring the
        // former logo back.
        Enter(dialog, LitPageKey::ViewportsBackground, CLitPageViewportsBk::ID_COLOR,
              QColor(0x008080));
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_TRUE(isShown(Qt::cyan));
}

TEST_F(PlayerDialogsTest, ghosts_that_are_shown_take_over_another_opacity) {
    CLitActor* const part =
        GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
    // Asks for the material the part is drawn with and returns its alpha, which includes the
    // effect of ghosting.
    const auto getOpacity = [part] {
        CLitMaterial look;
        return int(part->GetMaterial(look).m_diffuse.m_nAlpha);
    };
    GetCore().GetSelectionManager()->Select(part);
    Run(COMMAND_GHOST_SELECTION);
    const int before = getOpacity();
    // The second round enters the same opacity again and changes just the culling, so the two
    // results differ by sidedness alone.
    for (const bool isOneSided : {false, true}) {
        Use(COMMAND_DOCUMENT_PROPERTIES, [isOneSided](QWidget& dialog) {
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_GHOST_OPACITY, 50);
            Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_BACK_CULLING, isOneSided);
            clickOn(*FindControl(dialog, LIT_ID_OK));
        });
        // An opacity of 50 is used as it is while both sides are drawn. With back faces culled it
        // is doubled: 50 becomes 100.
        EXPECT_EQ(getOpacity(), isOneSided ? 100 : 50);
    }
    // The first undo takes back the culling and returns 100 to 50; the second takes back the
    // opacity itself. The ghost command stays in the history, so the part ends with the alpha it
    // had as a ghost before the dialogs.
    Run(COMMAND_UNDO);
    EXPECT_EQ(getOpacity(), 50);
    Run(COMMAND_UNDO);
    EXPECT_EQ(getOpacity(), before);
}

// Grid, shadow and border of the ground are edited on three pages of one sheet. If a page wrote
// back all ground settings as it had read them, it would overwrite what the others changed, and
// one of the three values would be wrong.
TEST_F(PlayerDialogsTest, three_pages_change_the_ground_and_none_undoes_another) {
    const auto describe = [this] {
        const CLitSceneManager& scene = *GetCore().GetSceneManager();
        return std::tuple(scene.IsGroundGridOn(), scene.AreGroundShadowsOn(),
                          scene.GetEnvironmentActor()->GetSettings().GetGroundBorderShow());
    };
    // The starting values are kept to form the expected ones. Shadow and border are toggled, while
    // the grid is set to true whatever it was.
    const auto [on, shadow, border] = describe();
    CLitGUISettings::Instance().SetPropertiesShowAdvancedProperties(false);
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        sheet.SelectPage(*sheet.FindPage(LitPageKey::Advanced));
        runEvents();
        ToggleGridRow(*sheet.FindPage(LitPageKey::Advanced), "Ground.Border.Show");
        savePicture(dialog, "Ground");
        Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_GROUND, true);
        Enter(dialog, LitPageKey::ImageQuality, CLitPageImageQuality::ID_SHADOW, !shadow);
        // Nothing may reach the document while the sheet is still open and neither Apply nor OK
        // was pressed.
        EXPECT_EQ(describe(), std::tuple(on, shadow, border));
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_EQ(describe(), std::tuple(true, !shadow, !border));
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("changed.vrk"), true));
    Open("changed.vrk");
    ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
    EXPECT_EQ(describe(), std::tuple(true, !shadow, !border));
}

TEST_F(PlayerDialogsTest, load_options_of_a_project_are_unsaved_work) {
    WriteAndOpen("motor.vrkProj");
    // The round without an edit has to come first, because the modified flag would stay set after
    // the other one.
    for (const bool isEdited : {false, true}) {
        Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
            CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
            // The page is opened in both rounds, so it is clear that looking at it and pressing OK
            // is not an edit.
            sheet.SelectPage(*sheet.FindPage(LitPageKey::Project));
            runEvents();
            if (isEdited) Enter(dialog, LitPageKey::Project, CLitPageProject::ID_DETAIL, "High");
            clickOn(*FindControl(dialog, LIT_ID_OK));
        });
        EXPECT_EQ(GetCore().GetCommandManager()->IsModified(), isEdited);
    }
}

TEST_F(PlayerDialogsTest, two_pages_show_the_bom_table_and_change_it_undoably) {
    const CLitVectorImageBOM& table = *FindBomTable(&GetCore());
    const QImage before = ReadView();
    // All of it is one step.
    GetCore().GetCommandManager()->SetUndoLimit(1);
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        sheet.SelectPage(*sheet.FindPage(LitPageKey::Advanced));
        runEvents();
        // The filter is on in the sample, as the last check confirms, so this toggle switches it
        // off and the table can show rows without a visible callout.
        ToggleGridRow(*sheet.FindPage(LitPageKey::Advanced), "Widget.BOM.FilterOnVisibleCallouts");
        Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_BOM_TABLE, true);
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_FALSE(ReadView() == before);
    EXPECT_FALSE(table.GetRows().empty());
    EXPECT_FALSE(table.IsFilteredOnCallouts());

    // The limit of one step gives this loop its meaning. If the two pages had pushed separate
    // steps, the older would have dropped out of the history, and either the visibility or the
    // filter would stay changed.
    while (GetCore().GetCommandManager()->CanUndo())
        GetCore().GetCommandManager()->Undo();
    EXPECT_FALSE(table.IsVisible());
    EXPECT_TRUE(table.IsFilteredOnCallouts());
}

TEST_F(PlayerDialogsTest, the_bom_table_goes_with_the_paper_format_though_it_is_changed_beside_it) {
    CLitVectorImageBOM& table = *FindBomTable(&GetCore());
    // A free position lets the table keep a left edge of its own, which can then be compared
    // before and after the change of format.
    SetValue<CLitPropEnum>(table, u"Widget.BOM.Position", std::uint32_t(LIT_BOM_FREE));
    const float left = table.GetLeft(), width = table.GetWidth();
    const double sheet = GetCore().GetPaperOutputManager()->GetPaperSize().width();
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        CLitTreePropSheetCtrl& pages = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        pages.SelectPage(*pages.FindPage(LitPageKey::Advanced));
        runEvents();
        // Edits the table in the same sheet as the format. The page with the table's properties
        // must not write back the old place after the format has scaled it.
        ToggleGridRow(*pages.FindPage(LitPageKey::Advanced), "Widget.BOM.FilterOnVisibleCallouts");
        Enter(dialog, LitPageKey::PaperOutput, CLitPagePaperOutput::ID_FORMAT, "A3");
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    // One A size up multiplies the width by the square root of two: from A4 to A3, 297 mm become
    // 420 mm, which is 1.414. The bound of 1.4 makes sure that the format really changed, as a
    // scale of 1 would let the checks below pass on an unmoved table.
    const double scale = GetCore().GetPaperOutputManager()->GetPaperSize().width() / sheet;
    EXPECT_GT(scale, 1.4);
    EXPECT_NEAR(table.GetLeft(), left * scale, 0.01);
    EXPECT_NEAR(table.GetWidth(), width * scale, 0.01);
    EXPECT_FALSE(table.IsFilteredOnCallouts());
}

/// The texts of each line, from the drawing that the sheet shows.
static QStringList ReadTableRows(const CLitVectorImageBOM& table) {
    QFile file(table.GetFilePath());
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    const QString svg = QString::fromUtf8(file.readAll());
    // The dot doesn't match line breaks, so a row is found only if its group stands on one line of
    // the file, and it ends at the first closing tag. The second pattern captures the characters
    // between a text tag and the next tag.
    static const QRegularExpression line("<g id=\"Line.*?</g>"), text("<text[^>]*>([^<]*)<");
    QStringList rows;
    for (const QRegularExpressionMatch& row : line.globalMatch(svg)) {
        QStringList cells;
        for (const QRegularExpressionMatch& cell : text.globalMatch(row.captured()))
            cells << cell.captured(1);
        // Uses the same separator as ReadPaneRows, so that the two lists can be compared directly.
        rows << cells.join(u'|');
    }
    return rows;
}

// Reads the top level rows in the order of the model, with all columns. Children of a row are not
// visited.
static QStringList ReadPaneRows(const CLitBOMTreeCtrl& tree) {
    QStringList rows;
    for (int row = 0; row < tree.model()->rowCount(); ++row) {
        QStringList cells;
        for (int column = 0; column < tree.model()->columnCount(); ++column)
            cells << tree.model()->index(row, column).data().toString();
        rows << cells.join(u'|');
    }
    return rows;
}

TEST_F(PlayerDialogsTest, the_bom_table_has_the_rows_of_the_bom_pane_in_its_order) {
    ASSERT_TRUE(Run(COMMAND_BOM_TREE));
    CLitBOMTreeCtrl* tree = nullptr;
    // The cast finds the BOM tree among all tree views of the window; should several match, the
    // last one is used.
    for (QTreeView* const view : GetFrame().findChildren<QTreeView*>())
        if (auto* const bom = dynamic_cast<CLitBOMTreeCtrl*>(view)) tree = bom;
    ASSERT_TRUE(tree);
    Use(COMMAND_DOCUMENT_PROPERTIES, [&](QWidget& dialog) {
        CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
        sheet.SelectPage(*sheet.FindPage(LitPageKey::Advanced));
        runEvents();
        // Without the filter the table lists the same rows as the pane, not just those that have a
        // visible callout.
        ToggleGridRow(*sheet.FindPage(LitPageKey::Advanced), "Widget.BOM.FilterOnVisibleCallouts");
        Enter(dialog, LitPageKey::Viewports, CLitPageViewports::ID_BOM_TABLE, true);
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    // Waits until the pane has no update pending, then redraws the view, so that the table gets a
    // frame in which to follow the pane. The picture itself is not needed.
    const auto readPane = [&] {
        EXPECT_TRUE(waitFor([&] { return tree->isVisible() && !tree->IsUpdateWanted(); }));
        ReadView();
        return ReadPaneRows(*tree);
    };
    const QStringList unsorted = readPane();
    // Guards against two empty or nearly empty lists that would agree without proving anything.
    EXPECT_GT(unsorted.size(), 20);
    EXPECT_EQ(ReadTableRows(*FindBomTable(&GetCore())), unsorted);

    for (const int column : {0, 2}) {
        QHeaderView& header = tree->GetColumnTreeWnd()->GetHeader(column);
        // Aims 10 pixels into the column's section, and the click lands 8 pixels below the
        // header's top. The tree has a header for each part of its columns, so the position is
        // asked of the one that holds this column.
        const int x = header.sectionViewportPosition(column) + 10;
        ASSERT_TRUE(sendInput(*header.viewport(), {QStringLiteral("at %1,8").arg(x), "click 1"}));
        // The click takes effect later. Comparing earlier could find both lists still in their old
        // order and pass for the wrong reason.
        EXPECT_TRUE(waitFor([&] { return ReadPaneRows(*tree) != unsorted; }));
        EXPECT_EQ(ReadTableRows(*FindBomTable(&GetCore())), readPane()) << column;
    }
}

TEST_F(PlayerDialogsTest, a_mouse_button_keeps_its_new_action_over_a_restart) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The preferences outlive the test, so the guard resets them even when a failed assertion
    // leaves the function early.
    const auto restore = qScopeGuard([&] { preferences.SetDefaults(); });
    Use(COMMAND_APPLICATION_PREFERENCES, [](QWidget& dialog) {
        Enter(dialog, LitPageKey::Navigation, CLitPageDeviceAcceleratorSettings::ID_RIGHT_DEFAULT,
              "Zoom");
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    EXPECT_EQ(preferences.GetRightButtonMap().GetCurrentAction(),
              CLitNavigationMap::LIT_NAVIGATE_ZOOM);
    m_player.ExitInstance();
    // Puts another action in memory between the two runs. Finding Zoom after the start then proves
    // that it was read from what the exit had stored.
    preferences.GetRightButtonMap().SetRotatePreset();
    ASSERT_TRUE(m_player.InitInstance({}));
    EXPECT_EQ(preferences.GetRightButtonMap().GetCurrentAction(),
              CLitNavigationMap::LIT_NAVIGATE_ZOOM);
}

TEST_F(PlayerDialogsTest, another_perspective_shows_as_much_and_the_former_one_shows_the_same) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetDefaults(); });
    const auto choose = [this](int degrees) {
        Use(COMMAND_APPLICATION_PREFERENCES, [degrees](QWidget& dialog) {
            Enter(dialog, LitPageKey::Camera, CLitPageCamerasSettings::ID_PERSPECTIVE, degrees);
            clickOn(*FindControl(dialog, LIT_ID_OK));
        });
    };
    // Fixes the starting angle, so that the later return to 45 is a return to the same preference.
    choose(45);
    CLitNavigator& navigator = *GetViewport().GetNavigator();
    // The scale at the target tells how large things appear there, which is what must stay equal
    // when the angle changes.
    const auto getSize = [&camera = *navigator.GetCamera()] {
        return camera.GetScaleAtPoint(camera.GetTargetPosition());
    };
    CLitNavigator::View former = navigator.GetView();
    // One view has the preferred angle of 45 degrees and the other an angle of its own, 60.
    for (const double own : {45, 60}) {
        former.m_dFieldOfView = own * std::numbers::pi / 180;
        navigator.SetView(former);
        const QImage picture = ReadView();
        const float size = getSize();
        // At 20 degrees the camera has to move away to show as much; a scale within a thousandth
        // of the former one is accepted.
        choose(20);
        EXPECT_NEAR(getSize(), size, size / 1000) << own;
        choose(45);
        // Going back to 45 has to restore the picture for the 60 degree view too, although 60 was
        // never entered in the preferences.
        EXPECT_TRUE(IsShown(picture)) << own;
    }
}

TEST_F(PlayerDialogsTest,
       a_document_without_perspective_gets_the_default_one_when_it_is_switched_on) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetDefaults(); });
    QFile file(m_user.path("flat.vrkXml"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The smallest document that serves here: a camera 9 units up with a height of 9 and a
    // perspective of 0, which means parallel projection.
    file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
               R"(<CLitAssyRoot Ident="-1"/><CLitNavigator><Neutral><Actor.Location><Frame>)"
               R"(<Origin X="0" Y="0" Z="9"/></Frame><Pivot/></Actor.Location>)"
               R"(<Navigator.Camera.Height Value="9"/><Navigator.Camera.Proj.Persp Value="0"/>)"
               R"(</Neutral></CLitNavigator></Server></DocumentVRK>)");
    // Writes the buffered text to disk before the player opens the file.
    file.close();
    Open("flat.vrkXml");
    // Checks the premise; if the file opened in perspective, the command further down would switch
    // it off instead of on.
    ASSERT_FALSE(GetViewport().GetNavigator()->IsPerspective());
    Use(COMMAND_APPLICATION_PREFERENCES, [](QWidget& dialog) {
        Enter(dialog, LitPageKey::Camera, CLitPageCamerasSettings::ID_PERSPECTIVE, 20);
        clickOn(*FindControl(dialog, LIT_ID_OK));
    });
    Run(COMMAND_PERSPECTIVE_MODE);
    // Pi / 9 is 20 degrees in radians, the number entered in the preferences.
    EXPECT_NEAR(GetViewport().GetCamera()->GetFieldOfView(), std::numbers::pi / 9, 1e-4);
}

TEST_F(PlayerDialogsTest, after_a_message_the_next_number_replaces_the_refused_one) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetDefaults(); });
    Use(COMMAND_APPLICATION_PREFERENCES, [](QWidget& dialog) {
        Enter(dialog, LitPageKey::General, CLitPageGeneralSettings::ID_MAX_UNDO, "1,000");
        // Return confirms the sheet, which refuses "1,000" with a message, and the inner Return
        // closes that message. The sheet has to stay open for what follows.
        EXPECT_TRUE(
            useModalDialog([] { pressKeys("Return"); }, [](QWidget&) { pressKeys("Return"); }));
        // Keys go to the active window, so typing has to wait until the sheet is active again
        // after the message.
        ASSERT_TRUE(waitFor([&] { return dialog.isActiveWindow(); }));
        // Nothing is selected or deleted by hand. The refused number has to be selected already,
        // or the new digits would be added to it and 500 would not be the result. The line break
        // then confirms the sheet.
        typeText("500\n");
    });
    EXPECT_EQ(preferences.GetMaxUndo(), 500u);
}

TEST_F(PlayerDialogsTest, save_image_proposes_a_jpeg_and_applies_its_options) {
    Use(COMMAND_SAVE_IMAGE_AS, [](QWidget& dialog) {
        enterInto(*FindControl(dialog, CLitPageImageAA::ID_ON), true);
        savePicture(dialog, "SaveImage");
        // Saves under the proposed name without touching it; the check with identify later finds
        // the result as sample.jpg.
        pressKeys("alt+s");
    });
    EXPECT_TRUE(GetCore().GetImageManager()->GetCurrentProfile()->GetHiResolutionAA());
    EXPECT_TRUE(GetCore().GetCommandManager()->IsModified()) << "the document keeps them";
    Use(COMMAND_SAVE_IMAGE_AS, [](QWidget& dialog) {
        auto& options = *FindControl<CLitTreePropSheetCtrl>(dialog, CLitFileDialog::ID_OPTIONS);
        options.SelectPageAt(1);
        runEvents();
        // Doubles both sides: the first image is 1280x905, so this one has to be 2560x1810.
        enterInto(*FindControl(dialog, CLitPageOutputResolution::ID_FACTOR), "x2");
        savePicture(dialog, "SaveImageResolution");
        auto& name = *dialog.findChild<QLineEdit*>("fileNameEdit");
        name.setFocus();
        name.selectAll();
        typeText("b.png\n");
    });
    // Prints type and size of each file, each ending with a comma, so that one string covers both
    // images. The smoothing option of the first image must not change its size.
    EXPECT_EQ(GetProgramOutput("identify", {"-format", "%m %wx%h,", m_user.path("sample.jpg"),
                                            m_user.path("b.png")})
                  .toStdString(),
              "JPEG 1280x905,PNG 2560x1810,");
    // The name comes from the document again, but the extension from the last save, which was
    // b.png.
    Use(COMMAND_SAVE_IMAGE_AS, [](QWidget&) { pressKeys("alt+s"); });
    EXPECT_TRUE(QFileInfo::exists(m_user.path("sample.png"))) << "the type of the last image";
}

TEST_F(PlayerDialogsTest, all_views_are_printed_a_page_each_centred_and_unstretched) {
    std::vector<CLitView*> views;
    GetCore().GetViewportManager()->CollectUserViews(views);
    GetViewport().GetRenderer().SetLightingMode(6);
    // A tinted background sets the sheet off from the white paper, which the search for its edges
    // below depends on.
    GetViewport().GetRenderer().m_background.m_color = CLitColor(255, 200, 200);
    const QImage before = ReadView();
    PdfPrompts prompts(m_user.path("all.pdf"));
    Run(COMMAND_PRINT_ALL_VIEWS);
    // No message may have come up, and printing must leave both the view and the history alone.
    EXPECT_EQ(prompts.texts, QStringList());
    EXPECT_TRUE(IsShown(before));
    EXPECT_FALSE(GetCore().GetCommandManager()->CanUndo());
    // The line break after the number keeps, for example, 1 from matching 12.
    EXPECT_TRUE(GetProgramOutput("pdfinfo", {prompts.m_path})
                    .contains(QRegularExpression(QString("Pages: +%1\n").arg(views.size()))));

    GetProgramOutput("pdftoppm", {"-r", "40", "-png", prompts.m_path, m_user.path("page")});
    QList<QImage> pages;
    for (std::size_t number = 1; number <= views.size(); ++number) {
        // pdftoppm pads page numbers with zeros from ten pages on, so these names fit as long as
        // the document has at most nine views.
        const QString path = m_user.path(QString("page-%1.png").arg(number));
        const QImage page(path);
        // A page that is missing, or that equals an earlier one, would mean that a view was left
        // out or printed twice.
        ASSERT_FALSE(page.isNull() || pages.contains(page)) << number;
        pages << page;
        // The foot of the gradient, which no white page has, ends where the centred sheet does.
        int foot = page.height() - 1, left = 0;
        while (foot > 0 && page.pixelColor(page.width() / 2, foot) == Qt::white)
            --foot;
        while (left < page.width() && page.pixelColor(left, foot - 1) == Qt::white)
            ++left;
        // The sheet is centred, so the margin found on one side counts twice. At 40 dots per inch
        // an upright A4 page is about 331 by 468 pixels. A sheet of full width ends at 351, so its
        // height is 2 * 351 - 468 = 234, and 331 / 234 gives 1.41.
        const double width = page.width() - 2 * left, height = 2 * foot - page.height();
        EXPECT_NEAR(width / height, 297.0 / 210, 0.04) << number;
        // The right proportions alone would also fit a tiny sheet, so it has to take up nearly the
        // whole width.
        EXPECT_GT(width, 0.9 * page.width());
    }
    // Keeps the document for people to look at, if a folder for pictures is set in the
    // environment.
    if (const QString folder = qEnvironmentVariable("LIT_TEST_PICTURES"); !folder.isEmpty())
        QFile::copy(prompts.m_path, folder + "/all.pdf");
}

TEST_F(PlayerDialogsTest, the_preview_follows_the_paper_and_prints_the_view_with_its_inlay) {
    CLitImageProperties& image = *GetCore().GetImageManager()->GetCurrentProfile();
    image.SetHiResolutionInlay(true);
    image.SetHiResolutionInlayUserName(true);
    PdfPrompts prompts(m_user.path("one.pdf"));
    // The setup button is answered by the script with landscape, so the paper in the preview has
    // to become 297 by 210. The same script then supplies the output file for the print button.
    const auto use = [](QWidget& dialog) {
        savePicture(dialog, "PrintPreview");
        clickOn(*FindControl(dialog, CLitDlgPrintPreview::ID_SETUP));
        const QRectF paper =
            FindControl<CLitPrintPreviewCtrl>(dialog, CLitDlgPrintPreview::ID_PREVIEW)
                ->GetPaperRect();
        EXPECT_NEAR(paper.width() / paper.height(), 297.0 / 210, 0.01);
        EXPECT_EQ(findLayoutFaults(dialog).join(u'\n').toStdString(), "");
        clickOn(*FindControl(dialog, CLitDlgPrintPreview::ID_PRINT));
    };
    // Calls useModalDialog itself because Use would switch off the scripted prompts, while here
    // just the preview is to be a real dialog.
    EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_PRINT_PREVIEW); }, use));
    // The comparison is for equality, so the inlay has to be real text in the document and the
    // only text there. Trimming removes the line break and form feed that pdftotext adds.
    EXPECT_EQ(GetProgramOutput("pdftotext", {prompts.m_path, "-"}).trimmed(),
              GetCore().GetImageManager()->GetInlayText());
    if (const QString folder = qEnvironmentVariable("LIT_TEST_PICTURES"); !folder.isEmpty())
        QFile::copy(prompts.m_path, folder + "/one.pdf");
}

TEST_F(PlayerDialogsTest, a_label_is_printed_with_what_is_being_typed_into_it) {
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    Run(COMMAND_FIRST_VIEW + 2);
    const QImage before = Print("before");
    GetCore().GetSelectionManager()->Select(
        GetCore().GetObjGlobalServer()->FindByDisplayName("Label Planet gear z18"));
    // The keys that follow are meant for the view, which must have the focus to receive them.
    GetFrame().GetView()->TakeFocus();
    Do({"key F2", "type b"});
    // Prints while the editor is still open, with the typed letter not yet taken over into the
    // label.
    const QImage typed = Print("typed");
    // Printing must not have ended the edit; the editor is needed next to take the text over.
    CLitITextEditing* const text = GetCore().GetSelectionManager()->GetTextEditing();
    ASSERT_TRUE(text);
    text->ValidateTextEdit();
    EXPECT_NE(typed, before);
    // The print during typing has to match the one after the text was accepted, down to the pixel.
    EXPECT_EQ(typed, Print("after"));
}

TEST_F(PlayerDialogsTest, a_sheet_is_printed_the_same_whatever_panes_are_open) {
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    CLitPreferences::GetInstance().SetShowPaper(true);
    Run(COMMAND_FIRST_VIEW + 2);
    // Another view has the same labels, and a format of its own.
    GetViewport().SetAspectRatio(4.0f / 3);
    // Makes the second view current without applying it, so that updating it below stores the
    // present camera and the 4:3 format in it.
    GetFrame().findChild<CLitViewListCtrl*>()->setCurrentRow(1,
                                                             QItemSelectionModel::ClearAndSelect);
    Run(COMMAND_UPDATE_VIEW);
    Run(COMMAND_FIRST_VIEW + 2);
    // Drops the fixed ratio again, so the shown view has no format of its own when it is printed.
    GetViewport().SetAspectRatio(0);
    const QSize size = GetViewport().GetSize();
    // These are the references for all comparisons below: the shown view, and page 2 with the view
    // that has its own format. Both are printed before any pane is open.
    const QImage alone = Print("alone"), formatted = Print("formatted", COMMAND_PRINT_ALL_VIEWS, 2);
    Run(COMMAND_BOM_TREE); // in front of the views
    Run(COMMAND_PROPERTIES_PANE);
    // The panes have to have changed the size of the view, or the comparisons below would prove
    // nothing.
    ASSERT_TRUE(waitFor([&] { return GetViewport().GetSize() != size; }));
    const QImage seen = ReadView();
    EXPECT_LE(test::CountDifferentPixels(Print("beside panes"), alone), 10);
    EXPECT_LE(test::CountDifferentPixels(Print("each", COMMAND_PRINT_ALL_VIEWS, 2), formatted), 10);
    // Printing may use another size internally, but the view on screen has to look as before.
    EXPECT_TRUE(IsShown(seen));
    // Whether the paper is shown on screen must not matter for a sheet on which everything fits.
    CLitPreferences::GetInstance().SetShowPaper(false);
    EXPECT_LE(test::CountDifferentPixels(Print("hidden"), alone), 10);
    EXPECT_LE(test::CountDifferentPixels(Print("all", COMMAND_PRINT_ALL_VIEWS, 2), formatted), 10);

    // The model is wider than the upright sheet, which cuts it only where people see that.
    GetCore().GetPaperOutputManager()->SetLandscape(false);
    // From here on the references made above no longer apply, because the paper is now upright.
    GetCore().GetPaperOutputManager()->RefreshAll();
    const QImage uncut = Print("uncut");
    CLitPreferences::GetInstance().SetShowPaper(true);
    // Here the prints have to differ: with the paper shown the model is cut at its edge, with the
    // paper hidden it is not. More than 1000 pixels is far beyond the noise of 10 that is accepted
    // elsewhere.
    EXPECT_GT(test::CountDifferentPixels(Print("cut"), uncut), 1000);

    // So are ghosts.
    GetCore().GetSelectionManager()->Select(
        GetCore().GetObjGlobalServer()->FindByDisplayName("Cable gland"));
    // Turns the rest of the model into ghosts, so the comparison that follows is about what they
    // show beyond the sheet's edge.
    Run(COMMAND_ISOLATE_SELECTION_WITH_GHOSTS);
    const QImage cutGhosts = Print("cut ghosts");
    CLitPreferences::GetInstance().SetShowPaper(false);
    EXPECT_GT(test::CountDifferentPixels(Print("ghosts"), cutGhosts), 1000);
}

TEST_F(PlayerDialogsTest, views_are_printed_as_they_were_seen_last_before_they_are_updated) {
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    Run(COMMAND_FIRST_VIEW + 2);
    // Page 3 belongs to the view that was just shown, as COMMAND_FIRST_VIEW + 2 is the third.
    const QImage before = Print("before", COMMAND_PRINT_ALL_VIEWS, 3);
    const auto move = LitMake<CLitCmdTransform>(&GetCore());
    auto* const part = dynamic_cast<CLitActor*>(
        GetCore().GetObjGlobalServer()->FindByDisplayName("Ring gear z54"));
    ASSERT_TRUE(part);
    // Moves one part by 60 along Z through the history, without updating the view. The view as
    // stored and the view as seen now differ.
    move->SetFromWorldMatrix({part}, sglMatrixf::translation({0, 0, 60}), {});
    GetCore().GetCommandManager()->PushCommand(move);
    const QImage seen = Print("seen");
    // Makes sure that the move is visible at all, so the next comparison can tell the two states
    // apart.
    EXPECT_GT(test::CountDifferentPixels(seen, before), 100);
    EXPECT_LE(test::CountDifferentPixels(Print("page", COMMAND_PRINT_ALL_VIEWS, 3), seen), 10);
    // Printing the changed state must not store it in the view or drop it; the changes still count
    // as not taken over.
    EXPECT_TRUE(LitFindUntakenChanges(GetCore())) << "the player still asks";
    // Leaves the view without updating it. Its page has to keep the last state that was seen, even
    // though another view is now shown.
    Run(COMMAND_FIRST_VIEW);
    EXPECT_LE(test::CountDifferentPixels(Print("left", COMMAND_PRINT_ALL_VIEWS, 3), seen), 10);
}

TEST_F(PlayerDialogsTest, a_sheet_is_saved_as_the_same_image_whatever_panes_are_open) {
    GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    CLitPreferences::GetInstance().SetShowPaper(true);
    Run(COMMAND_FIRST_VIEW + 2);
    const QSize size = GetViewport().GetSize();
    const QImage alone = SaveImageAs("alone");
    Run(COMMAND_BOM_TREE);
    Run(COMMAND_PROPERTIES_PANE);
    // As in the test for printing, the panes must really have resized the view before the images
    // are compared.
    ASSERT_TRUE(waitFor([&] { return GetViewport().GetSize() != size; }));
    EXPECT_LE(test::CountDifferentPixels(SaveImageAs("beside"), alone), 10);
    CLitPreferences::GetInstance().SetShowPaper(false);
    EXPECT_LE(test::CountDifferentPixels(SaveImageAs("hidden"), alone), 10);
}

TEST_F(PlayerDialogsTest, a_panel_of_the_window_is_saved_where_it_is_seen_on_the_sheet) {
    const auto panel = LitMake<CLit2dWidgetText>(&GetCore());
    panel->SetName(QStringLiteral("Panel"));
    panel->SetGeode(MakeAnnotationGeode(sglMake<CLitDraw2dWidgetText>().get()).get());
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(panel.get());
    LitActorList taken;
    GetCore().GetSceneManager()->TakeIn({panel.get()}, taken);
    // Automatic fitting is switched off before the rectangle is set, so that the text doesn't
    // decide the panel's size.
    SetValue<CLitProp<bool>>(*panel, u"Widget.Autofit", false);
    SetValue<CLitPropColor>(*panel, u"Actor.Color", CLitColor(255, 0, 255));
    panel->SetPixelRect({20, 40, 10, 10}, nullptr); // percent
    panel->CaptureNeutralSet();
    CLitPreferences::GetInstance().SetShowPaper(true);

    // Its left and right side, by the picture's width.
    const auto findPanel = [](const QImage& picture) {
        QRect panel;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if (const QColor color = picture.pixelColor(x, y);
                    std::min(color.red(), color.blue()) > color.green() + 100)
                    panel |= QRect(x, y, 1, 1);
        return std::pair(double(panel.left()) / picture.width(),
                         double(panel.right()) / picture.width());
    };
    // The view is cut down to the sheet first, so that its fractions refer to the same area as
    // those of the saved image.
    const QRectF sheet = GetViewport().GetPaper()->GetPaperExtent(GetViewport());
    const auto seen = findPanel(ReadView().copy(sheet.toRect()));
    const auto saved = findPanel(SaveImageAs("sheet"));
    // Fails if the panel wasn't found or is just a sliver, in which case the two comparisons below
    // would be worthless.
    EXPECT_GT(seen.second, seen.first + 0.05);
    EXPECT_NEAR(saved.first, seen.first, 0.01);
    EXPECT_NEAR(saved.second, seen.second, 0.01);
}

TEST_F(PlayerDialogsTest, another_document_is_proposed_for_another_file) {
    PdfPrompts prompts(m_user.path("mine.pdf"));
    // The first job takes the file from the prompt, and the second has to propose that same file
    // again. The proposal checked below is the one of the second job.
    Run(COMMAND_PRINT);
    Run(COMMAND_PRINT);
    EXPECT_EQ(prompts.m_proposed, prompts.m_path);
    WriteAndOpen("other.vrk");
    Run(COMMAND_PRINT);
    // A new document forgets the file chosen for the former one and proposes its own name with the
    // extension for PDF.
    EXPECT_EQ(prompts.m_proposed, m_user.path("other.pdf"));
}

TEST_F(PlayerDialogsTest, a_cancelled_or_impossible_job_prints_nothing) {
    PdfPrompts prompts(m_user.path("cancelled.pdf"));
    QTimer cancel;
    // Run returns only when the job is over, so the cancelling has to come from a timer that was
    // started before. With an interval of 0 it fires whenever events are handled and closes the
    // status dialog as soon as there is one.
    cancel.callOnTimeout([] {
        if (QWidget* const status = QApplication::activeModalWidget()) status->close();
    });
    cancel.start(0);
    Run(COMMAND_PRINT_ALL_VIEWS);
    cancel.stop();
    EXPECT_FALSE(QFile::exists(prompts.m_path));

    // The folder doesn't exist, so the job can't start.
    prompts.m_path = m_user.path("no/folder.pdf");
    Run(COMMAND_PRINT);
    // The list has to hold exactly this message, so the cancelled job before it must not have
    // reported anything.
    EXPECT_EQ(prompts.texts, QStringList{"Could not start print job."});
}

TEST_F(PlayerDialogsTest, open_shows_a_picture_and_hands_its_options_to_the_project) {
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("sample.vrk")));
    ASSERT_TRUE(WriteSample(m_user.path("motor.vrkProj")));
    Use(COMMAND_OPEN, [](QWidget& dialog) {
        const auto& picture = *FindControl<QLabel>(dialog, CLitFileDialogPreview::ID_PICTURE);
        // The dialog starts with a package that contains a picture. The options for projects are
        // disabled as long as such a file is chosen.
        EXPECT_FALSE(picture.pixmap().isNull());
        EXPECT_FALSE(FindControl(dialog, CLitPageProject::ID_VISIBLE_ONLY)->isEnabled());
        savePicture(dialog, "OpenPackage");
        pressKeys("ctrl+a");
        typeText("motor.vrkProj");
        // The list of suggestions would receive the keys that follow. Escape is sent only if it is
        // open, since otherwise it would close the dialog.
        if (QApplication::activePopupWidget()) pressKeys("Escape");
        // A project has no picture to show, so the one of the package has to disappear when the
        // name changes.
        EXPECT_TRUE(picture.pixmap().isNull());
        enterInto(*FindControl(dialog, CLitPageProject::ID_DETAIL), "High");
        savePicture(dialog, "OpenProject");
        pressKeys("alt+o");
    });
    ASSERT_TRUE(waitFor([&] { return GetCore().GetProjectSet(); }));
    // The entry "High" corresponds to level 3, which has to travel from the dialog to the project
    // that is loaded.
    EXPECT_EQ(GetCore().GetProjectSet()->GetLevelOfDetail(), 3);

    // The dialog holds pending options while it is open. Cancelling has to discard them, or the
    // next project to be opened could pick them up.
    Use(COMMAND_OPEN, [](QWidget&) {
        EXPECT_TRUE(CLitProjectSet::Pending());
        pressKeys("Escape");
    });
    EXPECT_FALSE(CLitProjectSet::Pending());
}

TEST_F(PlayerDialogsTest, what_is_ticked_in_open_stays_while_another_name_is_typed) {
    for (const char* const name : {"first.vrkXml", "second.vrkXml"})
        ASSERT_TRUE(WriteSample(m_user.path(name)));
    Use(COMMAND_OPEN, [](QWidget& dialog) {
        const auto& visibleOnly = *FindControl<QCheckBox>(dialog, CLitPageProject::ID_VISIBLE_ONLY);
        // Replaces the whole name and closes the list of suggestions if it came up, so that later
        // clicks and keys reach the dialog.
        const auto type = [&](const QString& name) {
            clickOn(*dialog.findChild<QLineEdit*>("fileNameEdit"));
            pressKeys("ctrl+a");
            typeText(name);
            if (QApplication::activePopupWidget()) pressKeys("Escape");
        };
        type("first.vrkXml");
        // The option is enabled some time after the name was typed, and a click before that would
        // have no effect.
        ASSERT_TRUE(waitFor([&] { return visibleOnly.isEnabled(); }));
        clickOn(visibleOnly);
        type("second.vrkXml");
        // Has to wait for both states, because the option may be disabled for a moment while the
        // second file is examined; the tick must survive that.
        EXPECT_TRUE(waitFor([&] { return visibleOnly.isEnabled() && visibleOnly.isChecked(); }));
        pressKeys("Escape");
    });
}

TEST_F(PlayerDialogsTest, a_signed_document_shows_its_terms_and_opens_whatever_the_answer) {
    for (const auto mode : {LitSignature::LIT_AGREEMENT_SHOW, LitSignature::LIT_AGREEMENT_ASK}) {
        // The signature is set on the document and saved with it, so the terms come up when the
        // file is opened again.
        GetCore().GetIOManager()->SetSignature(true, {}, "For our customers only.", mode, 0);
        ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("signed.vrk"), true));
        const auto use = [mode](QWidget& dialog) {
            EXPECT_EQ(dialog.windowTitle(), "Signature");
            // Only the mode that asks offers a choice and thus a cancel button; the mode that
            // shows has none.
            EXPECT_EQ(FindControl(dialog, LIT_ID_CANCEL) != nullptr,
                      mode == LitSignature::LIT_AGREEMENT_ASK);
            // Escape closes the dialog in both modes, and where there is a choice it stands for
            // the refusal.
            pressKeys("Escape");
        };
        EXPECT_TRUE(useModalDialog([this] { Open("signed.vrk"); }, use));
    }
}
