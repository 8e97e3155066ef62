/*
 * Tests the ground disc under a model: how it is fitted, what is saved, undone or captured in
 * views, how its handles are dragged, and what its reflections and shadows look like. Tests
 * usually add a block, take a photograph and then read the disc's place or single pixels, because
 * the fit is brought up to date by drawing. Those that need known light and size first fix the
 * ground at the origin, white and eight units wide. The shadow tests run twice, with and without
 * advanced hardware support.
 */
#include "engine/actors/ground/LitActorGround.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/images/LitImage.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/actors/StageFixture.h"
#include "tests/engine/viewport/EnlargedFrame.h"

namespace {

using namespace test;

class GroundTest : public StageFixture {
protected:
    void SetUp() override {
        // Set before the document exists, so that the document is made under it. The preferences
        // are a single shared object and outlast the test.
        CLitVornicPreferences::GetInstance().SetViewportRenderGroundGrid(true);
        StageFixture::SetUp();
        LitSetUpDocument(*m_core);
    }
    CLitActorGround& GetGround() { return *GetScene().GetEnvironmentActor(); }
    sglVec3f GetCenter() { return GetGround().GetDiscFrame().GetOrigin(); }
    float GetDiameter() { return GetGround().GetPlace().m_fDiameter; }

    /// White and even, eight units wide, at the origin whatever the model does.
    void MakePlainAndFixed() {
        // Fitting goes off first, so that the place and size set next aren't replaced when a model
        // is added or drawn. Each call is a step of its own in the history.
        ChangeValue<Flag>(GetGround(), u"Ground.Auto.Fit", false);
        ChangeValue<CLitPropLocation>(GetGround(), u"Ground.LocalLocation", CLitLocation());
        ChangeValue<Real>(GetGround(), u"Ground.Diameter", 8.0f);
        ChangeValue<Real>(GetGround(), u"Ground.FallOff", 100.0f);
        ChangeValue<Flag>(GetGround(), u"Ground.Grid.Show", false);
        ChangeValue<CLitPropPath>(GetGround(), u"Viewport.Rennder.GroundTexture", QString());
    }
};

TEST_F(GroundTest, FitsUnderTheModelAndFadesTowardsItsRim) {
    const QImage empty = Photograph();
    // The bare sky has no green, which is why green tells ground from sky in the checks that
    // follow.
    EXPECT_EQ(QColor(0, 0, 160), empty.pixelColor(100, 50));
    AddBlock({0, 0, 3}, {0.8f, 0.1f, 3.2f});
    Photograph();
    // Twice the longer horizontal side, 2 * 0.8, centered under the block at the height of its
    // underside.
    EXPECT_NEAR(1.6f, GetDiameter(), 1e-5);
    EXPECT_TRUE(IsNearPoint({0.4f, 0.05f, 3}, GetCenter()));
    EXPECT_LT(ColorAt({0.4f, 0.05f, 3}).green(), 100); // the model covers it
    EXPECT_GT(ColorAt({0.45f, 0.25f, 3}).green(), 200);
    // The radius is 0.8. This point is 0.53 from the center, where the disc is about half faded;
    // the one before is at 0.21 and still bright, and the one after, at 0.85, is beyond the rim.
    EXPECT_NEAR(120, ColorAt({0.45f, 0.58f, 3}).green(), 40);
    EXPECT_EQ(0, ColorAt({0.45f, 0.9f, 3}).green());

    m_viewport->GetNavigator()->SetVerticalMode(3); // -x is up
    Photograph();
    // With -x up, the lowest side of the block is the one with the greatest x, 0.8, and the center
    // is taken over y and z instead.
    EXPECT_TRUE(IsNearPoint({0.8f, 0.05f, 3.1f}, GetCenter()));
}

TEST_F(GroundTest, KeepsTheSizeOfTheModelWhenItIsNoLongerFittedWhileHidden) {
    GetManager().SetActorVisibilityMode(&GetGround(), LIT_MODE_HIDDEN);
    AddBlock({0, 0, 3}, {0.8f, 0.1f, 3.2f});
    Photograph();
    // Nothing has drawn the disc at this point, yet switching off must freeze the size that fits
    // the model and not some earlier one.
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Size", false);
    EXPECT_NEAR(1.6f, GetDiameter(), 1e-5);
}

TEST_F(GroundTest, LiesUnderThePartsHoweverLowTheirDimensionsReach) {
    const auto block = AddBlock({0, 0, 3}, {0.8f, 0.1f, 3.2f});
    // The dimension reaches down to z = 1, two units below the block. The disc stays at 3 because
    // only parts count for its height.
    Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Width",
        {Surveyor::Point(block.get(), {0, 0, 3}), Surveyor::Point(block.get(), {0.8f, 0, 3})},
        {0.4f, 0, 1});
    Photograph();
    EXPECT_TRUE(IsNearPoint({0.4f, 0.05f, 3}, GetCenter()));
}

