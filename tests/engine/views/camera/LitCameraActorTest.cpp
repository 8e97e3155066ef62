/*
 * Tests a camera actor, whose eye and target give it a place and a direction of view, together
 * with the viewport that looks through it. The fixture makes a document with one viewport, and its
 * helpers place the camera, set its properties or give the two anchors keys. Tests then change the
 * time, move a part, run commands or apply views. They compare the camera's world frame, or what
 * the viewport's navigator shows, with worked-out values. Most scenes lie on the z axis with the
 * target at the origin, so one height tells which picture is shown.
 */
#include "engine/views/camera/LitCameraActor.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"
#include "tests/engine/scene/ActorFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QTimer>

namespace {

// Keeps the last location reported and counts the reports, so that a test can tell a single
// notification from repeated ones.
struct CameraWatch : CLitIObsCamera {
    void OnCameraLocationChanged(CLitActor*, CLitPropLocation* location) override {
        m_location = location->GetValue();
        ++m_nMoves;
    }
    CLitLocation m_location;
    int m_nMoves = 0;
};

// The document comes from the inherited m_core, while the viewport belongs to this fixture and is
// known to the document's viewport manager from SetUp to TearDown.
class LitCameraActorTest : public ActorFixture {
protected:
    void SetUp() override {
        // The document has to exist before the base SetUp runs and before GetManager() is used,
        // since that reads m_core.
        m_core = MakeDocument();
        ActorFixture::SetUp();
        m_viewport = LitMake<CLitViewport>();
        GetManager().AddViewport(m_viewport.get());
    }
    // The viewport leaves the manager while both still exist. Members of this class are destroyed
    // before inherited ones, so m_viewport goes before m_core.
    void TearDown() override { GetManager().RemoveViewport(m_viewport.get()); }

    CLitViewportManager& GetManager() { return *m_core->GetViewportManager(); }
    CLitCameraActor& GetCamera() { return *GetManager().GetCameraActor(); }

    // Sets a camera property by its key, going through the modifier as an edit would, but without
    // a command, so there is nothing to undo. Property has to be the type that the key holds. The
    // modifier is used at once, so the camera must have one for the key.
    template <class Property, class Value>
    void Set(QStringView key, const Value& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        GetCamera().FindModifier(property->GetID(), true)->Apply(property.get());
    }
    // Gives eye and target in one location: the eye is the origin of its frame, the target that of
    // the attached frame. The axes stay at their defaults, so the direction of view has to come
    // from the camera.
    void Place(const sglVec3f& eye, const sglVec3f& target) {
        CLitLocation location;
        CLitFrame frame;
        frame.SetOrigin(eye);
        location.SetFrame(frame, false);
        frame.SetOrigin(target);
        location.SetAttachedFrameCopy(frame);
        Set<CLitPropLocation>(u"Actor.Location", location);
    }
    // Builds a track of anchor keys for the eye or the target, by anchor id, and hands it to the
    // keyframer. With an owner the places are relative to that part. A later call for the same id
    // takes the place of the earlier keys, which the test with several cases relies on.
    void AddKeys(std::int32_t id, const std::map<int, sglVec3f>& places,
                 CLitKAssyGroup* owner = nullptr) {
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [time, place] : places) {
            CLitAnchor3D anchor;
            anchor.m_nId = id;
            anchor.SetOrigin(place);
            anchor.SetOwner(owner);
            keys->AddKeyValue(time, LitMake<CLitPropAnchor>(anchor));
        }
        const auto track =
            LitMake<CLitTrack>(GetCamera().FindModifier(CLitPropAnchor::GetIDOf(id), true));
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTrack(track);
    }
    // Compares the world frame, so limits on the camera's freedom, a part that it rides on and the
    // keys at the current time are all taken into account.
    void ExpectEye(const sglVec3f& place) {
        const sglVec3f eye = GetCamera().GetWorldFrame().GetOrigin();
        EXPECT_LT(eye.distance(place), 1e-3f) << eye;
    }
    // Names the properties in the order in which the camera lists its modifiers. With all set, the
    // list also holds those that the current kind of path has no need of.
    std::vector<std::string> GetKeys(bool all) {
        CLitModifierList list;
        GetCamera().GetModifiers(list, all);
        std::vector<std::string> keys;
        for (const auto& modifier : list)
            keys.push_back(modifier->GetProperty()->GetName().toStdString());
        return keys;
    }

