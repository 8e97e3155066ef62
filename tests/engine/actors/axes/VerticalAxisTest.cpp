/*
 * Checks where the navigator gets its vertical axis from: the document's setting, a coordinate
 * system or a stored view. Each test starts with Y up and a look from a corner, then makes changes
 * by commands or double-clicks and compares the navigator's mode, its view, or the axis as the
 * camera sees it. Many tests run a table of changes on one document with one undo history, so the
 * order of the entries matters, and some passes have to undo their own steps before the next
 * begins. A picture counts as upright when the axis, in the camera's local frame, has an x near 0
 * and a positive y.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "tests/engine/actors/axes/SystemFixture.h"

namespace {

/// What a coordinate system says about the vertical axis.
class VerticalAxisTest : public SystemFixture {
protected:
    // X_UP is 0 and Y_UP is 1. The same numbers are written to the property and read back by
    // GetAxis. OF_SYSTEM is what GetAxis gives while a system supplies the axis; the tests reach
    // it by double-clicks, stored views and undo, not by choosing it.
    enum Axis : std::uint32_t { X_UP, Y_UP, Z_UP = 2, Z_DOWN = 5, OF_SYSTEM = 6 };
    void SetUp() override {
        SystemFixture::SetUp();
        // The tests compare views right after a command, so the camera must not take time to get
        // there.
        GetManager().SetCameraSmoothTime(0);
        // This is a step in the history, too, so a test that undoes more than it did would take
        // back the Y axis that it relies on.
        Choose(u"Navigator.Camera.Vertical", Y_UP);
        LookFromCorner(*m_viewport->GetNavigator());
    }
    // 0 gives up the active system and 1 is the first in the list, so numbers are one higher than
    // an index into the systems.
    void ChooseSystem(std::uint32_t number) { Choose(u"Quotation.Coordonnee.ListCS", number); }
    // The angle is a property of the system and not of the viewport, so Choose can't set it. It is
    // one undoable step all the same.
    void Turn(CLitCS& system) {
        const auto angle = LitMake<Real>(u"CoordinateSystem.RotateMu");
        angle->SetValue(0.5f);
        const auto turn = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        turn->GetMap().SetProperty(&system, angle);
        GetHistory().PushCommand(turn);
    }
    /// Beside a block.
    LitRef<CLitCS> AddLeaningSystem() {
        AddBlock({-1, -1, -1}, {1, 1, 1}, {255, 0, 0});
        const auto system = AddActor<CLitCS, CLitDrawCS>();
        // The vectors after the origin are the x and y axes. Their cross product, {0, 1, 0} x {-1,
        // 0, 1} = {1, 0, 1}, is the z axis, which a double-click makes the vertical one. It lies
        // halfway between X and Z, so no fixed axis gives the same picture.
        system->SetLocalFrame({{}, {0, 1, 0}, {-1, 0, 1}});
        system->CaptureNeutralSet();
        GetScene().GetSceneRoot();
        return system;
    }
    // The key takes the value that the camera has at the time of the call, so the camera must be
    // placed first. Each call makes a track with a key map of its own that holds this one key.
    void AddKey(std::int32_t time = 0, std::int32_t anchor = CLitCameraActor::LIT_EYE) {
        CLitCameraActor& camera = *GetManager().GetCameraActor();
        const std::int32_t id = CLitPropAnchor::GetIDOf(anchor);
        const auto track = LitMake<CLitTrack>(camera.FindModifier(id, true));
        track->SetKeyMap(LitMake<CLitKeyMap>());
        track->GetKeyMap()->AddKeyValue(time, camera.GetPropertyById(id));
        m_core->GetKeyframer()->AddTracks({track});
    }
    void TurnAway() {
        // The move lasts until the end of the method and so encloses the change of direction.
        const CLitNavigator::Move move(*m_viewport->GetNavigator());
        m_viewport->GetNavigator()->LookAlong({1, 0, 0}, 1);
    }
    /// At rest it is where it is now.
    void MoveCameraLater() {
        CLitCameraActor& camera = *GetManager().GetCameraActor();
        camera.CaptureFromViewport();
        // The order counts: the neutral set has to take the camera before the turn, and the key at
        // 10 after it. Otherwise both times would show the same picture, and the tests that
        // compare them would prove nothing.
        camera.CaptureNeutralSet();
        TurnAway();
        camera.CaptureFromViewport();
        AddKey(10);
    }
    /// The vertical axis in the picture that the document opens with, which may be that of its
    /// first view.
    sglVec3f OpenAndSeeAxis(bool isInView = false) {
        // The document is saved and then read into a second one, so the result depends on what was
        // stored and not on what the fixture's viewport shows. Each call writes to the same path
        // again.
        const QString path = m_folder.filePath("upright.vrk");
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> opened = MakeDocument();
        const auto viewport = LitMake<CLitViewport>();
        // The viewport has to be there before the model is opened, since it is the picture after
        // opening that is asked for.
        opened->GetViewportManager()->AddViewport(viewport.get());
        opened->GetIOManager()->OpenModel(path);
        opened->GetSceneManager()->UpdateScene();
        if (isInView) opened->GetSceneManager()->ApplyStartView({});
        // In the camera's frame x points to the right and y upwards in the picture. An axis that
        // is upright there, but tilted towards the viewer, might give {0, 0.8, 0.6}: x is 0 and y
        // is positive.
        const sglVec3f seen = viewport->GetCamera()->GetFrame().VectorToLocal(
            viewport->GetNavigator()->GetVerticalAxisVector());
        opened->GetViewportManager()->RemoveViewport(viewport.get());
        return seen;
    }
    std::uint32_t GetAxis() const { return m_viewport->GetNavigator()->GetVerticalMode(); }
};

// However the view got lost in between, a double-click has to give the same view again, and undo
// has to bring back the view, the active system and the mode together.
TEST_F(VerticalAxisTest, TurnsTheViewWithEachDoubleClickOnASystem) {
    const CLitNavigator& navigator = *m_viewport->GetNavigator();
    const auto system = AddActor<CLitCS, CLitDrawCS>(), other = AddActor<CLitCS, CLitDrawCS>();
    DoubleClick(*system);
    const CLitNavigator::View turned = navigator.GetView();
    // The system is given up first, so the neutral set and the key at time 0 hold a camera that no
    // system gives an axis to.
    const auto animateCamera = [&] {
        ChooseSystem(0);
        GetManager().GetCameraActor()->CaptureNeutralSet();
        AddKey();
    };
    // What happens before the next double-click: nothing, the system is given up, another one
    // takes over, or the camera gets a key. The entries run in this order on one history, and each
    // pass ends with the first system active again.
    const std::function<void()> betweens[] = {[] {}, [&] { ChooseSystem(0); },
                                              [&] { DoubleClick(*other); }, animateCamera};
    for (const auto& between : betweens) {
        SCOPED_TRACE(&between - betweens);
        between();
        TurnAway();
        // Taken after the change and the turn, right before the double-click, because that is the
        // state that a single Undo has to restore.
        const CLitNavigator::View before = navigator.GetView();
        const CLitObject* const former = GetScene().GetActiveCSObject();
        const std::uint32_t axis = GetAxis();
        DoubleClick(*system);
        EXPECT_TRUE(navigator.GetView().LooksLike(turned));
        GetHistory().Undo();
        EXPECT_TRUE(navigator.GetView().LooksLike(before));
        EXPECT_EQ(GetScene().GetActiveCSObject(), former);
        EXPECT_EQ(GetAxis(), axis);
        GetHistory().Redo();
        EXPECT_TRUE(navigator.GetView().LooksLike(turned));
        EXPECT_EQ(GetAxis(), OF_SYSTEM);
    }
    // A fixed axis chosen while the system supplies it replaces the system's axis. One Undo then
    // has to return to the view that the double-click gave.
    Choose(u"Navigator.Camera.Vertical", X_UP);
    const CLitNavigator::View chosen = navigator.GetView();
    GetHistory().Undo();
    EXPECT_TRUE(navigator.GetView().LooksLike(turned));
    GetHistory().Redo();
    EXPECT_TRUE(navigator.GetView().LooksLike(chosen));
}

TEST_F(VerticalAxisTest, IsNoEditWhenOnlyTheViewTurnsBackToIt) {
    const auto system = AddSystem();
    DoubleClick(*system);
    GetHistory().SetSaved();
    // An undone step leaves something to redo. Had the second double-click pushed a command, this
    // redo would be lost and the document would count as modified.
    Choose(u"Viewport.Render.Lighting.Mode", 2);
    GetHistory().Undo();
    TurnAway();
    // The system already supplies the axis, so there is just the view left to turn.
    DoubleClick(*system);
    EXPECT_TRUE(GetHistory().CanRedo());
    EXPECT_FALSE(GetHistory().IsModified());
}

TEST_F(VerticalAxisTest, StaysWhenASystemIsChosenForItsCoordinates) {
    const CLitNavigator& navigator = *m_viewport->GetNavigator();
    const auto system = AddActor<CLitCS, CLitDrawCS>();
    DoubleClick(*system);
    TurnAway();
    const CLitNavigator::View view = navigator.GetView();
    // Without the system the axis falls back to the document's setting, which is the Y axis from
    // SetUp.
    ChooseSystem(0);
    EXPECT_EQ(GetAxis(), Y_UP);
    // Choosing from the list makes the system active but leaves the vertical axis alone. Just a
    // double-click takes both.
    ChooseSystem(1);
    EXPECT_EQ(GetScene().GetActiveCSObject(), system.get());
    EXPECT_EQ(GetAxis(), Y_UP);
    GetHistory().Undo();
    EXPECT_EQ(GetAxis(), Y_UP);
    // The first Undo took back the choice of system 1, and this one takes back the giving up. The
    // view to expect is the one after TurnAway, not the one that the double-click gave.
    GetHistory().Undo();
    EXPECT_EQ(GetAxis(), OF_SYSTEM);
    EXPECT_TRUE(navigator.GetView().LooksLike(view));
}

TEST_F(VerticalAxisTest, IsTheDocumentsBesideAViewThatHasLostTheSystemItHadItFrom) {
    const auto system = AddActor<CLitCS, CLitDrawCS>();
    DoubleClick(*system);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Measured", false));
    // Chosen outside the view, so the document has Z_DOWN from here on while the stored view still
    // has the axis of the system.
    Choose(u"Navigator.Camera.Vertical", Z_DOWN);
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    EXPECT_EQ(GetAxis(), OF_SYSTEM);
    ChooseSystem(0);
    // The view keeps the direction that it had from the system. That one was never turned, so its
    // z axis is Z, and the mode becomes Z_UP and not the document's Z_DOWN.
    EXPECT_EQ(GetAxis(), Z_UP);
    m_core->ReturnToAnimation();
    EXPECT_EQ(GetAxis(), Z_DOWN);
}

TEST_F(VerticalAxisTest, IsTheDocumentsOnceTheSystemIsGivenUpThatItHadBesideAView) {
    const auto system = AddSystem();
    // Captured before the double-click, so this view has the Y axis, and the system belongs to the
    // animation alone.
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Lying", false));
    DoubleClick(*system);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.GoToView(0);
    // Made while the view is shown, so this must not reach the animation. There the system still
    // supplies the axis, and giving it up leads back to Y_UP and not to Z_DOWN.
    Choose(u"Navigator.Camera.Vertical", Z_DOWN);
    m_core->ReturnToAnimation();
    EXPECT_EQ(GetAxis(), OF_SYSTEM);
    ChooseSystem(0);
    EXPECT_EQ(GetAxis(), Y_UP);
}

TEST_F(VerticalAxisTest, StaysInViewsThatHadItFromASystemSinceGivenUp) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const CLitNavigator& navigator = *m_viewport->GetNavigator();
    // The two ways to lose a system: it is no longer chosen, or it is deleted. Both must leave the
    // stored view as it was.
    const std::function<void(CLitCS&)> changes[] = {
        [&](CLitCS&) { ChooseSystem(0); },
        [&](CLitCS& system) { commands.DeleteActors({&system}); }};
    // Index of the view that the pass adds. The views are kept, so it may go up only after the
    // last GoToView of the pass.
    int number = 0;
    // The second one is tilted.
    for (const sglVec3f& y : {sglVec3f{0, 0, 1}, sglVec3f{0.5f, 0, 1}})
        for (const auto& change : changes)
            for (const bool isShown : {false, true}) {
                SCOPED_TRACE(number);
                const auto system = AddActor<CLitCS, CLitDrawCS>();
                // With x = {0, 1, 0} the z axis is x cross y: {1, 0, 0} for y = {0, 0, 1}, and {1,
                // 0, -0.5} for y = {0.5, 0, 1}. The first is X itself and the second is nearest to
                // X, which is why X_UP is expected for both.
                system->SetLocalFrame({{}, {0, 1, 0}, y});
                system->CaptureNeutralSet();
                GetScene().GetSceneRoot();
                DoubleClick(*system);
                GetManager().GetViews().AddUnique(m_core->GetViewManager()->CaptureView(
                    *m_viewport, QString("Measured %1").arg(number), false));
                const CLitNavigator::View view = navigator.GetView();
                if (isShown) commands.GoToView(number);
                change(*system);
                if (isShown) {
                    // The shown view goes from the system to the fixed mode nearest to its axis,
                    // and its picture stays as it is.
                    EXPECT_EQ(GetAxis(), X_UP);
                    GetHistory().Undo();
                    EXPECT_EQ(GetAxis(), OF_SYSTEM);
                    GetHistory().Redo();
                    EXPECT_EQ(GetAxis(), X_UP);
                    EXPECT_TRUE(navigator.GetView().LooksLike(view));
                    m_core->ReturnToAnimation();
                }
                // The animation had its axis from the system as well, but it falls back to the
                // document's setting where the view keeps X_UP.
                EXPECT_EQ(GetAxis(), Y_UP);
                commands.GoToView(number++);
                EXPECT_EQ(GetAxis(), X_UP);
                EXPECT_TRUE(navigator.GetView().LooksLike(view));
                m_core->ReturnToAnimation();
                EXPECT_EQ(GetAxis(), Y_UP);
            }
}

TEST_F(VerticalAxisTest, StaysInViewsWhateverBecomesOfTheTiltedSystemTheyHadItFrom) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const CLitNavigator& navigator = *m_viewport->GetNavigator();
    const auto add = [this](const sglVec3f& x, const sglVec3f& y) {
        const auto system = AddActor<CLitCS, CLitDrawCS>();
        system->SetLocalFrame({{}, x, y});
        system->CaptureNeutralSet();
        GetScene().GetSceneRoot();
        return system;
    };
    // The z axes are {1, 0, -0.5} and {-0.3, -0.4, 1}. Neither is a fixed axis, so a view that was
    // merely set to the nearest mode would be found out by the comparison of the vectors.
    const auto system = add({0, 1, 0}, {0.5f, 0, 1}), other = add({1, 0, 0.3f}, {0, 1, 0.4f});
    DoubleClick(*system);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Leaning", false));
    // Both are taken right when the view is captured and are what each later GoToView has to show.
    const CLitNavigator::View view = navigator.GetView();
    const sglVec3f vertical = navigator.GetVerticalAxisVector();
    // The double-click has to stay first, because the check below leaves out the first entry by
    // its address.
    const std::function<void()> changes[] = {
        [&] { DoubleClick(*other); }, [&] { ChooseSystem(2); }, [&] { ChooseSystem(0); },
        [&] { commands.DeleteActors({system.get()}); }, [&] { Turn(*system); }};
    for (const auto& change : changes)
        for (const bool isShown : {false, true}) {
            SCOPED_TRACE(std::to_string(&change - changes) + (isShown ? " shown" : ""));
            if (isShown) commands.GoToView(0);
            change();
            // Kept to compare with after Redo, as the result differs from change to change and has
            // no fixed value to expect.
            const CLitNavigator::View changed = navigator.GetView();
            const sglVec3f now = navigator.GetVerticalAxisVector();
            // A double-click turns the shown view, too, as long as nobody updates it.
            if (isShown && &change != changes) {
                EXPECT_TRUE(navigator.GetView().LooksLike(view));
                EXPECT_TRUE(IsNearPoint(vertical, now));
            }
            GetHistory().Undo();
            EXPECT_TRUE(navigator.GetView().LooksLike(view));
            EXPECT_TRUE(IsNearPoint(vertical, navigator.GetVerticalAxisVector()));
            GetHistory().Redo();
            EXPECT_TRUE(navigator.GetView().LooksLike(changed));
            EXPECT_TRUE(IsNearPoint(now, navigator.GetVerticalAxisVector()));
            commands.GoToView(0);
            EXPECT_TRUE(navigator.GetView().LooksLike(view));
            EXPECT_TRUE(IsNearPoint(vertical, navigator.GetVerticalAxisVector()));
            // Takes back the whole pass, so that the next change finds the system in place again.
            // The steps are the change and the GoToView after it, which makes 2, and 3 if the view
            // was already shown before the change.
            for (int step = isShown ? 3 : 2; step > 0; --step)
                GetHistory().Undo();
        }
}

TEST_F(VerticalAxisTest, LeavesAPictureThatIsUprightOnceTheSystemIsGivenUp) {
    const auto system = AddSystem();
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    DoubleClick(*system);
    // The camera looks from {3, 2, 5} to the origin with Y as its upward direction, although the
    // system's z axis is the vertical one. The picture is thus already upright for the Y axis that
    // comes back, and nothing needs to turn.
    navigator.OrientCamera({3, 2, 5}, {-3, -2, -5}, {0, 1, 0}, 0);
    const CLitNavigator::View view = navigator.GetView();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const std::function<void()> ends[] = {[&] { ChooseSystem(0); },
                                          [&] { commands.DeleteActors({system.get()}); }};
    for (const auto& end : ends) {
        end();
        EXPECT_TRUE(navigator.GetView().LooksLike(view));
        // The system has to be back for the next entry, which deletes it.
        GetHistory().Undo();
        EXPECT_TRUE(navigator.GetView().LooksLike(view));
    }
}

TEST_F(VerticalAxisTest, TurnsBackWithADeletedSystemHoweverSteeplyOneLooksDown) {
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    const auto system = AddSystem();
    DoubleClick(*system);
    for (const sglVec3f& way : {sglVec3f{1, 0, -1.7f}, {0, 1, -1.7f}, {-1, 2, -5}, {3, 1, -1}}) {
        SCOPED_TRACE(way.y);
        // The eye is at -5 times the direction, so the camera looks through the origin from any of
        // these sides.
        navigator.OrientCameraDirection(way * -5, way, 0);
        const CLitNavigator::View view = navigator.GetView();
        // A camera looks along its negative z axis, so this component tells how steeply it looks
        // down. For {1, 0, -1.7} it is 1.7 / 1.97, or about 0.86. Once the system is deleted Y is
        // vertical again, and the same value has to turn up in y.
        const float steepness = m_viewport->GetCamera()->GetFrame().GetZAxis().z;
        CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({system.get()});
        const CLitNavigator::View turned = navigator.GetView();
        EXPECT_NEAR(m_viewport->GetCamera()->GetFrame().GetZAxis().y, steepness, 1e-5);
        GetHistory().Undo();
        EXPECT_TRUE(navigator.GetView().LooksLike(view));
        GetHistory().Redo();
        EXPECT_TRUE(navigator.GetView().LooksLike(turned));
        // Brings the system back, since the next pass deletes it again.
        GetHistory().Undo();
    }
}

TEST_F(VerticalAxisTest, StaysInTheAnimationWhenAViewTakesASystemThatWasGivenUpThere) {
    const auto system = AddSystem();
    // Captured before the system is used, so the view has the Y axis of the setting.
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Lying", false));
    DoubleClick(*system);
    ChooseSystem(0);
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    // Now the view alone takes the system. The animation gave it up before, so it must still have
    // Y after the return.
    DoubleClick(*system);
    EXPECT_EQ(GetAxis(), OF_SYSTEM);
    m_core->ReturnToAnimation();
    EXPECT_EQ(GetAxis(), Y_UP);
}

TEST_F(VerticalAxisTest, TurnsTheViewThatADocumentOpensWithAlsoWhenThatHasAxesOfItsOwn) {
    AddBlock({-1, -1, -1}, {1, 1, 1}, {255, 0, 0});
    const auto system = AddActor<CLitCS, CLitDrawCS>(), other = AddActor<CLitCS, CLitDrawCS>();
    // The two z axes are {1, 0, 1} and {-0.3, -0.4, 1}, so a picture turned for one of them, or
    // for Y, is not upright for the other.
    system->SetLocalFrame({{}, {0, 1, 0}, {-1, 0, 1}});
    other->SetLocalFrame({{}, {1, 0, 0.3f}, {0, 1, 0.4f}});
    for (const auto& each : {system, other})
        each->CaptureNeutralSet();
    GetScene().GetSceneRoot();
    // The camera at rest gets a direction of its own before any system is used, so the opened
    // document can't be upright just because it kept the view from the corner.
    TurnAway();
    GetManager().GetCameraActor()->CaptureFromViewport();
    GetManager().GetCameraActor()->CaptureNeutralSet();
    DoubleClick(*system);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Leaning", false));
    // The document is back to Y while its view keeps the leaning axis, so the two openings below
    // have to differ in their axes.
    ChooseSystem(0);
    // Opens the document twice, as it starts and in its first view. Each picture is checked
    // against the axis that its own navigator reports.
    const auto expectUpright = [this] {
        for (const bool isInView : {false, true}) {
            const sglVec3f seen = OpenAndSeeAxis(isInView);
            EXPECT_NEAR(seen.x, 0, 1e-3) << isInView;
            EXPECT_GT(seen.y, 0) << isInView;
        }
    };
    expectUpright();
    // The double-click and the choice below are made from the start view, so the same checks cover
    // changes that begin there.
    GetScene().ApplyStartView({});
    DoubleClick(*other);
    expectUpright();
    ChooseSystem(0);
    expectUpright();
}

TEST_F(VerticalAxisTest, TurnsThePreparedViewsThatGetItFromTheDocumentsSettings) {
    // The view is captured from a viewport at its neutral settings, so it has no axis of its own
    // and follows the document's.
    m_viewport->CaptureNeutralSet();
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Prepared", false));
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const auto marker = LitMake<CLitMarker>(0, "Start");
    m_core->GetKeyframer()->AddMarker(marker);
    for (const bool isShown : {false, true})
        for (const Axis axis : {Z_UP, Z_DOWN, Y_UP}) {
            SCOPED_TRACE(axis);
            CLitView& view = *GetManager().GetViews()[0];
            // The view and the marker get a picture anew in each pass, as the choice before has
            // dropped the former one.
            view.SetThumbnail(LitMake<CLitBufferColor>(QSize(1, 1)), false);
            marker->SetThumbnail(view.GetThumbnail());
            {
                // As long as this object lives, the choice is one for the document's settings and
                // not for the shown view alone. The block ends its life before the view is
                // checked.
                const LitEditsSettings settings;
                Choose(u"Navigator.Camera.Vertical", axis);
            }
            EXPECT_FALSE(view.GetThumbnail()) << "It shows the former axis";
            EXPECT_FALSE(marker->GetThumbnail()) << "So does this one";
            commands.GoToView(0);
            EXPECT_EQ(GetAxis(), axis);
            const sglVec3f seen = m_viewport->GetCamera()->GetFrame().VectorToLocal(
                m_viewport->GetNavigator()->GetVerticalAxisVector());
            EXPECT_NEAR(seen.x, 0, 1e-3);
            EXPECT_GT(seen.y, 0);
            // In the second round the view stays open, so the next axis is chosen while it is
            // shown.
            if (!isShown) m_core->ReturnToAnimation();
        }
}

TEST_F(VerticalAxisTest, ShowsAsMuchInPreparedViewsAndTheSameOnceItIsBack) {
    const auto part = AddBlock({-10, -1, -1}, {10, 1, 1}, {255, 0, 0});
    // Beside the picture, and hidden.
    AddBlock({100, 0, 0}, {101, 1, 1}, {255, 0, 0});
    // This block is 60 long and the visible part 20. A view fitted to the hidden one as well would
    // show the part much too small.
    const auto hidden = AddBlock({-1, -30, -1}, {1, 30, 1}, {255, 0, 0});
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    GetScene().GetSceneRoot();
    Choose(u"Navigator.Camera.Vertical", Z_UP);
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    // How far the part reaches from the middle of the picture to its edge, by its outermost
    // corner: 1 touches the edge, and more is cut off. For example, a parallel view with a corner
    // at x = 10 and a window to 12 on the right gives 10 / 12, or 0.83.
    const auto getFilled = [&] {
        const CLitCamera& camera = *m_viewport->GetCamera();
        const sglWindow& window = camera.GetFrustum();
        std::vector<sglVec3f> corners;
        part->GetWorldBound().GetCorners(corners);
        double filled = 0;
        for (const sglVec3f& corner : corners) {
            const sglVec3f seen = camera.GetFrame().PointToLocal(corner);
            // In perspective the corner is scaled to the near plane, where the window is measured.
            // The camera looks along negative z, so -seen.z is the distance, which must be above 0
            // for all corners.
            const double unit = camera.IsPerspective() ? camera.GetNear() / -seen.z : 1;
            filled = std::max({filled, std::abs(seen.x) * unit / window.right,
                               std::abs(seen.y) * unit / window.top});
        }
        return filled;
    };
    CLitUICommands commands(m_viewport.get(), m_core.get());
    int number = 0;
    for (const bool isPerspective : {true, false})
        for (const bool isClose : {false, true}) {
            SCOPED_TRACE(number);
            CLitNavigator::View near = navigator.GetView();
            near.m_bPerspective = isPerspective;
            near.m_dFieldOfView = 1;
            near.m_dOrthoSize = isClose ? 4 : 24;
            navigator.SetView(near);
            const float distance = isClose ? 4 : 25;
            navigator.OrientCameraDirection({0, -distance, 0}, {0, distance, 0}, 0);
            const double filled = getFilled();
            // Makes sure of the setup: the close camera cuts the part off, and the far one shows
            // all of it. The limits below rest on that.
            ASSERT_EQ(filled > 1, isClose);
            m_viewport->CaptureNeutralSet();
            GetManager().GetViews().AddUnique(m_core->GetViewManager()->CaptureView(
                *m_viewport, QString("Wide %1").arg(number), false));
            // Begins after Z_UP and ends with it, with no axis twice in a row. The last pass can
            // therefore be compared with the picture that was captured.
            for (const bool isShown : {false, true})
                for (const Axis axis : {X_UP, Y_UP, Z_DOWN, X_UP, Z_UP}) {
                    SCOPED_TRACE(std::to_string(axis) + (isShown ? " shown" : ""));
                    if (isShown) commands.GoToView(number);
                    {
                        const LitEditsSettings settings;
                        Choose(u"Navigator.Camera.Vertical", axis);
                    }
                    const double chosen = getFilled();
                    commands.GoToView(number);
                    const double shown = getFilled();
                    // The choice made in the shown view must look the same as the view when it is
                    // opened again.
                    EXPECT_TRUE(!isShown || std::abs(chosen - shown) < 1e-3) << chosen;
                    // Back at the first axis the part must fill as much as at the start, so
                    // turning there and back adds up no error.
                    EXPECT_TRUE(axis != Z_UP || std::abs(filled - shown) < 1e-3) << shown;
                    // Far views may exceed the edge by no more than 2 percent. The close ones are
                    // exempt because they cut the part off from the start.
                    EXPECT_TRUE(isClose || shown < 1.02) << shown;
                    m_core->ReturnToAnimation();
                }
            ++number;
        }
}

TEST_F(VerticalAxisTest, TurnsTheStepsWhoseCameraTheAnimationMoves) {
    const auto system = AddLeaningSystem();
    MoveCameraLater();
    m_viewport->CaptureNeutralSet();
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Prepared", false));
    // The axis is chosen as a document setting with the view open, so the camera's steps have to
    // turn although they are not on screen.
    const auto chooseBesideAView = [&] {
        CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
        const LitEditsSettings settings;
        Choose(u"Navigator.Camera.Vertical", X_UP);
        m_core->ReturnToAnimation();
    };
    // The changes build on each other. Undo takes back the giving up of the system just before it,
    // and Redo gives it up again.
    const std::function<void()> changes[] = {[] {},
                                             chooseBesideAView,
                                             [&] { Choose(u"Navigator.Camera.Vertical", Z_DOWN); },
                                             [&] { DoubleClick(*system); },
                                             [&] { ChooseSystem(0); },
                                             [&] { GetHistory().Undo(); },
                                             [&] { GetHistory().Redo(); }};
    for (const auto& change : changes) {
        change();
        // At 0 the camera is in its neutral pose and at 10 at its key, so both places that store
        // it have to be turned.
        for (const std::int32_t time : {0, 10}) {
            SCOPED_TRACE(std::to_string(&change - changes) + " at " + std::to_string(time));
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            const sglVec3f seen = GetManager().GetCameraActor()->GetWorldFrame().VectorToLocal(
                m_viewport->GetNavigator()->GetVerticalAxisVector());
            EXPECT_NEAR(seen.x, 0, 1e-3);
            EXPECT_GT(seen.y, 0);
        }
    }
}

TEST_F(VerticalAxisTest, TurnsBackWhateverIsSeenWhenItIsUndone) {
    AddLeaningSystem();
    MoveCameraLater();
    // The eye and the target both get a key at 10, so the two must be turned together for the
    // direction to come out right.
    AddKey(10, CLitCameraActor::LIT_TARGET);
    const auto see = [this](float time) {
        m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
        return m_viewport->GetCamera()->GetFrame();
    };
    const CLitFrame start = see(0), later = see(10);
    // If both times showed the same, the checks below could not tell which of them was restored.
    ASSERT_FALSE(start.IsNearTol(later, 1e-2));
    see(0);
    Choose(u"Navigator.Camera.Vertical", X_UP);
    const CLitFrame turnedStart = see(0), turned = see(10);
    EXPECT_FALSE(turned.IsNearTol(later, 1e-2));
    // The axis was chosen at time 0, but time 10 is on screen now. Undo has to restore what
    // belongs to 10 and not the picture from when the choice was made.
    GetHistory().Undo();
    EXPECT_TRUE(m_viewport->GetCamera()->GetFrame().IsNearTol(later, 1e-3));
    GetHistory().Redo();
    EXPECT_TRUE(m_viewport->GetCamera()->GetFrame().IsNearTol(turned, 1e-3));
    GetHistory().Undo();
    EXPECT_TRUE(see(0).IsNearTol(start, 1e-3));
    // The same the other way round: the last Undo was made at time 10, and this Redo has to show
    // the turned picture of time 0.
    GetHistory().Redo();
    EXPECT_TRUE(m_viewport->GetCamera()->GetFrame().IsNearTol(turnedStart, 1e-3));
}

TEST_F(VerticalAxisTest, CanBeUndoneOnceTheWindowIsGone) {
    Choose(u"Navigator.Camera.Vertical", X_UP);
    // The fixture still holds the viewport, so the mode can be read from it after the document has
    // let it go.
    GetManager().RemoveViewport(m_viewport.get());
    GetHistory().Undo();
    EXPECT_EQ(GetAxis(), Y_UP);
    GetHistory().Redo();
    EXPECT_EQ(GetAxis(), X_UP);
}

TEST_F(VerticalAxisTest, TurnsWhatAPreparedDocumentOpensWith) {
    const auto system = AddLeaningSystem();
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Prepared", false));
    GetManager().GetCameraActor()->CaptureFromViewport();
    GetManager().GetCameraActor()->CaptureNeutralSet();
    // Y is vertical here. Whatever the axis is after each change, it has to appear in the opened
    // picture just where Y does now.
    const sglVec3f upright = OpenAndSeeAxis();
    const std::function<void()> changes[] = {
        [&] { Choose(u"Navigator.Camera.Vertical", Z_DOWN); },
        [&] { DoubleClick(*system); },
        [&] { ChooseSystem(0); },
        [&] { GetHistory().Undo(); },
        [&] { CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({system.get()}); },
        [&] { GetHistory().Undo(); },
        [&] { Turn(*system); },
        [&] { GetHistory().Undo(); },
        [&] {
            // The Undo after this takes back the deletion, which is the last step, and not the
            // GoToView. The remaining changes are thus made with the view shown.
            CLitUICommands commands(m_viewport.get(), m_core.get());
            commands.GoToView(0);
            commands.DeleteActors({system.get()});
        },
        [&] { GetHistory().Undo(); },
        [&] { ChooseSystem(0); },
        [&] { GetHistory().Undo(); }};
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        change();
        EXPECT_TRUE(IsNearPoint(upright, OpenAndSeeAxis()));
    }
}

} // namespace