TEST_F(GroundTest, IsWholeBeyondTheCamerasPlanesAndAbsentFromBelow) {
    AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f});
    MakePlainAndFixed();
    for (const bool perspective : {false, true}) {
        LookFrom({0, -8, 4}, 4);
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        // The two points read below are about 6.8 and 11.7 away from the eye, so one lies before
        // this range and the other behind it. The ground has to be drawn regardless of both
        // planes.
        m_viewport->GetCamera()->SetNearFar(8.5, 9.5);
        Photograph();
        EXPECT_EQ(QColor(Qt::white), ColorAt({0, -2.5f, 0})) << perspective;
        EXPECT_EQ(QColor(Qt::white), ColorAt({0, 3, 0})) << perspective;
        // Set back so that the next pass, and the look from below, start without perspective.
        m_viewport->GetCamera()->SetPerspectiveMode(false);
    }
    LookFrom({0, -8, -4}, 4);
    Photograph();
    EXPECT_EQ(0, ColorAt({0, -2, 0}).green());
}

TEST_F(GroundTest, ItsLinesDontMeetInABlackHorizon) {
    AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f});
    MakePlainAndFixed();
    ChangeValue<Real>(GetGround(), u"Ground.Diameter", 400.0f);
    ChangeValue<Flag>(GetGround(), u"Ground.Grid.Show", true);
    LookFrom({0, -8, 1}, 4);
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    const QImage picture = Photograph();
    // Averages whole rows, since a single dark line crossing a row is fine, while lines that run
    // together near the horizon darken all of it. The sky alone has a blue of 160.
    int darkest = 255;
    for (int y = 0; y < picture.height(); ++y) {
        int sum = 0;
        for (int x = 0; x < picture.width(); ++x)
            sum += picture.pixelColor(x, y).blue();
        darkest = std::min(darkest, sum / picture.width());
    }
    EXPECT_GT(darkest, 150);
}

TEST_F(GroundTest, IsBackInTheAnimationAfterAViewWithoutIt) {
    AddBlock({0, 0, 3}, {0.8f, 0.1f, 3.2f});
    GetManager().SetCameraSmoothTime(0);
    GetManager().SetActorVisibilityMode(&GetGround(), LIT_MODE_HIDDEN);
    // Captured while the ground is hidden. It is shown again before the view is applied, so hiding
    // it is the view's doing and the animation has something to return to.
    const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, "Bare", false);
    GetManager().GetViews().AddUnique(view);
    GetManager().SetActorVisibilityMode(&GetGround(), LIT_MODE_SHOWN);

    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    EXPECT_FALSE(GetGround().IsVisible());
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_TRUE(GetGround().IsVisible());
}

TEST_F(GroundTest, StaysHiddenInTheSavedDocument) {
    AddBlock({0, 0, 3}, {0.8f, 0.1f, 3.2f});
    // Hidden comes first, so the second pass also covers showing it again in a document that had
    // it hidden.
    for (const int mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(&GetGround(), mode);
        GetHistory().PushCommand(command);
        const LitRef<CLitVornic> opened = SaveAndOpen();
        EXPECT_EQ(opened->GetSceneManager()->GetEnvironmentActor()->IsVisible(),
                  mode == LIT_MODE_SHOWN);
    }
}