    LitRef<CLitViewport> m_viewport;
};

// With nothing placed, the defaults apply: the eye is at (100, 100, 100) and the target at the
// origin.
TEST_F(LitCameraActorTest, LooksAtItsTarget) {
    GetCamera().UpdateLocation();
    const CLitFrame& frame = GetCamera().GetWorldFrame();
    EXPECT_LT(frame.GetOrigin().distance({100, 100, 100}), 1e-3f);
    // The x axis has no y part and is at right angles to the line of sight (1, 1, 1), so the
    // camera stands upright with y as the vertical.
    EXPECT_LT(frame.GetXAxis().distance(sglVec3f{1, 0, -1} / std::sqrt(2.0f)), 1e-5f);
    // The camera looks along its negative z axis, so the target lies straight ahead at -sqrt(3 *
    // 100 * 100), about -173.2.
    EXPECT_LT(frame.PointToLocal({}).distance({0, 0, -std::sqrt(30000.0f)}), 1e-2f);
}

TEST_F(LitCameraActorTest, KeepsToItsFreedoms) {
    Set<CLitProp<bool>>(u"Camera.Pitch", false);
    Place({0, 0, 100}, {0, 10, 0});
    // Without pitch the line of sight has to stay level, so the eye is lifted from y = 0 to the
    // target's y = 10.
    ExpectEye({0, 10, 100});
    Set<CLitProp<bool>>(u"Camera.Pitch", true);
    Set<CLitProp<bool>>(u"Camera.Yaw", false);
    Place({0, 0, 100}, {10, 0, 0});
    // Without yaw the eye is shifted sideways instead, from x = 0 to the target's x = 10.
    ExpectEye({10, 0, 100});
    Set<CLitProp<bool>>(u"Camera.Yaw", true);
    // The distance is a local z value, hence negative for a target in front: -50 puts the eye 50
    // away from it.
    Set<CLitPropNumerical<float>>(u"Camera.DistCOI", -50.0f);
    Set<CLitProp<bool>>(u"Camera.LockDistCOI", true);
    Place({0, 0, 100}, {});
    // The eye keeps its direction from the target and is drawn in along it, from 100 to 50.
    ExpectEye({0, 0, 50});
}

// Turning on the lock by a command must take the distance at that moment, here 70, though the
// command itself names nothing but the lock.
TEST_F(LitCameraActorTest, LocksTheDistanceThatItHas) {
    Set<CLitProp<bool>>(u"Navigator.Camera.Arcball", false);
    Place({0, 0, 70}, {});
    m_core->GetSelectionManager()->Select(&GetCamera());
    // The property manager has to know the selected camera before the command is made, since the
    // property set says nothing of which object it is for.
    m_core->GetPropertyManager()->RefreshSelection();
    const auto lock = LitMake<CLitProp<bool>>(u"Camera.LockDistCOI");
    lock->SetValue(true);
    const auto values = LitMake<CLitPropertySet>();
    values->SetProperty(lock);
    const auto command = LitMake<CLitCmdChangePropertySet>(m_core->GetPropertyManager());
    command->SetFromPropertySet(*values);
    m_core->GetCommandManager()->PushCommand(command);
    ExpectEye({0, 0, 70});
    Place({0, 0, 90}, {});
    // The eye was asked to go to 90, but the lock holds it at 70.
    ExpectEye({0, 0, 70});
    m_core->GetCommandManager()->Undo();
    // Undo takes the lock away, not the Place after it: the 90 asked for was kept all along and
    // now shows.
    ExpectEye({0, 0, 90});
}

// Looking along the vertical axis is the edge case for a camera without roll, as the vertical is
// then parallel to the line of sight and can't tell which way is up.
TEST_F(LitCameraActorTest, LooksUprightAtATargetAboveOrBelowIt) {
    Set<CLitProp<bool>>(u"Camera.Roll", false);
    const sglVec3f vertical = m_viewport->GetNavigator()->GetVerticalAxisVector();
    for (const float height : {100.0f, -100.0f}) {
        Place(vertical * height, {});
        ExpectEye(vertical * height);
        // Both from above and from below, the target must be straight ahead at 100; a frame with
        // broken axes would put it elsewhere.
        const sglVec3f target = GetCamera().GetWorldFrame().PointToLocal({});
        EXPECT_LT(target.distance({0, 0, -100}), 1e-3f) << target;
    }
}

