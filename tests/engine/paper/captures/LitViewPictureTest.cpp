/*
 * Checks panels on the sheet that hold a picture of a saved view and lead to that view when
 * clicked. SetUp saves a view that shows a reddish plate and then hides the plate in the window,
 * so red pixels tell the view's picture from the scene around it. CreateViewImagePanel renders the
 * view to a file and returns the panel, or null on failure; RefreshCaptures takes the picture of a
 * selected panel again. As a retake can bring another file and Undo the former one, the tests ask
 * for the path again after such steps.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/paper/captures/Lit2dWidgetImagePaperSpaceFromCropArea.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/paper/LitFitToSheet.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/LitViewProperties.h"
#include "Fennix/values/LitLink.h"
#include "platform/SafeFile.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/support/ScriptedPrompts.h"
#include "tests/support/SmallDisk.h"

#include <QDir>
#include <QFileInfo>

#include <set>

namespace {

/// A plate in the middle, which the saved view shows and the window doesn't.
class ViewPictureTest : public WidgetFixture {
protected:
    using Picture = CLit2dWidgetImagePaperSpaceFromCropArea;

    // The view is captured while the plate is visible and the plate is hidden after that; the
    // other way round the view would lack it. The view is added with Apply rather than pushed, so
    // a test starts with nothing to undo. With a smooth time of 0 the camera is at its goal at
    // once.
    void SetUp() override {
        WidgetFixture::SetUp();
        GetManager().SetCameraSmoothTime(0);
        m_plate = AddMesh("Plate", 0, 0);
        m_view = m_core->GetViewManager()->CaptureView(*m_viewport, "With plate", false);
        const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
        add->AddView(m_view.get());
        add->Apply();
        GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_HIDDEN);
        Look();
    }

    // Red has to exceed green by more than 80, which rules out white, grey and black, where the
    // two are equal.
    static QRect FindPlate(const QImage& picture) {
        return FindPixels(picture, [](QRgb c) { return qRed(c) > qGreen(c) + 80; });
    }
    void Delete(CLitActor& actor) {
        CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({&actor});
    }

    /// "outer.vrkXml", with the present document as its only group.
    void WriteOuterDocument(const QString& folder) {
        // The outer document names unit.vrk without a folder, so both files go side by side. A
        // failed assertion leaves this function but not the test that called it.
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder + "/unit.vrk", {}));
        ASSERT_TRUE(platform::saveFile(
            folder + "/outer.vrkXml",
            R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
            R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="a" IsInstanceOf="unit.vrk"/>)"
            R"(</CLitAssyRoot></Server></DocumentVRK>)"));
    }

    LitRef<CLitActorMesh> m_plate;
    LitRef<CLitView> m_view;
};

TEST_F(ViewPictureTest, ShowsItsViewSurvivesAFileAndLeadsThere) {
    const Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    // The panel is centred on the given pixel: 70 + 100 / 2 = 120 and 66.7 + 66.7 / 2 = 100. Its
    // 100 pixels are 50 mm, and the sheet's 3 to 2 makes that 33.3 mm high. In dots this is 50 /
    // 25.4 * 200 = 393.7 and 33.3 / 25.4 * 200 = 262.5, both cut to whole numbers.
    EXPECT_TRUE(IsNear(picture->GetScreenRect(), {70, 66.7, 100, 66.7}));
    // 50 mm at 200 dots per inch.
    EXPECT_EQ(QImage(picture->BuildFilePath()).size(), QSize(393, 262));
    EXPECT_FALSE(m_plate->IsVisible());
    const QRect plate = FindPlate(Look());
    EXPECT_LE((plate.center() - QPoint(120, 100)).manhattanLength(), 3);

    m_core->GetCommandManager()->Undo();
    // Making the panel is a single step, and SetUp has left none before it.
    EXPECT_FALSE(m_core->GetCommandManager()->CanUndo());
    m_core->GetCommandManager()->Redo();
    const auto former = m_core;
    SaveAndReopen();
    LitActorList parts;
    GetScene().GetGeometryActors(parts);
    // With the geometry hidden, the red can come from the saved picture alone.
    GetManager().SetActorsVisibilityMode(parts, LIT_MODE_HIDDEN);
    EXPECT_EQ(FindPlate(Look()), plate);
    // The reopened document has a manager of its own, so the time is set again before the click.
    // That goes to the view, where the plate lies at the centre of the window, (300, 200).
    GetManager().SetCameraSmoothTime(0);
    Click({120, 100});
    EXPECT_TRUE(FindPlate(Look()).contains(300, 200));
}

TEST_F(ViewPictureTest, HasWhatWasChangedInTheViewBeforeThatIsUpdated) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.ApplyView(*m_view);
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    // Reads the file that the texture has at the time of the call, as a retake may put another in
    // its place.
    const auto hasPlate = [picture] {
        return FindPlate(QImage(picture->GetTexture(0)->GetImagePath())).isValid();
    };
    EXPECT_TRUE(hasPlate());
    GetSelections().Select(m_plate.get());
    commands.SetSelectionVisibility(LIT_MODE_HIDDEN);
    GetSelections().Select(picture);
    // The plate was hidden on top of the applied view, and the retake has to follow that change.
    // The picture is selected in place of the plate first, because the refresh works on the
    // selection.
    commands.RefreshCaptures();
    EXPECT_FALSE(hasPlate());
    EXPECT_FALSE(m_plate->IsVisible());
    // So it does when the document was saved without that.
    LitLeaveOutChanges(*m_core);
    commands.RefreshCaptures();
    EXPECT_FALSE(hasPlate());
    // The view itself stays as it is until it is updated.
    commands.ApplyView(*m_view);
    EXPECT_TRUE(m_plate->IsVisible());
}

TEST_F(ViewPictureTest, PicturesOfTheAnimationLeadOnFromWhereTheyLead) {
    const LitRef<CLitView> other =
        m_core->GetViewManager()->CaptureView(*m_viewport, "Without plate", false);
    const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
    add->AddView(other.get());
    add->Apply();
    Picture* const first = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    const Picture* const second = CreateViewImagePanel(*m_viewport, {400, 100}, *other);
    ASSERT_TRUE(first && second);
    EXPECT_FALSE(FindPlate(QImage(second->BuildFilePath())).isValid());
    const QRectF before = first->GetScreenRect();
    Change<Real>(*first, u"Widget.Top", 100.0f);
    const QRectF place = first->GetScreenRect();
    EXPECT_NE(place, before);
    // Both views were captured before the pictures existed. Going to either must still leave both
    // pictures visible and the first one where it was moved to. The third click shows that the
    // first picture leads to its view even after the other view was applied.
    for (const bool toPlate : {true, false, true}) {
        Click(toPlate ? place.center().toPoint() : QPoint(400, 100));
        EXPECT_EQ(first->GetScreenRect(), place);
        EXPECT_EQ(m_core->GetCurrentView(), toPlate ? m_view.get() : other.get());
        EXPECT_EQ(m_plate->IsVisible(), toPlate);
        EXPECT_TRUE(first->IsVisible());
        EXPECT_TRUE(second->IsVisible());
    }
}

TEST_F(ViewPictureTest, MadeInAViewThatSaysWhatIsSeenItLiesInNoOther) {
    const LitRef<CLitView> other =
        m_core->GetViewManager()->CaptureView(*m_viewport, "Without plate", false);
    const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
    add->AddView(other.get());
    add->Apply();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    for (const bool saysWhatIsSeen : {true, false})
        for (const bool isOverAnimation : {true, false}) {
            SCOPED_TRACE(testing::Message() << saysWhatIsSeen << isOverAnimation);
            // If the view says what is seen, a picture made in it has to be hidden in m_view; if
            // it doesn't, the picture is visible there too.
            other->m_applied.m_bVisibility = saysWhatIsSeen;
            m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            // Both ways lead to the same view: SetUp added m_view at index 0 and this test added
            // the other at index 1.
            if (isOverAnimation)
                commands.GoToView(1);
            else
                commands.ApplyView(*other);
            ASSERT_EQ(m_core->GetCurrentView(), other.get());
            const Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
            ASSERT_TRUE(picture);
            EXPECT_TRUE(picture->IsVisible());
            commands.ApplyView(*m_view);
            EXPECT_EQ(picture->IsVisible(), !saysWhatIsSeen);
        }
}

TEST_F(ViewPictureTest, IsTakenAgainOnDemandAndComesBack) {
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    // As documents may have it.
    const auto path = LitMake<CLitPropertyMap>();
    // The key at time 0 holds the path of the first picture. After the retake the panel must show
    // the new file all the same, not the one in the key.
    path->SetProperty(picture, picture->GetPropertyById(picture->GetImagePathPropertyId()));
    const auto key = LitMake<CLitKCmdMoveKeys>(m_core->GetKeyframer());
    key->SetKeys(0, *path);
    key->Apply();
    // Without its shown state the view no longer brings up the plate. The retaken picture
    // therefore has no red in it, which tells it from the former one.
    m_view->ClearState(LIT_MODE_SHOWN);
    m_core->GetSelectionManager()->Select(picture);
    CLitUICommands(m_viewport.get(), m_core.get()).RefreshCaptures();
    constexpr QRect INSIDE{100, 80, 40, 40}; // where no handles are
    // The first round looks at the retake itself, the second at what Redo has made of it, and both
    // undo it once more.
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(FindPlate(Look().copy(INSIDE)).isValid());
        m_core->GetCommandManager()->Undo();
        EXPECT_TRUE(FindPlate(Look().copy(INSIDE)).isValid());
        m_core->GetCommandManager()->Redo();
    }
}

TEST_F(ViewPictureTest, WhoseViewIsGoneItTakesTheOneOfItsNameOrStaysAndSaysSo) {
    ASSERT_TRUE(CreateViewImagePanel(*m_viewport, {120, 100}, *m_view));
    // Looked up in each call, since reopening replaces the widgets.
    const auto getPicture = [&] { return dynamic_cast<Picture*>(GetScene().Get2dWidgets().at(0)); };
    // The prompts live for a single refresh, so the result holds the messages of that one alone.
    // An empty string means that nothing was said.
    const auto refresh = [&] {
        ScriptedPrompts prompts;
        m_core->GetSelectionManager()->Select(getPicture());
        CLitUICommands(m_viewport.get(), m_core.get()).RefreshCaptures();
        return prompts.texts.join('|');
    };
    const auto changeViews = [&](CLitView& view, bool isAdded) {
        const auto change = LitMake<CLitCmdChangeListViews>(&GetManager());
        isAdded ? change->AddView(&view) : change->RemoveView(&view);
        GetHistory().PushCommand(change);
    };
    SaveAndReopen();
    // The reference keeps the view alive after it is removed from the list, as make() still needs
    // its display name.
    LitRef<CLitView> former(getPicture()->FindView());
    ASSERT_TRUE(former);
    changeViews(*former, false);
    EXPECT_TRUE(refresh().contains(getPicture()->GetDisplayName()));
    EXPECT_FALSE(getPicture()->FindView());

    const auto make = [&] {
        const auto view =
            m_core->GetViewManager()->CaptureView(*m_viewport, former->GetDisplayName(), false);
        changeViews(*view, true);
        return view;
    };
    // Two views of the wanted name leave the choice open, so the refresh has to say so. Once the
    // second is removed a single match is left, and the picture takes it without a message, with a
    // new link and a new file.
    const LitRef<CLitView> first = make(), second = make();
    EXPECT_FALSE(refresh().isEmpty());
    changeViews(*second, false);
    const QString file = getPicture()->GetTexture(0)->GetImagePath();
    EXPECT_EQ(refresh(), "");
    EXPECT_EQ(getPicture()->FindView(), first.get());
    EXPECT_EQ(getPicture()->GetLink().m_strValue, "view://" + first->GetName());
    EXPECT_NE(getPicture()->GetTexture(0)->GetImagePath(), file);
    // One step takes back both the link and the file. The first view is still in the list under
    // the wanted name, but the picture doesn't find it by that name until it is refreshed.
    GetHistory().Undo();
    EXPECT_FALSE(getPicture()->FindView());
    EXPECT_EQ(getPicture()->GetTexture(0)->GetImagePath(), file);
}

TEST_F(ViewPictureTest, IsTakenAgainAsFineAsItsSizeOnPaperAsksFor) {
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    m_core->GetSelectionManager()->Select(picture);
    // A width of 150 mm gives 150 / 25.4 * 200 = 1181 pixels. By the same rule 20 mm would give
    // 157, so the 300 expected there are a lower limit for small pictures.
    for (const auto& [width, pixels] : {std::pair{150, 1181}, {20, 300}}) {
        // Its view keeps the former size.
        CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*m_view);
        const auto size = LitMake<Real>(u"Widget.Width");
        size->SetValue(float(width));
        picture->ChangeProperty(size, true);
        CLitUICommands(m_viewport.get(), m_core.get()).RefreshCaptures();
        EXPECT_EQ(QImage(picture->GetTexture(0)->GetImagePath()).width(), pixels);
    }
}

TEST_F(ViewPictureTest, ViewsThatHaveItShowItAsItWasTakenLast) {
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    m_core->GetSelectionManager()->Select(picture);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    LitValue<CLitViewProperties> settings;
    // The picture is selected at this point, and the view is created with the setting for
    // selections on.
    settings->SetSelection(1);
    const LitRef<CLitView> selected = m_core->GetViewManager()->CreateViewWithProperties(
        *settings, *m_viewport, "Picture", false);
    const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
    add->AddView(selected.get());
    add->Apply();
    m_view->ClearState(LIT_MODE_SHOWN);
    commands.RefreshCaptures();
    constexpr QRect INSIDE{100, 80, 40, 40}; // where no handles are
    // Looks at the new picture, the former one and the new one again. In the first pass one Undo
    // takes back the view and the next the retake. In the second pass the view is undone and
    // redone, and the further Redo brings the retake, which must therefore still be there although
    // a view was applied in between.
    for (const bool isNew : {true, false, true}) {
        commands.ApplyView(*selected);
        EXPECT_EQ(FindPlate(Look().copy(INSIDE)).isValid(), !isNew);
        m_core->GetCommandManager()->Undo();
        if (isNew) {
            m_core->GetCommandManager()->Undo();
        } else {
            m_core->GetCommandManager()->Redo(); // the view
            m_core->GetCommandManager()->Redo();
        }
    }
}

TEST_F(ViewPictureTest, TakenAgainAfterTheSheetWasTurnedItIsSqueezedNowhere) {
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    const auto expectProportions = [&](const char* when) {
        // The panel's width to height has to match that of its image within 0.01. The cast keeps
        // this from being a division of whole numbers, which would give 0 for an upright image.
        const CLitImage& image = *picture->GetShownTexture()->GetImage();
        const QRectF place = picture->GetScreenRect();
        EXPECT_NEAR(place.width() / place.height(), double(image.GetWidth()) / image.GetHeight(),
                    0.01)
            << when;
    };
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    // Read before the sheet is turned, because LitFitToSheet is given the size that the widgets
    // were placed for.
    const QSizeF former = paper.GetPaperSize();
    paper.SetLandscape(false);
    LitFitToSheet(*m_core, former);
    paper.RefreshAll();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.ApplyView(*m_view);
    // The view was captured before the picture existed, so the picture is made visible explicitly
    // before it is selected and retaken.
    GetManager().SetActorVisibilityMode(picture, LIT_MODE_SHOWN);
    m_core->GetSelectionManager()->Select(picture);
    commands.RefreshCaptures();
    // On the sheet of 200 by 300 the picture has to be upright as well. Place and image must then
    // agree in the animation too, and have to go back together on Undo, or one would be upright
    // and the other wide.
    EXPECT_LT(picture->GetScreenRect().width(), picture->GetScreenRect().height());
    expectProportions("in the shown view");
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    expectProportions("in the animation");
    m_core->GetCommandManager()->Undo();
    expectProportions("undone");
}

TEST_F(ViewPictureTest, SaysThatItCannotBeWrittenAndLeavesNothingBehind) {
    /// The window has to be itself again while the message is open.
    struct : ScriptedPrompts {
        platform::PromptAnswer ask(const platform::Prompt& prompt) override {
            EXPECT_FALSE(LitUnseen::IsOn());
            return ScriptedPrompts::ask(prompt);
        }
    } prompts;
    const SmallDisk disk(20);
    // Tries a full view with room for one undo step, then a view of the selection with room for
    // none. Both have to end with null, one message, an empty history and no widget. The texts are
    // cleared in each pass because prompts serves both.
    for (const bool restoresAll : {true, false}) {
        m_view->m_applied.m_bSelection = !restoresAll;
        ASSERT_EQ(m_view->IsFullView(), restoresAll);
        m_core->GetCommandManager()->SetUndoLimit(restoresAll ? 1 : 0);
        prompts.texts.clear();
        EXPECT_FALSE(CreateViewImagePanel(*m_viewport, {120, 100}, *m_view));
        EXPECT_EQ(prompts.texts.size(), 1u);
        EXPECT_FALSE(m_core->GetCommandManager()->CanUndo());
        EXPECT_TRUE(GetScene().Get2dWidgets().empty());
    }
}

TEST_F(ViewPictureTest, IsRetakenOnItsOwnPaperAndInsideItsFolder) {
    Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    const QDir folder = QFileInfo(picture->BuildFilePath()).dir();
    // A name with separators and parent folders in it must not lead the file out of the folder it
    // had before.
    picture->SetName("/../../outside");
    EXPECT_EQ(QFileInfo(picture->BuildFilePath()).dir(), folder);

    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    // Makes the sheet 200 by 200. The retaken picture must still be 393 by 262, in the 3 to 2 of
    // the sheet it was made on, and the present sheet must have its square size afterwards.
    paper.SetHeight(200);
    paper.RefreshAll();
    ASSERT_TRUE(picture->Update());
    EXPECT_EQ(QImage(picture->BuildFilePath()).size(), QSize(393, 262));
    EXPECT_EQ(paper.GetPaperSize(), QSizeF(200, 200));
    EXPECT_TRUE(picture->IsVisible());
}

TEST_F(ViewPictureTest, AViewOfSelectedObjectsShowsNothingElse) {
    const auto other = AddMesh("Other", -1, 0);
    m_view->m_applied.m_bSelection = true;
    const Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    ASSERT_TRUE(picture);
    // Scaled to one pixel for each millimetre of the sheet, so (140, 85) lies on the plate in the
    // middle and (50, 95) on the place of Other. The view narrows the picture down, while Other
    // stays visible in the window.
    const QImage file = QImage(picture->BuildFilePath()).scaled(300, 200);
    const auto isRed = [&file](int x, int y) { return FindPlate(file.copy(x, y, 5, 5)).isValid(); };
    EXPECT_TRUE(isRed(140, 85));
    EXPECT_FALSE(isRed(50, 95));
    EXPECT_TRUE(other->IsVisible());
}

TEST_F(ViewPictureTest, AViewThatRestoresOnlyPlacesHasACleanPicture) {
    // The plate has to be visible in the window as well. A view that doesn't restore visibility
    // can't bring it up, so the two files would differ otherwise.
    GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_SHOWN);
    QImage files[2];
    for (const bool isFull : {true, false}) {
        m_view->m_applied.m_bVisibility = isFull;
        const Picture* const picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
        ASSERT_TRUE(picture);
        files[isFull] = QImage(picture->BuildFilePath());
        // Takes the panel away again, so that the second picture is made from the same scene as
        // the first.
        GetHistory().Undo();
    }
    EXPECT_TRUE(FindPlate(files[true]).isValid());
    EXPECT_EQ(files[false], files[true]);
}

TEST_F(ViewPictureTest, InListsViewsShowTheWholeSheetWhateverIsZoomedTo) {
    GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_SHOWN);
    QRect places[2];
    for (const bool zoomed : {false, true}) {
        if (zoomed) m_viewport->SetZoom(3, true);
        ASSERT_TRUE(m_core->GetViewManager()->MakeThumbnail(*m_viewport, *m_view));
        places[zoomed] = FindPlate(m_view->GetThumbnail()->ToImage());
    }
    // Two empty boxes would be equal too, so the first one has to be valid. The last check makes
    // sure that the thumbnail has left the window's zoom of 3 alone.
    EXPECT_TRUE(places[0].isValid());
    EXPECT_EQ(places[1], places[0]);
    EXPECT_EQ(m_viewport->GetZoom(), 3);
}

TEST_F(ViewPictureTest, DeletingItTakesOnlyAViewOfItsOwnAlong) {
    // The reference keeps the picture alive when it is deleted from the scene, so that it can
    // still be asked for its view.
    const LitRef<Picture> picture = CreateViewImagePanel(*m_viewport, {120, 100}, *m_view);
    for (const bool linked : {true, false}) {
        picture->SetView(*m_view, linked);
        Delete(*picture);
        // The view isn't marked as one used by captures yet, so it has to stay, whether the
        // picture is linked to it or not.
        EXPECT_TRUE(picture->FindView()) << linked;
        m_core->GetCommandManager()->Undo();
    }

    // From here on the view goes with the last picture that uses it. The pasted copy shares it, so
    // deleting the copy leaves the view in place; deleting the original as well takes it along,
    // and Undo brings it back.
    m_view->m_bUsedByUpdatableCapture = true;
    GetSelections().Select(picture.get());
    ASSERT_TRUE(GetSelections().Copy() && GetSelections().Paste());
    auto* const copy = dynamic_cast<Picture*>(*GetSelected().begin());
    ASSERT_TRUE(copy && copy != picture.get());
    Delete(*copy);
    EXPECT_TRUE(picture->FindView());
    Delete(*picture);
    EXPECT_FALSE(picture->FindView());
    EXPECT_FALSE(picture->Update());
    m_core->GetCommandManager()->Undo();
    EXPECT_TRUE(picture->FindView());
}

TEST_F(ViewPictureTest, PicturesOfADocumentThatIsThereTwiceHaveTheirOwnViewsAndParts) {
    m_plate->SetName("Plate");
    m_plate->CaptureNeutralSet();
    ASSERT_TRUE(CreateViewImagePanel(*m_viewport, {120, 100}, *m_view));
    const auto lens =
        AddWidget<CLit2dWidgetImagePaperSpaceFromDigger, CLitDraw2dWidgetImagePaperSpace>();
    // The entry is the plate's name with a # after it. The loop below cuts that sign off with
    // chopped(1) before it looks the plate up.
    lens->m_lens.m_lockedActors = "Plate#";
    lens->CaptureNeutralSet();
    const QTemporaryDir folder;
    const QString unit = folder.filePath("unit.vrk"), outer = folder.filePath("outer.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, unit, {}));
    ASSERT_TRUE(platform::saveFile(
        outer, R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
               R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="a" IsInstanceOf="unit.vrk"/>)"
               R"(<CLitAssyGroup Ident="b" IsInstanceOf="unit.vrk"/></CLitAssyRoot></Server>)"
               R"(</DocumentVRK>)"));
    // The document is there twice in two ways: first as two groups of an outer document, then
    // opened and read in once more. Both times there are two plates, each with its own picture and
    // lens.
    for (const bool isMerged : {false, true}) {
        SCOPED_TRACE(isMerged);
        ShowDocument(isMerged ? unit : outer);
        if (isMerged) {
            m_core->GetIOManager()->OpenModel(unit);
            m_core->GetSceneManager()->UpdateScene();
        }
        // Pointers in sets show what is shared: if both pictures led to the same plate, shown
        // would have one entry. A lens that found a wrong plate or none would make locked differ
        // from shown.
        std::set<const CLitModifiable*> shown, locked;
        for (CLitActor* const widget : GetScene().Get2dWidgets()) {
            if (const auto* const picture = dynamic_cast<Picture*>(widget)) {
                ASSERT_TRUE(picture->FindView());
                for (const auto& part :
                     picture->FindView()->GetActorState(LIT_MODE_SHOWN, true).m_objects.GetAll())
                    if (part->GetDisplayName() == u"Plate") shown.insert(part.get());
            } else if (const auto* const own = dynamic_cast<LitCapturedLens*>(widget)) {
                locked.insert(m_core->GetObjGlobalServer()->FindModifiable(
                    own->m_lens.m_lockedActors.chopped(1)));
            }
        }
        EXPECT_EQ(shown.size(), 2u);
        EXPECT_EQ(locked, shown);
    }
}

TEST_F(ViewPictureTest, APictureOfADocumentWithinThisOneIsKeptWhenItIsTakenAgain) {
    ASSERT_TRUE(CreateViewImagePanel(*m_viewport, {120, 100}, *m_view));
    const QTemporaryDir folder;
    const QString outer = folder.filePath("outer.vrkXml"), saved = folder.filePath("saved.vrkXml");
    WriteOuterDocument(folder.path());
    ShowDocument(outer);
    const auto getPicture = [&] { return dynamic_cast<Picture*>(GetScene().Get2dWidgets().at(0)); };
    // The file's name without its folder, since a document that is opened again may have its files
    // elsewhere.
    const auto getFile = [&] {
        return QFileInfo(getPicture()->GetTexture(0)->GetImagePath()).fileName();
    };
    const QString former = getFile();
    GetSelections().Select(getPicture());
    CLitUICommands(m_viewport.get(), m_core.get()).RefreshCaptures();
    const QString retaken = getFile();
    EXPECT_NE(retaken, former);
    // The picture came with unit.vrk, but its new file was made in the outer document. Saving that
    // one has to take the new file along, or the reopened picture would have the former name.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, saved, {}));
    ShowDocument(saved);
    EXPECT_EQ(getFile(), retaken);
}

TEST_F(ViewPictureTest, PicturesAreMadeAndSavedAfterSomebodyHasEmptiedTheWorkFolder) {
    ASSERT_TRUE(CreateViewImagePanel(*m_viewport, {120, 100}, *m_view));
    const QTemporaryDir folder;
    const QString outer = folder.filePath("outer.vrkXml"), saved = folder.filePath("saved.vrk");
    WriteOuterDocument(folder.path());
    ShowDocument(outer);
    // Removes the folders of the open documents from the disk. After that, taking a new picture
    // and saving the document still have to work.
    for (const QString& unpacked : m_core->GetIOManager()->CopyPathList())
        ASSERT_TRUE(QDir(unpacked).removeRecursively());
    // The cast throws if the widget is no picture. The reference holds until the saved document is
    // shown in place of this one.
    const auto& former = dynamic_cast<Picture&>(*GetScene().Get2dWidgets().at(0));
    ASSERT_TRUE(CreateViewImagePanel(*m_viewport, {120, 100}, *former.FindView()));
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, saved, {}));
    ShowDocument(saved);
    ASSERT_EQ(GetScene().Get2dWidgets().size(), 2u);
    // Both pictures need their file on disk: the one that came with unit.vrk and the one made
    // after the folders were gone.
    for (CLitActor* const widget : GetScene().Get2dWidgets()) {
        const auto* const picture = dynamic_cast<Picture*>(widget);
        ASSERT_TRUE(picture && picture->GetTexture(0));
        EXPECT_TRUE(QFile::exists(picture->GetTexture(0)->GetImagePath()));
    }
}

} // namespace