TEST_F(GroundTest, WhatIsNoLongerFittedIsSavedAsItLies) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    Photograph();
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Fit", false);
    ChangeValue<CLitPropUChar>(GetGround(), u"Viewport.Rennder.GroundAlpha", 77);
    const LitRef<CLitVornic> opened = SaveAndOpen();
    const CLitActorGround& twin = *opened->GetSceneManager()->GetEnvironmentActor();
    // Switching the fit off takes the switch for the height with it. The fitted place is what gets
    // saved: under the middle of the block, and 2 * 2 = 4 wide.
    EXPECT_FALSE(twin.GetSettings().GetGroundAutoHeight());
    EXPECT_TRUE(IsNearPoint({2.5f, 3, 1}, twin.GetDiscFrame().GetOrigin()));
    EXPECT_EQ(4, twin.GetPlace().m_fDiameter);
    EXPECT_EQ(77, ValueOf<CLitPropUChar>(twin, u"Viewport.Rennder.GroundAlpha"));
}

TEST_F(GroundTest, ItsFitIsNoChangeOfAView) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    GetManager().SetCameraSmoothTime(0);
    const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, "Block", false);
    GetManager().GetViews().AddUnique(view);
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    Photograph();
    {
        const LitEditsSettings settings;
        ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundGrid", false);
    }
    EXPECT_FALSE(LitFindUntakenChanges(*m_core, true));
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Size", false);
    EXPECT_TRUE(LitFindUntakenChanges(*m_core, true));
}

TEST_F(GroundTest, LiesInViewsAsItWasFittedWhenTheDocumentNoLongerFitsIt) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    GetManager().SetCameraSmoothTime(0);
    const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, "Block", false);
    GetManager().GetViews().AddUnique(view);
    Photograph();
    const auto show = [&] {
        CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
        Photograph();
    };
    // Six passes: three switches, each turned off once with the document showing and once with the
    // view applied. Undo and the return to the animation at the end give every pass the same
    // start.
    for (const QStringView key : {u"Ground.Auto.Size", u"Ground.Auto.Height", u"Ground.Auto.Fit"})
        for (const bool isShown : {false, true}) {
            SCOPED_TRACE(testing::Message() << key.toString().toStdString() << isShown);
            if (isShown) show();
            {
                const LitEditsSettings settings;
                ChangeValue<Flag>(GetGround(), key, false);
            }
            show();
            EXPECT_FALSE(ValueOf<Flag>(GetGround(), key));
            EXPECT_TRUE(IsNearPoint({2.5f, 3, 1}, GetCenter()));
            EXPECT_EQ(4, GetDiameter());
            // The view has to look as it did when captured, although the document's switch is off
            // by now, and that difference must not count as a change to it.
            EXPECT_FALSE(LitFindUntakenChanges(*m_core, true));
            GetHistory().Undo();
            m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            Photograph();
        }
}

TEST_F(GroundTest, StaysUnderTheModelAtAGivenHeightOnceAnotherAxisIsVertical) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    Photograph();
    // Lives until the end of the test, so it covers the pushed command too.
    const LitEditsSettings settings;
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Height", false);
    const auto axis = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
    axis->SetValue(0);
    const auto turn = LitMake<CLitKCmdChangePropertyMap>(m_core.get());
    turn->GetMap().SetProperty(m_viewport.get(), axis);
    GetHistory().PushCommand(turn);
    Photograph();
    // With x vertical, the underside of the block is x = 2, and the middle is taken over y and z:
    // 3 and 1.5. The undo below takes back the axis only and leaves the height switch off.
    EXPECT_TRUE(IsNearPoint({2, 3, 1.5f}, GetCenter()));
    GetHistory().Undo();
    Photograph();
    EXPECT_TRUE(IsNearPoint({2.5f, 3, 1}, GetCenter()));
}