TEST_F(LitCameraActorTest, RidesOnParts) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    GetRoot().PublishChanges();
    CLitAnchor3D eye;
    eye.m_nId = CLitCameraActor::LIT_EYE;
    eye.SetOrigin({0, 0, 10});
    // With an owner the origin counts from the part, so the eye stays 10 above it wherever the
    // part goes.
    eye.SetOwner(part.get());
    GetCamera().MoveAnchor(LitMake<CLitPropAnchor>(eye).get());
    EXPECT_TRUE(GetCamera().IsEyeAnchorAttached());

    const auto watch = LitMake<CameraWatch>();
    // The observer is added after the anchor has been attached, so that the count below holds
    // nothing but the part's move.
    GetCamera().AddObserver(watch.get());
    part->SetLocalFrame(At(0, 0, 90));
    // The new frame has to be marked and then published; the camera follows in the course of
    // PublishChanges.
    part->SetDirty(LIT_NODE_LOCATION);
    GetRoot().PublishChanges();
    // 90 for the part and 10 for the eye above it make 100.
    ExpectEye({0, 0, 100});
    EXPECT_EQ(watch->m_nMoves, 1);
    EXPECT_EQ(watch->m_location, GetCamera().GetLocalLocation());
    GetCamera().RemoveObserver(watch.get());
}

// Keys on a part are relative to it, also at times between them, so a part that moves while the
// time stands still has to carry the camera along.
TEST_F(LitCameraActorTest, RidesOnPartsBetweenKeysToo) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    const auto move = [&](float height) {
        part->SetLocalFrame(At(0, 0, height));
        part->SetDirty(LIT_NODE_LOCATION);
        GetRoot().PublishChanges();
    };
    move(100);
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}}, part.get());
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}}, part.get());
    // Both kinds of path have to give the same heights here, as eye and target lie on one line.
    for (const std::uint32_t path : {0u, 2u}) {
        Set<CLitPropEnum>(u"Navigator.Camera.Interpolator", path);
        m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
        // Brings the part back to 100, as the pass before has left it at 200.
        move(100);
        ExpectEye({0, 0, 120});
        m_core->GetKeyframer()->SetTimePos(5, nullptr, true);
        // Halfway between the keys 10 and 20 the eye is 15 above the part, so 100 + 15 = 115.
        // After the move to 200 below, the same 15 gives 215.
        ExpectEye({0, 0, 115});
        move(200);
        ExpectEye({0, 0, 215});
    }
}

// The list of properties depends on the interpolator: ten by default, 16 when all are asked for
// and 14 with kind 5. The default list is compared by name and order, so a new property or another
// order has to be entered here too.
TEST_F(LitCameraActorTest, OffersWhatItsKindOfPathNeeds) {
    using Keys = std::vector<std::string>;
    const Keys plain{"Actor.Name",
                     "Actor.Color",
                     "Navigator.Camera.Interpolator",
                     "Navigator.Camera.Arcball",
                     "Actor.Location",
                     "Navigator.Camera.Fov",
                     "Navigator.Camera.Proj.Persp",
                     "Navigator.Camera.Room",
                     "Anchor.2",
                     "Anchor.1"};
    EXPECT_EQ(GetKeys(false), plain);
    EXPECT_EQ(GetKeys(true).size(), plain.size() + 6);
    Set<CLitPropEnum>(u"Navigator.Camera.Interpolator", 5u);
    EXPECT_EQ(GetKeys(false).size(), plain.size() + 4);
}