TEST_F(GroundTest, UndoAndDocumentsBringEachAutomaticSwitchBackAsItWas) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    Photograph();
    // In the order fit, center, height, size, as in the expected vectors.
    const auto getSwitches = [](const CLitActorGround& ground) {
        const CLitGroundPropertySet& settings = ground.GetSettings();
        return std::vector{settings.GetGroundAutoFit(), settings.GetGroundAutoCenter(),
                           settings.GetGroundAutoHeight(), settings.GetGroundAutoSize()};
    };
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Center", false);
    // Turning the fit off clears the other three as well, so undo can't simply set them all: the
    // center was already off and has to stay off.
    const std::vector uncentered{true, false, true, true}, fixed(4, false);
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Fit", false);
    EXPECT_EQ(getSwitches(GetGround()), fixed);
    GetHistory().Undo();
    EXPECT_EQ(getSwitches(GetGround()), uncentered);
    GetHistory().Redo();
    EXPECT_EQ(getSwitches(GetGround()), fixed);
    GetHistory().Undo();

    // Opened while the preference says otherwise, so the result shows that the document's own
    // switches win. The preference is set back at once because it is shared with later tests.
    CLitVornicPreferences::GetInstance().SetGroundAutoFit(false);
    const LitRef<CLitVornic> opened = SaveAndOpen();
    CLitVornicPreferences::GetInstance().SetGroundAutoFit(true);
    EXPECT_EQ(getSwitches(*opened->GetSceneManager()->GetEnvironmentActor()), uncentered);
}

TEST_F(GroundTest, IsBackWhereItWasPutWhenAnAutomaticSwitchIsUndone) {
    AddBlock({2, 2, 1}, {3, 4, 2});
    const auto check = [this](const char* key) {
        SCOPED_TRACE(key);
        Photograph();
        const sglVec3f center = GetCenter();
        const float diameter = GetDiameter();
        // The check that the center has moved matters: without it, an undo that does nothing would
        // pass as well.
        ChangeValue<Flag>(GetGround(), QString(key), true);
        Photograph();
        EXPECT_FALSE(IsNearPoint(center, GetCenter()));
        GetHistory().Undo();
        Photograph();
        EXPECT_TRUE(IsNearPoint(center, GetCenter()));
        EXPECT_EQ(GetDiameter(), diameter);
    };
    MakePlainAndFixed();
    check("Ground.Auto.Fit");
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Fit", true);
    ChangeValue<Flag>(GetGround(), u"Ground.Auto.Height", false);
    ChangeValue<CLitPropLocation>(GetGround(), u"Ground.LocalLocation", CLitLocation());
    check("Ground.Auto.Height");
}

TEST_F(GroundTest, StaysWhereItIsWithoutAutoFitWhateverTheSwitchesBelowSay) {
    // Sets the one flag alone, unlike the property, which clears the other switches too. They
    // remain on here and must have no effect.
    GetGround().GetSettings().SetGroundAutoFit(false); // the document defaults' way
    AddBlock({2, 2, 1}, {3, 4, 2});
    const float diameter = GetDiameter();
    Photograph();
    EXPECT_TRUE(IsNearPoint({}, GetCenter()));
    EXPECT_EQ(GetDiameter(), diameter);
}

TEST_F(GroundTest, HeightOnGeometryTouchesTheLowestVertexAndIsUndone) {
    CLitFrame tilted = At(0, 0, 2);
    tilted.RotateAround({0, 0, 2}, {1, 0, 0}, 0.785398f);
    // Its box reaches lower than any of its corners.
    AddSolid(*m_core, {{0, -1, 1}, {1, 1, -1}, {0, 1, 1}}, tilted);
    Photograph();
    const float fitted = GetCenter().z;
    ChangeValue<CLitPropAction>(GetGround(), u"Viewport.Render.GroundButton", true);
    Photograph();
    EXPECT_NEAR(2, GetCenter().z, 1e-4);
    GetHistory().Undo();
    Photograph();
    // One undo brings back both the automatic height and the exact place, as the button changed
    // both in one step.
    EXPECT_TRUE(GetGround().GetSettings().GetGroundAutoHeight());
    EXPECT_EQ(fitted, GetCenter().z);
}

TEST_F(GroundTest, HandlesFollowThePointerAndOneUndoRestoresThePicture) {
    // A ground two units wide around the origin, with nothing over its handles.
    AddBlock({-0.5f, -0.5f, 0}, {-0.45f, -0.45f, 0.05f});
    AddBlock({0.45f, 0.45f, 0}, {0.5f, 0.5f, 0.05f});
    LookFrom({0, -6, 6}, 1.5f);
    const QImage before = Photograph();
    GetSelections().Select(&GetGround());
    // In turn: lifting by 0.4, sliding by 0.5 and 0.3, a quarter turn from the x to the y axis,
    // and sizing, where 0.3 more radius makes the diameter 2 + 0.6 = 2.6.
    const struct {
        sglVec3f m_from, m_to, m_center;
        float m_fDiameter;
        sglVec3f m_xAxis;
    } drags[] = {{{0, 0, 0.1f}, {0, 0, 0.5f}, {0, 0, 0.4f}, 2, {1, 0, 0}},
                 {{0.11f, 0, 0}, {0.61f, 0.3f, 0}, {0.5f, 0.3f, 0}, 2, {1, 0, 0}},
                 {{0.95f, 0, 0}, {0, 0.95f, 0}, {}, 2, {0, 1, 0}},
                 {{1.1f, 0, 0}, {1.4f, 0, 0}, {}, 2.6f, {1, 0, 0}}};
    for (const auto& drag : drags) {
        SCOPED_TRACE(testing::Message() << drag.m_from);
        Press(PixelOf(drag.m_from));
        MoveTo(PixelOf((drag.m_from + drag.m_to) / 2));
        MoveTo(PixelOf(drag.m_to));
        m_viewport->RedrawNow();
        // Taken while the button is still down, to prove that releasing it keeps what the drag
        // showed and adds no last jump.
        const LitGroundPlace dragged = GetGround().GetPlace();
        Release(PixelOf(drag.m_to));
        EXPECT_NE(before, Photograph());
        EXPECT_TRUE(dragged.m_frame.IsNearTol(GetGround().GetPlace().m_frame, 1e-5));
        EXPECT_TRUE(IsNearPoint(drag.m_center, GetCenter(), 0.04f));
        EXPECT_TRUE(IsNearPoint(drag.m_xAxis, GetGround().GetDiscFrame().GetXAxis(), 0.04f));
        EXPECT_NEAR(drag.m_fDiameter, GetDiameter(), 0.04f);
        GetHistory().Undo();
        EXPECT_EQ(before, Photograph());
        const CLitGroundPropertySet& settings = GetGround().GetSettings();
        // Dragging had to turn some of these off, and they must be back, or the ground would no
        // longer follow the model.
        EXPECT_TRUE(settings.GetGroundAutoCenter() && settings.GetGroundAutoHeight() &&
                    settings.GetGroundAutoSize());
    }
}

TEST_F(GroundTest, HandlesShowThroughPartsAndAreDraggedThere) {
    AddBlock({-0.5f, -0.5f, 0}, {0.5f, 0.5f, 0.5f});
    LookFrom({0, -6, 6}, 1.5f);
    Photograph();
    GetSelections().Select(&GetGround());
    // The handle at z = 0.1 is inside the block, which is 0.5 high, so it can only be grabbed if
    // parts don't get in its way. The drag lifts the disc by 0.4 - 0.1 = 0.3.
    Drag(PixelOf({0, 0, 0.1f}), PixelOf({0, 0, 0.4f}));
    EXPECT_NEAR(0.3f, GetCenter().z, 0.04f);
}