TEST_F(LitCameraActorTest, CirclesAroundItsTargetBetweenKeys) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}, {20, {0, 0, 60}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}, {20, {}}});
    m_core->GetKeyframer()->SetTimePos(15, nullptr, true);
    // Midway between the keys at 10 and 20: (20 + 60) / 2 = 40.
    ExpectEye({0, 0, 40});
    m_core->GetKeyframer()->SetTimePos(20, nullptr, true);
    ExpectEye({0, 0, 60});

    // The viewport goes along, unless it has been told not to.
    const auto getHeight = [&] { return m_viewport->GetCamera()->GetFrame().GetOrigin().z; };
    EXPECT_NEAR(60, getHeight(), 1e-3);
    // Two reasons to stay put are tried in a row, with one check at the end. Had blocking failed,
    // the viewport would have gone to 10 at time 0; had hiding the navigator failed, it would be
    // at 20 now. It has to be at 60 still.
    GetManager().BlockNavigatorModifiers();
    m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    GetManager().UnblockNavigatorModifiers();
    m_viewport->GetNavigator()->SetShown(false);
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    EXPECT_NEAR(60, getHeight(), 1e-3);
    m_viewport->GetNavigator()->SetShown(true);
    // Showing the navigator again is enough to catch up with the camera at the current time,
    // without another change of time.
    EXPECT_NEAR(20, getHeight(), 1e-3);

    // While it plays, a camera that the user has taken away comes back without a jump.
    GetManager().SetCameraSmoothTime(500);
    m_viewport->GetNavigator()->Translate({100, 0, 0});
    std::vector<float> distances;
    QTimer watch;
    // Samples the sideways distance every 10 ms and stops the animation once the viewport is back,
    // or after 1000 samples, so that a camera that never returns fails the test instead of hanging
    // it.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        distances.push_back(std::abs(m_viewport->GetCamera()->GetFrame().GetOrigin().x));
        if (distances.back() < 1e-3 || distances.size() == 1000) m_core->GetKeyframer()->Stop();
    });
    watch.start(10);
    // The checks below read the samples straight away, so the test counts on Play to keep the
    // event loop running until Stop is called from the timer.
    m_core->GetKeyframer()->Play();
    // A value between 10 and 90 shows that the way back from 100 was gradual; a jump would leave
    // no such sample.
    EXPECT_TRUE(std::ranges::any_of(distances, [](float x) { return x > 10 && x < 90; }));
    EXPECT_LT(distances.back(), 1e-3);
}

TEST_F(LitCameraActorTest, ShowsItsWholePictureHoweverFarTheUserHasZoomedIn) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}});
    Set<CLitPropNumerical<float>>(u"Navigator.Camera.Fov", 0.8f);
    // Without smoothing the viewport has its new view at once, so it can be checked right after
    // each call.
    GetManager().SetCameraSmoothTime(0);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    // Sets both field of view and orthographic size, so that either projection shows a tiny part
    // of the picture.
    const auto zoomIn = [&](bool perspective) {
        CLitNavigator::View view = navigator.GetView();
        view.m_bPerspective = perspective;
        view.m_dFieldOfView = view.m_dOrthoSize = 0.01;
        navigator.SetView(view);
    };
    const auto getHeight = [&] { // of what is seen at the target
        // A perspective view shows 2 * d * tan(fov / 2) at distance d, and d is the eye's z as the
        // target is at the origin. An orthographic view has that height as its size, which makes
        // the two comparable.
        const CLitNavigator::View view = navigator.GetView();
        const double distance = view.m_location.GetFrame().GetOrigin().z;
        return view.m_bPerspective ? 2 * distance * std::tan(view.m_dFieldOfView / 2)
                                   : view.m_dOrthoSize;
    };
    // With a field of view of 0.8 the camera sees about 8.46 from height 10 and twice that, about
    // 16.91, from height 20.
    const double near = 2 * 10 * std::tan(0.4), far = 2 * near;
    for (const bool perspective : {true, false}) {
        keyframer.SetTimePos(0, nullptr, true);
        zoomIn(perspective);
        keyframer.SetTimePos(10, nullptr, true);
        EXPECT_NEAR(far, getHeight(), 1e-3) << perspective;
        keyframer.SetTimePos(0, nullptr, true);
        zoomIn(perspective);
        // Starting alone has to bring the whole picture back, though the time stays at 0.
        keyframer.Start();
        EXPECT_NEAR(near, getHeight(), 1e-3) << perspective;

        // While it plays, the wheel gives a closer look, also at where it is paused then.
        navigator.OnWheelZoom({}, 120);
        zoomIn(perspective);
        keyframer.SetTimePos(5, nullptr, true);
        keyframer.Stop();
        // At time 5 the eye is at 15, so the closer look shows about 0.15 in perspective and 0.01
        // otherwise, where the whole picture would be about 12.7.
        EXPECT_LT(getHeight(), 1) << perspective;
        // Ends the user's hold on the view, so that the next start shows the whole picture again:
        // 15 is 1.5 times the height that near was worked out for.
        navigator.CancelInteraction();
        keyframer.Start();
        EXPECT_NEAR(1.5 * near, getHeight(), 1e-3) << perspective;
        keyframer.Finish();
    }
}