TEST_F(GroundTest, TheRimOfTheUnselectedGroundTurnsTheCamera) {
    AddBlock({-0.4f, -0.4f, 0}, {0.4f, 0.4f, 0.1f});
    const QImage before = Photograph();
    // Just inside the rim, since the block of 0.8 gives a radius of 0.8. With the ground selected,
    // a drag there would turn the disc.
    const sglVec3f grabbed{0.785f, 0, 0};
    const QPoint target = PixelOf({0, 0.785f, 0});
    Drag(PixelOf(grabbed), target);
    Photograph();
    // The point is projected again with the turned camera: the place that was grabbed has followed
    // the pointer to within two pixels.
    EXPECT_LE((PixelOf(grabbed) - target).manhattanLength(), 2);
    EXPECT_TRUE(GetSelected().empty());
    EXPECT_TRUE(IsNearPoint({1, 0, 0}, GetGround().GetDiscFrame().GetXAxis()));
    GetHistory().Undo();
    EXPECT_EQ(before, Photograph());
}

TEST_F(GroundTest, TheSkyBehindALowCameraBelongsToNobody) {
    AddBlock({-0.4f, -0.4f, 0}, {0.4f, 0.4f, 0.1f});
    MakePlainAndFixed();
    // Over the disc, and level: the lines of sight above the horizon meet the rim behind the eye.
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    // At a height of 0.25 and level, so the horizon is at half the height of the picture and the
    // rows tested are sky.
    m_viewport->GetCamera()->SetFrame({{2, 0, 0.25f}, {0, 1, 0}, {0, 0, 1}});
    m_viewport->RedrawNow();
    for (const bool selected : {false, true}) {
        // Beside the handle over the middle.
        if (selected) GetSelections().Select(&GetGround());
        for (int y = 0; y < m_viewport->GetSize().height() / 2; ++y)
            EXPECT_FALSE(GetSelections().PickAt(
                GetSelections().GetPickArea({m_viewport->GetSize().width() / 4, y})))
                << y;
    }
}

TEST_F(GroundTest, ADragOverTheHorizonKeepsTheLastSize) {
    AddBlock({-0.4f, -0.4f, 0}, {0.4f, 0.4f, 0.1f});
    MakePlainAndFixed();
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    m_viewport->GetCamera()->SetFrame({{2, 0, 1}, {0, 1, 0}, {0, 0, 1}});
    GetSelections().Select(&GetGround());
    Photograph();
    // Outside the rim: the point is about 4.49 from the center of a disc with radius 4, where the
    // handle for the size is.
    const QPoint arrow = PixelOf({-4.2f, 1.6f, 0});
    Press(arrow);
    // Eight pixels down is nearer to the eye, which makes the disc smaller and proves that the
    // drag has begun.
    MoveTo({arrow.x(), arrow.y() + 8});
    const float diameter = GetDiameter();
    EXPECT_LT(diameter, 7.9f);
    // Above the horizon the line of sight no longer meets the ground in front of the eye, so there
    // is no size to take from it. The last one stays, also on release.
    MoveTo({arrow.x(), 5});
    EXPECT_FLOAT_EQ(GetDiameter(), diameter);
    Release({arrow.x(), 5});
    EXPECT_FLOAT_EQ(GetDiameter(), diameter);
}

TEST_F(GroundTest, TheMirrorImageStandsAtTheMirroredPlaceAndIsCut) {
    AddBlock({-1, -0.2f, 0.6f}, {1, 0.2f, 1});
    MakePlainAndFixed();
    LookFrom({0, -8, 4}, 4);
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundReflect", true);
    // Compares red with green instead of asking for a color, because the image is mixed with the
    // white of the ground.
    const auto showsImage = [&](float x, float z) {
        const QColor color = ColorAt({x, -0.2f, z});
        return color.red() > color.green() + 30;
    };
    Photograph();
    EXPECT_TRUE(showsImage(0.6f, -0.8f) && showsImage(-0.6f, -0.8f));
    EXPECT_GT(ColorAt({0, 0, 0}).blue(), 200); // half the ground's white, half the sky
    // The mirrored block reaches from z = -1 to -0.6 and from x = -1 to 1. These three points are
    // above it, beside it and below it.
    EXPECT_FALSE(showsImage(0, 0) || showsImage(1.3f, -0.8f) || showsImage(0, -1.3f));
    const auto plane = AddPlane(*m_core, {}, {1, 0, 0});
    Photograph();
    // The plane takes away the half with negative x, and the mirror image has to lose the same
    // half.
    EXPECT_TRUE(showsImage(0.6f, -0.8f));
    EXPECT_FALSE(showsImage(-0.6f, -0.8f));

    // Looking at the cut, its cap is seen twice.
    ChangeValue<CLitPropColor>(*plane, u"CuttingPlane.Capping.Color", CLitColor(0, 160, 0));
    ChangeValue<CLitPropNumerical<std::uint32_t>>(*plane, u"CuttingPlane.Hatch", 0u);
    LookFrom({-8, 0, 4}, 4);
    Photograph();
    // Hatching is off, so the cap has its plain color at the height of the block. Its image at
    // -0.8 is only tinted by it.
    EXPECT_EQ(QColor(0, 160, 0), ColorAt({0, 0, 0.8f}));
    const QColor mirrored = ColorAt({0, 0, -0.8f});
    EXPECT_GT(mirrored.green(), mirrored.red() + 30);
}

TEST_F(GroundTest, ReflectsWhatIsAboveInThePictureAllAround) {
    AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f});
    MakePlainAndFixed();
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundReflect", true);
    const auto image = LitMake<CLitImage>();
    // One column of four pixels, two red and then two blue. The ground is expected to take its
    // tint from the blue half.
    const std::uint8_t pixels[] = {255, 0, 0, 255, 255, 0, 0, 255, 0, 0, 255, 255, 0, 0, 255, 255};
    image->CreateFromPixels(1, 4, 32, pixels);
    CLitRenderer& renderer = m_viewport->GetRenderer();
    renderer.SetBackgroundImage(image);
    renderer.m_background.m_nImageFillMode = 2;
    LookFrom({0, -8, 4}, 4);
    Photograph();
    const QColor ground = ColorAt({0, -2, 0});
    EXPECT_GT(ground.blue(), ground.red() + 30);
}

TEST_F(GroundTest, TilesShowTheGroundAndShadowOfOneLargeFrame) {
    AddBlock({-1, -0.2f, 0}, {1, 0.2f, 1});
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundShadows", true);
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundReflect", true);
    ChangeValue<Real>(GetGround(), u"Ground.Grid.Scale", 0.1f);
    ChangeValue<Real>(GetGround(), u"Ground.Grid.Alpha", 1.0f);
    LookFrom({3, -8, 4}, 3);
    // The reference: one frame drawn four times as large, against which the picture put together
    // from tiles is compared.
    const QImage whole = DrawEnlarged(*m_viewport, 4);
    const QImage window = Photograph();

    struct : LitIImageRegion {
        // Covers the whole window, so the capture of four times its width has the same size as the
        // reference.
        QRectF GetImageRect(const CLitViewport&) const override { return {0, 0, WIDTH, HEIGHT}; }
    } region;
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(4 * WIDTH);
    settings->SetHiResolutionAA(false);
    settings->SetHiResolutionBG(false);
    const QImage tiled =
        m_viewport
            ->CaptureImage({.m_pSettings = &*settings, .m_nBitsPerPixel = 24, .m_pRegion = &region})
            ->ToImage();
    ASSERT_EQ(whole.size(), tiled.size());
    EXPECT_LT(CountDifferentPixels(whole, tiled), 200);
    // The capture must leave the viewport as it was, so the window's picture is compared pixel for
    // pixel.
    EXPECT_EQ(window, Photograph());
}

/// The parameter says whether the context has frame buffers.
class GroundShadowTest : public GroundTest, public testing::WithParamInterface<bool> {
protected:
    void SetUp() override {
        // Set before the base class builds the stage, so that drawing starts out with it, and put
        // back after the stage is gone, because the preferences outlast the test.
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(GetParam());
        GroundTest::SetUp();
    }
    void TearDown() override {
        GroundTest::TearDown();
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(true);
    }
    /// For places on the x axis: lit, dark or in between.
    std::string ShadeAlong(std::initializer_list<float> places, float y = 0) {
        Photograph();
        std::string shades;
        for (const float x : places) {
            const int light = ColorAt({x, y, 0}).green();
            shades += light > 250 ? '.' : light < 140 ? '#' : '+';
        }
        return shades;
    }
};