// A view brings its own projection along, but back in the animation the one that the user had
// chosen before must return, whether or not the mode was left in between.
TEST_F(LitCameraActorTest, LeavesTheProjectionToTheUserAfterAView) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}});
    GetManager().SetCameraSmoothTime(0);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    const auto setPerspective = [&](bool on) {
        // There is just a toggle, so it is used only where the state differs from the one wanted.
        if (commands.IsPerspective() != on) commands.TogglePerspective();
    };
    for (const bool isViewPerspective : {true, false}) {
        setPerspective(isViewPerspective);
        const LitRef<CLitView> view =
            m_core->GetViewManager()->CaptureView(*m_viewport, QStringLiteral("View"), false);
        GetManager().GetViews().AddUnique(view);
        for (const bool perspective : {true, false})
            for (const bool overAnimation : {true, false}) {
                SCOPED_TRACE(testing::Message()
                             << isViewPerspective << perspective << overAnimation);
                setPerspective(perspective);
                // Going to 0 first makes the step to 10 a real change of time, also in later
                // passes, where the time is at 10 already.
                for (const float time : {0.0f, 10.0f})
                    m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
                const CLitNavigator::View before = m_viewport->GetNavigator()->GetView();
                if (!overAnimation) m_core->SetMode(LitVornicMode::LIT_VIEW_MODE);
                GetManager().ApplyView(view);
                EXPECT_EQ(commands.IsPerspective(), isViewPerspective);
                m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
                const CLitNavigator::View after = m_viewport->GetNavigator()->GetView();
                EXPECT_EQ(after.m_bPerspective, perspective);
                EXPECT_TRUE(after.LooksLike(before));
            }
    }
}

// Unlike a projection chosen by the user, one that came with a CAD view gives way at the next
// change of time.
TEST_F(LitCameraActorTest, BringsItsProjectionBackAfterAViewFromCadData) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}});
    GetManager().SetCameraSmoothTime(0);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // The first toggle makes the captured view orthographic and the one after the capture restores
    // perspective, which the loop expects to start from.
    commands.TogglePerspective();
    const auto fromCad = LitMake<CLitCADView>(m_core.get(), CLitView::LIT_CAD_VIEW);
    fromCad->CaptureNavigator(*m_viewport->GetNavigator());
    GetManager().GetViews(CLitView::LIT_CAD_VIEW).AddUnique(fromCad);
    commands.TogglePerspective();
    // The pass without the user has to come first: the other ends with perspective off, while each
    // pass starts by asserting that it is on.
    for (const bool isUserAsked : {false, true}) {
        m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
        ASSERT_TRUE(commands.IsPerspective());
        GetManager().ApplyView(fromCad);
        EXPECT_FALSE(commands.IsPerspective());
        // Two toggles end where they began, in the orthographic projection, but it is now the
        // user's choice and so stays at the next change of time.
        if (isUserAsked)
            for (int i = 0; i < 2; ++i)
                commands.TogglePerspective();
        m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
        EXPECT_EQ(commands.IsPerspective(), !isUserAsked);
    }
}

TEST_F(LitCameraActorTest, LeavesACloserLookAloneWhileTheUserStepsThroughTheTime) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}});
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto getHeight = [&] { return m_viewport->GetCamera()->GetFrame().GetOrigin().z; };
    const auto step = [&](float time) {
        // The guard marks the change of time as a step for as long as it lives, so it has to be a
        // named object that lasts until SetTimePos returns.
        const CLitNavigator::Stepping stepping(*m_core);
        keyframer.SetTimePos(time, nullptr, true);
    };
    step(10);
    EXPECT_NEAR(getHeight(), 20, 1e-3);
    // Moves the viewport from 20 to 5. The camera's own heights at the times 5 and 0 would be 15
    // and 10, so a 5 in the loop shows that the user's look was kept.
    m_viewport->GetNavigator()->Dolly(-15);
    for (const float time : {5.0f, 0.0f}) {
        step(time);
        EXPECT_NEAR(getHeight(), 5, 1e-3) << time;
    }
    // Whoever goes to a marker wants to see its picture.
    keyframer.SetTimePos(10, nullptr, true);
    EXPECT_NEAR(getHeight(), 20, 1e-3);
    // Going to 10 without stepping has given up the closer look, so this step follows the camera
    // again.
    step(0);
    EXPECT_NEAR(getHeight(), 10, 1e-3);
}