TEST_P(GroundShadowTest, IsASoftDiscUnderABallAndFollowsIt) {
    // High enough to leave its shadow in sight.
    const auto part = AddSolid(*m_core, MakeBallCorners(1), At(0, 0, 3));
    AddBlock({3, 3, -2}, {3.1f, 3.1f, -1});
    MakePlainAndFixed();
    LookFrom({0, -8, 6}, 3);
    EXPECT_EQ("...", ShadeAlong({-1, 0, 1}));
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundShadows", true);
    // The ball has radius 1 and the light falls straight down: dark at 0.6 from the middle, half
    // dark at 1 and lit at 1.4. On the row y = 0.7 below, x = 1.1 is 1.3 from the middle and so
    // lit.
    EXPECT_EQ(".+##+.", ShadeAlong({-1.4f, -1, -0.6f, 0.6f, 1, 1.4f}));
    EXPECT_EQ(".#.", ShadeAlong({-1.1f, 0, 1.1f}, 0.7f));

    GetManager().SetCameraSmoothTime(0);
    const LitRef<CLitView> atRest =
        m_core->GetViewManager()->CaptureView(*m_viewport, "Rest", false);
    CLitLocation moved = part->GetLocalLocation();
    moved.Translate({1, 0, 0});
    ChangeValue<CLitPropLocation>(*part, u"Actor.Location", moved);
    // Now centered at x = 1, so 0.5 and 1.5 are within half a unit of the middle and -0.5 is
    // outside.
    EXPECT_EQ(".##", ShadeAlong({-0.5f, 0.5f, 1.5f}));
    AddPlane(*m_core, {1, 0, 3}, {1, 0, 0});
    // The plane leaves the half beyond x = 1, and what is cut away throws no shadow.
    EXPECT_EQ("..#", ShadeAlong({-0.5f, 0.5f, 1.5f}));
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    EXPECT_EQ("...", ShadeAlong({-0.5f, 0.5f, 1.5f}));
    // Which doesn't know the plane.
    GetManager().ApplyView(atRest);
    // The view brings back the ball's first place and its visibility as well, so the shadow is
    // around 0 again, and 1.5 is lit.
    EXPECT_EQ("##.", ShadeAlong({-0.5f, 0.5f, 1.5f}));
}

TEST_P(GroundShadowTest, IsSeenAlsoUnderWhatIsSmallInAWideScene) {
    AddSolid(*m_core, MakeBallCorners(1), At(0, 0, 3));
    // Stretches the scene to about 102 units, of which the ball takes 2. Its shadow has to stay
    // sharp enough to be found all the same.
    AddBlock({100, 3, -2}, {101, 3.1f, -1});
    MakePlainAndFixed();
    LookFrom({0, -8, 6}, 3);
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundShadows", true);
    EXPECT_EQ(".#.", ShadeAlong({-2.5f, 0, 2.5f}));
}

TEST_P(GroundShadowTest, LiesUnderThePartWhateverItsHeight) {
    AddBlock({-1, -1, 1}, {1, 1, 1.95f}); // an odd number of pixels
    MakePlainAndFixed();
    LookFrom({0, -8, 4}, 3);
    ChangeValue<Flag>(GetGround(), u"Viewport.Render.GroundShadows", true);
    for (const float y : {-0.5f, 0.0f, 0.5f})
        EXPECT_EQ(".###.", ShadeAlong({-1.6f, -0.4f, 0, 0.4f, 1.6f}, y)) << y;
}

// Runs each shadow test with false and with true, so both ways of drawing must meet the same
// expectations.
INSTANTIATE_TEST_SUITE_P(FrameBuffers, GroundShadowTest, testing::Bool());

} // namespace