// Follows the height through a history of steps, a recorded move and a jump to a marker. The
// camera's own heights are 10, 15 and 20 at the times 0, 5 and 10.
TEST_F(LitCameraActorTest, UndoAndRedoOfTimeStepsKeepWhatTheUserHasTurnedTo) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {0, 0, 20}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {}}});
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    CLitCommandManager& history = *m_core->GetCommandManager();
    const auto goTo = [&](std::int32_t frame, bool isStepping) {
        const auto command =
            LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(m_core->GetKeyframer()));
        command->SetFrame(frame);
        if (isStepping) command->SetStepping();
        command->Push();
    };
    // Takes Undo or Redo as a member pointer, calls it once per height and checks the viewport
    // after each call.
    const auto expectHeights = [&](const std::vector<float>& heights,
                                   bool (CLitCommandManager::*go)()) {
        for (const float height : heights) {
            (history.*go)();
            EXPECT_NEAR(m_viewport->GetCamera()->GetFrame().GetOrigin().z, height, 1e-3);
        }
    };
    // The step shows 10 and the dolly brings it to 5. RecordMove then enters the move in the
    // history, so that it is undone on its own.
    goTo(0, true);
    m_viewport->GetNavigator()->Dolly(-5);
    m_viewport->GetNavigator()->RecordMove();
    goTo(5, true);
    goTo(5, true);  // as Rewind does where the time is already
    goTo(5, false); // back to the picture of a marker
    // Back from the marker's 15: the closer look at 5 twice, then 10 without the move and 20
    // before the first step. Four calls reach the start, so the step to the time already set must
    // add no entry.
    expectHeights({5, 5, 10, 20}, &CLitCommandManager::Undo);
    expectHeights({10, 5, 5, 15}, &CLitCommandManager::Redo);
    // A move that is undone keeps nothing.
    expectHeights({5, 5, 10}, &CLitCommandManager::Undo);
    // With the move undone there is no closer look left to keep, so stepping shows the camera's
    // own 20 again.
    goTo(10, true);
    EXPECT_NEAR(m_viewport->GetCamera()->GetFrame().GetOrigin().z, 20, 1e-3);
    // Undone after the animation has gone on, it leads to the picture of another time.
    m_viewport->GetNavigator()->Dolly(-5);
    m_viewport->GetNavigator()->RecordMove();
    m_core->GetKeyframer()->SetTimePos(5, nullptr, true);
    // The move was made at time 10, from 20 to 15. Undoing it gives the 20 from before, though the
    // camera's own height at time 5 is 15.
    expectHeights({20}, &CLitCommandManager::Undo);
    // Going to a marker shows its picture even if the time is there already.
    goTo(5, false);
    EXPECT_NEAR(m_viewport->GetCamera()->GetFrame().GetOrigin().z, 15, 1e-3);
}

// An edit that changes what the viewport sees through its camera has to restore the user's turned
// view on undo, not the camera's own picture, and the new picture on redo.
TEST_F(LitCameraActorTest, IsUndoneWithThePictureThatTheUserHadTurnedTo) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}});
    const auto side = LitMake<CLitCameraActor>(m_core.get());
    side->SetName(CLitCameraActor::NAME.toString() + '2');
    side->CreateDefaultAnchors();
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(side.get());
    const auto number = LitMake<CLitPropEnum>(u"Viewport.CameraToSeeInterface");
    number->SetValue(2);
    // Starts on the second camera, so that the edit to 0 below really changes the camera seen.
    m_viewport->SetCameraActorIndex(number.get());
    number->SetValue(0);
    const auto lens = LitMake<CLitPropNumerical<float>>(u"Navigator.Camera.Fov");
    lens->SetValue(0.5f);
    // The order matters: the first edit stays done after its Redo, so the lens is changed with the
    // viewport already back at index 0.
    const std::pair<CLitModifiable*, LitRef<CLitProperty>> edits[] = {{m_viewport.get(), number},
                                                                      {&GetCamera(), lens}};
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    for (const auto& [object, value] : edits) {
        SCOPED_TRACE(value->GetName().toStdString());
        CLitNavigator::View turned = navigator.GetView();
        turned.m_dFieldOfView = 0.1;
        turned.m_location.SetFrame(CLitFrame({7, 0, 0}, {0, 1, 0}, {0, 0, 1}), false);
        turned.m_bLook = true;
        navigator.SetView(turned);
        const auto edit = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        edit->GetMap().SetProperty(object, value);
        m_core->GetCommandManager()->PushCommand(edit);
        const CLitNavigator::View seen = navigator.GetView();
        // Makes sure that the edit had an effect; otherwise the checks after Undo and Redo would
        // prove nothing.
        EXPECT_FALSE(seen.LooksLike(turned));
        m_core->GetCommandManager()->Undo();
        EXPECT_TRUE(navigator.GetView().LooksLike(turned));
        m_core->GetCommandManager()->Redo();
        EXPECT_TRUE(navigator.GetView().LooksLike(seen));
    }
}

TEST_F(LitCameraActorTest, LooksAtItsTargetAlsoWhenBothHaveMoved) {
    AddKeys(CLitCameraActor::LIT_EYE, {{0, {0, 0, 10}}, {10, {100, 0, 0}}});
    AddKeys(CLitCameraActor::LIT_TARGET, {{0, {}}, {10, {0, 50, 0}}});
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    const sglVec3f target = GetCamera().GetWorldFrame().PointToLocal({0, 50, 0});
    // From (100, 0, 0) to (0, 50, 0) it is sqrt(100 * 100 + 50 * 50) = sqrt(12500), about 111.8,
    // and the target must be straight ahead at that distance.
    EXPECT_LT(target.distance({0, 0, -std::sqrt(12500.0f)}), 1e-2f) << target;
}

// Before its first key an anchor moves from its place at rest, and after its last key it stays
// there. Eye and target may have keys at different times without disturbing each other.
TEST_F(LitCameraActorTest, MovesFromItsPlaceAtRestWhicheverFramesHaveKeys) {
    Place({0, 0, 100}, {});
    // Makes the eye at 100 the place at rest. This has to come before the keys, which change the
    // current place.
    GetCamera().CaptureNeutralSet();
    using Places = std::map<int, sglVec3f>;
    const struct {
        // In the first case the eye has one key, 300 at time 100, so it goes from 100 at rest
        // through 200 at time 50. In the second its last key is at 50, so it stays at 80. The last
        // one gives (50 + 80) / 2 = 65.
        Places m_eyes, m_targets;
        float m_atStart, m_at50, m_at100;
    } cases[] = {{{{100, {0, 0, 300}}}, {{50, {0, 0, 10}}}, 100, 200, 300},
                 {{{0, {0, 0, 50}}, {50, {0, 0, 80}}}, {{0, {}}, {100, {}}}, 50, 80, 80},
                 {{{50, {0, 0, 300}}}, {{50, {}}}, 100, 300, 300},
                 {{{0, {0, 0, 50}}, {100, {0, 0, 80}}}, {{100, {}}}, 50, 65, 80}};
    for (const auto& test : cases) {
        AddKeys(CLitCameraActor::LIT_EYE, test.m_eyes);
        AddKeys(CLitCameraActor::LIT_TARGET, test.m_targets);
        for (const auto& [time, height] :
             {std::pair(50.0f, test.m_at50), {100.0f, test.m_at100}, {0.0f, test.m_atStart}}) {
            SCOPED_TRACE(time);
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            ExpectEye({0, 0, height});
        }
    }
}

// They have a location where newer ones have eye and target.
TEST_F(LitCameraActorTest, ReadsOlderDocuments) {
    const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
    // Writes one old location under the given element: the eye as its frame and always (1, 2, 3)
    // as the attached frame, which has to come out as the target.
    const auto write = [&](const platform::XmlElement& parent, const sglVec3f& eye) {
        CLitLocation value;
        value.SetFrame(At(eye.x, eye.y, eye.z), false);
        value.SetAttachedFrameCopy(At(1, 2, 3));
        location->SetValue(value);
        location->WriteXml(parent);
    };
    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("CLitCameraActor");
    write(element.appendElement("Neutral"), {5, 0, 0});
    const platform::XmlElement track = element.appendElement("Tracks").appendElement("Track");
    for (const int time : {0, 30}) {
        const platform::XmlElement key = track.appendElement("Key");
        key.setAttribute("Time", QString::number(time));
        // The eye's x equals the time of the key, so a key read at the wrong time would show.
        write(key, {float(time), 0, 0});
    }

    const CLitPropertyContext context{m_core->GetObjGlobalServer(), &GetCamera(), nullptr};
    GetCamera().LoadNeutral(element, context);
    GetCamera().LoadTracks(element, context, m_core->GetKeyframer());
    // The old property must not remain beside the anchors made from it, neither at rest nor as a
    // track.
    EXPECT_EQ(GetCamera().GetNeutralProperty(location->GetID()), nullptr);
    EXPECT_EQ(GetCamera().GetTrack(location->GetID()), nullptr);
    const auto originOf = [](const CLitProperty* anchor) {
        return dynamic_cast<const CLitPropAnchor&>(*anchor).GetValue().GetOrigin();
    };
    EXPECT_EQ(originOf(GetCamera().GetNeutralProperty(CLitPropAnchor::GetIDOf(1))),
              (sglVec3f{5, 0, 0}));
    // An assertion, so that the test ends here if keys are missing, before the one at 30 is used.
    ASSERT_EQ(GetCamera().GetEyeTrack()->GetKeyCount(), 2);
    EXPECT_EQ(originOf(GetCamera().GetEyeTrack()->GetKeyMap()->GetValueAt(30)),
              (sglVec3f{30, 0, 0}));
    EXPECT_EQ(originOf(GetCamera().GetTargetTrack()->GetKeyMap()->GetValueAt(30)),
              (sglVec3f{1, 2, 3}));
}

TEST_F(LitCameraActorTest, KeepsItsNewNameInEarlierViews) {
    const auto captured = m_core->GetViewManager()->CaptureView(*m_viewport, "Captured", false);
    // Documents may hold the name, too.
    const auto read = LitMake<CLitView>(*captured);
    const auto cameras = LitMake<CLitPropertyMap>();
    cameras->SetObjectSet(&GetCamera(), GetCamera().CreatePropertySet());
    read->SetCameraMap(*cameras);
    for (const auto& view : {captured, read})
        GetManager().GetViews().AddUnique(view);

    Set<CLitPropString>(u"Actor.Name", QStringLiteral("Overview"));
    for (const int view : {0, 1}) {
        // The eye is put where neither view has it. That it has left this place afterwards proves
        // that the view was applied, without which the check of the name would say nothing.
        Place({7, 8, 9}, {});
        CLitUICommands(m_viewport.get(), m_core.get()).GoToView(view);
        EXPECT_NE(GetCamera().FindAnchor(CLitCameraActor::LIT_EYE)->GetOrigin(),
                  (sglVec3f{7, 8, 9}));
        EXPECT_EQ(GetCamera().GetDisplayName(), "Overview");
    }
}

// Saves a document with two cameras and reads it back, comparing place, lens and id.
TEST_F(LitCameraActorTest, ComesBackWithItsDocument) {
    const auto second = LitMake<CLitCameraActor>(m_core.get());
    second->SetName(QStringLiteral("CameraActorId12"));
    second->CreateDefaultAnchors();
    m_core->GetObjGlobalServer()->RegisterObject({}, second.get());
    // The id is the number at the end of the name, so it has to come back with the name after
    // loading.
    EXPECT_EQ(second->GetCameraId(), 12);
    EXPECT_TRUE(second->CanRemove());
    EXPECT_FALSE(GetCamera().CanRemove());
    Place({7, 8, 9}, {});
    Set<CLitPropNumerical<float>>(u"Navigator.Camera.Fov", 0.5f);
    GetCamera().CaptureNeutralSet();
    second->CaptureNeutralSet();

    // Declared before the opened document, so the folder is deleted after the reference to that
    // document has been let go.
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("cameras.vrk"));
    ASSERT_TRUE(GetScene().SavePackage(QString(), path, QString()));
    const LitRef<CLitVornic> opened = OpenDocument(path);
    EXPECT_EQ(ErrorsOf(*opened), "");
    const CLitCameraActor& camera = *opened->GetViewportManager()->GetCameraActor();
    EXPECT_EQ(camera.FindAnchor(CLitCameraActor::LIT_EYE)->GetOrigin(), (sglVec3f{7, 8, 9}));
    const LitRef<CLitProperty> fov = camera.GetPropertyById(IdOf(u"Navigator.Camera.Fov"));
    EXPECT_EQ(dynamic_cast<CLitPropNumerical<float>&>(*fov).GetValue(), 0.5f);
    auto* const other = dynamic_cast<CLitCameraActor*>(
        opened->GetObjGlobalServer()->FindModifiable(QStringLiteral("CameraActorId12")));
    ASSERT_NE(other, nullptr);
    EXPECT_EQ(other->GetCameraId(), 12);
}

} // namespace
