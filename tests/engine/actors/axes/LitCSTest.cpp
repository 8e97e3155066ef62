/*
 * Puts a coordinate system through typed numbers, double clicks, drags, cuts, views and storage,
 * then compares frames, properties and pixels. Two places hold the state that the tests share: the
 * scene knows which system is active, and the navigator has a vertical mode that can follow that
 * system. Edits go through the history, so tests step back with Undo and rely on how many steps an
 * action took. Several save the document and open it as a second one, where FindTwin yields the
 * same system; a viewport added there by hand is taken out again at the end.
 */
#include "engine/actors/axes/LitCS.h"

#include "engine/actors/axes/LitDrawCS.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "tests/engine/actors/axes/SystemFixture.h"

#include <array>
#include <numbers>

namespace {

using CoordinateSystemTest = SystemFixture;

TEST_F(CoordinateSystemTest, NumbersPlaceItAndItIsSavedAndCopied) {
    const auto system = AddSystem();
    test::ChangeValue<Real>(*system, u"CoordinateSystem.Oy", 3.0f);
    // A quarter turn about z in radians, which takes the x axis to {0, 1, 0} as checked below.
    test::ChangeValue<Real>(*system, u"CoordinateSystem.RotateNu", 1.5707964f);
    test::ChangeValue<Real>(*system, u"CoordinateSystem.FactorSize", 3.0f);
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.DisplayName", false);
    const LitRef<CLitVornic> opened = SaveAndOpen();
    const LitRef<CLitCS> copy = LitClone(*system);
    for (const CLitCS* const other : {system.get(), copy.get(), FindTwin(*opened, *system)}) {
        ASSERT_TRUE(other && other->GetDrawCS());
        EXPECT_TRUE(IsNearPoint({0, 3, 0}, other->GetLocalFrame().GetOrigin()));
        EXPECT_TRUE(IsNearPoint({0, 1, 0}, other->GetLocalFrame().GetXAxis()));
        // The drawable holds half of the property's value: 3 becomes 1.5.
        EXPECT_EQ(1.5f, other->GetDrawCS()->m_fFactorSize);
        EXPECT_FALSE(ValueOf<Flag>(*other, u"CoordinateSystem.DisplayName"));
    }
    // One step for each of the four changes above.
    for (int step = 0; step < 4; ++step)
        GetHistory().Undo();
    EXPECT_TRUE(system->GetLocalFrame().IsIdentity());
}

TEST_F(CoordinateSystemTest, TheAnglesStayAsTheyWereTyped) {
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    // The angles about x, y and z, in this order, so that an index into a vector of angles also
    // picks the property.
    constexpr std::array AROUND = {QStringView(u"CoordinateSystem.RotateLambda"),
                                   QStringView(u"CoordinateSystem.RotateMu"),
                                   QStringView(u"CoordinateSystem.RotateNu")};
    const auto system = AddSystem();
    const auto turn = [&](std::size_t axis, float angle) {
        test::ChangeValue<Real>(*system, AROUND[axis], angle * DEGREE);
    };
    // Checks the numbers that are read and the frame that they stand for, as either could be right
    // without the other. The test counts in degrees, the properties in radians.
    const auto expectAngles = [&](const sglVec3f& angles) {
        SCOPED_TRACE(testing::Message() << angles);
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(ValueOf<Real>(*system, AROUND[std::size_t(axis)]) / DEGREE, angles[axis],
                        1e-3);
        EXPECT_TRUE(Matrix4x4IsNear(system->GetLocalFrame().GetMatrix(),
                                    CLitFrame::MakeRotationXYZ(angles * DEGREE), 1e-5));
    };
    // At 90 degrees about the middle axis, the first and third turn have the same effect on the
    // frame, so it can't tell which of them was typed. Reading {40, 90, 0} therefore needs the
    // typed numbers to be kept beside it.
    turn(1, 90);
    turn(0, 30);
    turn(0, 40);
    expectAngles({40, 90, 0});
    // A location set as a whole replaces the typed angles, so they must not linger.
    test::ChangeValue<CLitPropLocation>(*system, u"Actor.Location", CLitLocation());
    expectAngles({0, 0, 0});
    turn(1, 120);
    // The frame for {0, 130, 0} is also that for {180, 50, 180}. Angles worked out from the frame
    // alone could jump to the second form.
    turn(1, 130);
    expectAngles({0, 130, 0});
    const LitRef<CLitVornic> opened = SaveAndOpen();
    EXPECT_NEAR(ValueOf<Real>(*FindTwin(*opened, *system), AROUND[1]) / DEGREE, 130, 0.01);
    // Takes back 130, 120 and the location, in this order. The angles typed before have to return
    // with the frame.
    for (int step = 0; step < 3; ++step)
        GetHistory().Undo();
    expectAngles({40, 90, 0});
}

TEST_F(CoordinateSystemTest, TurningItKeepsItMirroredAndStretchedAsItsGroupIs) {
    const auto system = AddSystem();
    CLitFrame frame;
    // The axes have lengths 1, 1 and 2, and the last row is the origin. The negated y makes the
    // determinant 1 * -1 * 2 = -2, so the frame is mirrored, and turning must keep all of this.
    frame.SetMatrix({{1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 2, 0, 3, 4, 5, 1}});
    system->SetLocalFrame(frame);
    test::ChangeValue<Real>(*system, u"CoordinateSystem.RotateNu", 0.5f);
    const CLitFrame& turned = system->GetLocalFrame();
    EXPECT_TRUE(CLitFrame::IsMirrored(turned.GetMatrix()));
    EXPECT_TRUE(IsNearPoint({1, 1, 2}, turned.GetScale()));
    EXPECT_TRUE(IsNearPoint({3, 4, 5}, turned.GetOrigin()));
    EXPECT_NEAR(0.5f, ValueOf<Real>(*system, u"CoordinateSystem.RotateNu"), 1e-5);
}

TEST_F(CoordinateSystemTest, EnablingMakesItTheActiveOneAndItsLabelSaysSo) {
    const auto system = AddSystem();
    system->SetDisplayName("Datum");
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.Enabled", true);
    EXPECT_EQ(system.get(), GetScene().GetActiveCS());
    EXPECT_EQ("Datum\n[World/Current]", system->GetDrawCS()->GetLabel().toStdString());
    // The copy is made from an enabled system, yet it must not take over as the active one.
    const LitRef<CLitCS> copy = LitClone(*system);
    EXPECT_EQ(system.get(), GetScene().GetActiveCS());

    test::ChangeValue<Real>(*system, u"CoordinateSystem.Ox", 1.0f);
    GetScene().GetSceneRoot();
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.Enabled", false);
    EXPECT_EQ(nullptr, GetScene().GetActiveCS());
    EXPECT_EQ("Datum", system->GetDrawCS()->GetLabel().toStdString());

    test::ChangeValue<Flag>(*system, u"CoordinateSystem.DisplayName", false);
    // A new name must not bring back a label that has been switched off.
    system->SetDisplayName("Base");
    EXPECT_EQ("", system->GetDrawCS()->GetLabel().toStdString());
}

TEST_F(CoordinateSystemTest, StaysInUseWhileItIsHidden) {
    const auto system = AddSystem();
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.Enabled", true);
    const auto getChosen = [this] {
        const LitRef<CLitProperty> chosen = m_viewport->GetPropertyById(
            CLitPropIDServer::Instance().GetID(u"Quotation.Coordonnee.ListCS"));
        return dynamic_cast<CLitPropEnum&>(*chosen).GetValue();
    };
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Every call flips the visibility, so the system is hidden, shown and hidden again. It stays
    // the active one throughout, and the list stays at entry 1; entry 0 is the choice of no
    // system.
    for (const bool isHidden : {true, false, true}) {
        commands.ToggleCollaboration();
        EXPECT_EQ(system->IsVisible(), !isHidden);
        EXPECT_EQ(GetScene().GetActiveCSObject(), system.get());
        EXPECT_EQ(getChosen(), 1);
    }
    const auto hide = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
    hide->SetActorVisibility(system.get(), LIT_MODE_HIDDEN);
    m_core->GetCommandManager()->PushCommand(hide);
    // Not for a look alone.
    m_core->GetViewManager()->m_shownForLook.Keep(*m_core);
    const QString path = m_folder.filePath("hidden.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> opened = MakeDocument();
    const auto viewport = LitMake<CLitViewport>();
    opened->GetViewportManager()->AddViewport(viewport.get());
    opened->GetIOManager()->OpenModel(path);
    opened->GetSceneManager()->UpdateScene();
    EXPECT_FALSE(FindTwin(*opened, *system)->IsVisible());
    // Being hidden and being active are stored apart, so both have to come back.
    EXPECT_EQ(opened->GetSceneManager()->GetActiveCS(), FindTwin(*opened, *system));
    opened->GetViewportManager()->RemoveViewport(viewport.get());
}

TEST_F(CoordinateSystemTest, ADoubleClickUsesItAndTurnsTheViewUnlessThatIsLocked) {
    const auto system = AddSystem();
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    // The locked case comes first. After the other one the view would already be turned towards
    // the system, and an unchanged view would prove nothing.
    for (const bool locked : {true, false}) {
        // Without this, the second double click would find the system active already and need not
        // do anything.
        GetScene().SetActiveCS({});
        navigator.SetRotationLock(locked);
        const CLitNavigator::View before = navigator.GetView();
        DoubleClick(*system);
        EXPECT_EQ(GetScene().GetActiveCSObject(), system.get());
        EXPECT_EQ(navigator.GetView().LooksLike(before), locked);
    }
}

TEST_F(CoordinateSystemTest, TheVerticalAxisIsTheWorldsAgainOnceItIsNoLongerUsed) {
    constexpr std::uint32_t Y_UP = 1, OF_SYSTEM = 6;
    const auto system = AddSystem();
    const CLitNavigator& navigator = *m_viewport->GetNavigator();
    Choose(u"Navigator.Camera.Vertical", Y_UP);
    GetManager().SetCameraSmoothTime(0);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Two ways to stop using the system: choosing none in the list, or deleting it. Both have to
    // give the vertical axis back.
    const std::function<void()> ends[] = {[&] { Choose(u"Quotation.Coordonnee.ListCS", 0); },
                                          [&] { commands.DeleteActors({system.get()}); }};
    for (const auto& end : ends) {
        DoubleClick(*system);
        const CLitNavigator::View before = navigator.GetView();
        // The vertical axis as the camera sees it. When the axis changes from the system's to the
        // world's y, the camera has to turn along with it, so this vector stays the same.
        const auto getUpOnScreen = [&] {
            return m_viewport->GetCamera()->GetFrame().VectorToLocal(
                navigator.GetVerticalAxisVector());
        };
        const sglVec3f up = getUpOnScreen();
        EXPECT_EQ(navigator.GetVerticalMode(), OF_SYSTEM);
        end();
        EXPECT_EQ(GetScene().GetActiveCSObject(), nullptr);
        EXPECT_EQ(navigator.GetVerticalMode(), Y_UP);
        EXPECT_TRUE(IsNearPoint(up, getUpOnScreen()));
        const LitRef<CLitVornic> opened = MakeDocument();
        const auto viewport = LitMake<CLitViewport>();
        opened->GetViewportManager()->AddViewport(viewport.get());
        const QString path = m_folder.filePath("upright.vrk");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        opened->GetIOManager()->OpenModel(path);
        opened->GetSceneManager()->UpdateScene();
        // The saved document must hold the mode that was given back, not the one of the system no
        // longer in use.
        EXPECT_EQ(viewport->GetNavigator()->GetVerticalMode(), Y_UP);
        opened->GetViewportManager()->RemoveViewport(viewport.get());

        // The first Undo takes back the end, with the system, its mode and the view; the second
        // takes back the double click. The next way then starts from the same state.
        GetHistory().Undo();
        EXPECT_EQ(GetScene().GetActiveCSObject(), system.get());
        EXPECT_EQ(navigator.GetVerticalMode(), OF_SYSTEM);
        EXPECT_TRUE(navigator.GetView().LooksLike(before));
        GetHistory().Undo();
        EXPECT_EQ(navigator.GetVerticalMode(), Y_UP);
    }
}

TEST_F(CoordinateSystemTest, OnceItIsDeletedViewsKeepTheirGroundAndTheDocumentHasItsOwnAgain) {
    constexpr std::uint32_t Y_UP = 1, Z_UP = 2, Z_DOWN = 5, OF_SYSTEM = 6;
    GetManager().SetCameraSmoothTime(0);
    const auto system = AddSystem();
    // Adds the present view to the list. The order of the calls counts, as GoToView finds views by
    // index: 0 is "Below" with Z_DOWN, 1 is "Measured" with the system's vertical.
    const auto capture = [this](const char* name) {
        GetManager().GetViews().AddUnique(
            m_core->GetViewManager()->CaptureView(*m_viewport, name, false));
    };
    Choose(u"Navigator.Camera.Vertical", Z_DOWN);
    capture("Below");
    Choose(u"Navigator.Camera.Vertical", Y_UP);
    DoubleClick(*system);
    capture("Measured");
    const QString path = m_folder.filePath("measured.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));

    const LitRef<CLitVornic> opened = MakeDocument();
    const auto viewport = LitMake<CLitViewport>();
    // The viewport joins before the model is opened, so that its navigator is there to take the
    // stored vertical mode.
    opened->GetViewportManager()->AddViewport(viewport.get());
    opened->GetIOManager()->OpenModel(path);
    opened->GetSceneManager()->UpdateScene();
    const CLitNavigator& navigator = *viewport->GetNavigator();
    EXPECT_EQ(navigator.GetVerticalMode(), OF_SYSTEM);
    CLitUICommands commands(viewport.get(), opened.get());
    commands.GoToView(0);
    EXPECT_EQ(navigator.GetVerticalMode(), Z_DOWN);
    commands.DeleteActors({FindTwin(*opened, *system)});
    commands.GoToView(1);
    // Not Y_UP, which is the document's own: the view keeps the vertical it was captured with,
    // though the system that gave it is gone.
    EXPECT_EQ(navigator.GetVerticalMode(), Z_UP);
    // Moves away to Z_DOWN first, so that Y_UP after the rewind can come from neither of the
    // views.
    commands.GoToView(0);
    const auto rewind = LitMake<CLitCmdChangeTimePos>(opened->GetKeyframer());
    rewind->SetFrame(0);
    rewind->Push();
    EXPECT_EQ(navigator.GetVerticalMode(), Y_UP);
    opened->GetViewportManager()->RemoveViewport(viewport.get());
}

TEST_F(CoordinateSystemTest, ViewsStillUseItOnceItsGroupStandsElsewhere) {
    const auto group = AddGroup("Door"), other = AddGroup("Frame");
    const auto system = LitMake<CLitCS>(m_core.get());
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    test::AddToScene(*system, group.get());
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.Enabled", true);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Measured", false));
    // Clears the active system before going to the view, so only the view can bring it back.
    const auto expectUsed = [&](const char* when) {
        GetScene().SetActiveCS({});
        CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
        EXPECT_EQ(GetScene().GetActiveCSObject(), system.get()) << when;
    };

    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->SetParent(group.get(), other.get());
    GetHistory().PushCommand(move);
    expectUsed("moved");
    // Steps back until the group has left its new parent. The count is left open, since going to
    // the view may have added steps after the move.
    while (group->GetParent() == other.get())
        GetHistory().Undo();
    expectUsed("undone");
}

TEST_F(CoordinateSystemTest, ViewsOfADocumentThatJoinsAnotherUseTheirOwn) {
    const auto system = AddSystem();
    test::ChangeValue<Flag>(*system, u"CoordinateSystem.Enabled", true);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Measured", false));
    const QString path = m_folder.filePath("other.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    // The document takes in its own saved copy, so there are two systems and two views with the
    // same origin. View 0 has to lead to the first system and view 1 to the one that came with the
    // file.
    m_core->GetIOManager()->OpenModel(path);
    GetScene().UpdateScene();
    for (const std::uint32_t view : {0, 1}) {
        GetScene().SetActiveCS({});
        CLitUICommands(m_viewport.get(), m_core.get()).GoToView(view);
        ASSERT_TRUE(GetScene().GetActiveCSObject());
        EXPECT_EQ(GetScene().GetActiveCSObject() == system.get(), view == 0);
    }
}

TEST_F(CoordinateSystemTest, ItsAxesKeepTheirSizeOnTheScreen) {
    AddSystem();
    // The last red pixel to the right of the center in the middle row, where the x axis runs when
    // seen from above. The background has no red, so 150 separates them.
    const auto measureRedAxis = [&](float height) {
        LookFrom({0, 0, 10}, height);
        Photograph();
        int length = 0;
        for (int x = WIDTH / 2; x < WIDTH; ++x)
            if (m_picture.pixelColor(x, HEIGHT / 2).red() > 150) length = x - WIDTH / 2;
        return length;
    };
    const int near = measureRedAxis(2);
    EXPECT_GT(near, 5);
    // The second view shows ten times the height. An axis with a fixed size in the world would
    // shrink to a tenth, say from 20 pixels to 2, far beyond the 1 allowed for rounding.
    EXPECT_NEAR(near, measureRedAxis(20), 1);
}

TEST_F(CoordinateSystemTest, ADraggedOriginSnapsToPartsAndOneUndoBringsItBack) {
    // A slope that rises along y.
    test::AddSolid(*m_core, {{0.5f, -0.8f, 1}, {1.9f, -0.8f, 1}, {0.5f, 0.8f, 2.6f}});
    const auto system = AddSystem();
    // A copy, because each later Photograph overwrites the fixture's picture.
    const QImage before = Photograph();
    GetSelections().Select(system.get());
    // On the slope z = y + 1.8, so y = -0.2 gives 1.6, and the normal {0, -1, 1} has the unit form
    // {0, -0.7071, 0.7071}. Beside the part, the origin stays at z = 0. Near a corner it takes the
    // corner's place but keeps its axes. With Alt it ignores the part under the pointer.
    const struct {
        QPoint m_to;
        Qt::KeyboardModifiers m_keys;
        sglVec3f m_origin, m_zAxis;
    } drags[] = {{Pixel(-1, 0.5), {}, {-1, 0.5f, 0}, {0, 0, 1}},
                 {Pixel(1, -0.2), {}, {1, -0.2f, 1.6f}, {0, -0.7071f, 0.7071f}},
                 {Pixel(0.56, -0.74), {}, {0.5f, -0.8f, 1}, {0, 0, 1}},
                 {Pixel(1, -0.2), Qt::AltModifier, {1, -0.2f, 0}, {0, 0, 1}}};
    for (const auto& drag : drags) {
        SCOPED_TRACE(testing::Message() << drag.m_origin);
        Press(Pixel(0, 0));
        MoveTo(drag.m_to, drag.m_keys);
        // Taken while the button is still down: the release must leave the system exactly where
        // the drag showed it.
        const CLitFrame dragged = system->GetLocalFrame();
        Release(drag.m_to, drag.m_keys);
        EXPECT_TRUE(dragged.IsNearTol(system->GetLocalFrame(), 1e-5));
        EXPECT_TRUE(IsNearPoint(drag.m_origin, dragged.GetOrigin(), 0.03f));
        EXPECT_TRUE(IsNearPoint(drag.m_zAxis, dragged.GetZAxis(), 0.001f));
        GetHistory().Undo();
        EXPECT_EQ(before, Photograph());
    }
}

TEST_F(CoordinateSystemTest, OnACutFaceItIsDroppedInTheSection) {
    AddBlock({0.5f, -0.8f, -1}, {1.9f, 0.8f, 1});
    test::AddPlane(*m_core, {0, 0, 0.2f}, {0, 0, -1});
    const auto system = AddSystem();
    Photograph();
    GetSelections().Select(system.get());
    const struct {
        // The block reaches up to z = 1 but is cut at 0.2, so the drop has to land on the section,
        // not on the part cut away. The second one is close to the section's corner and goes
        // there.
        sglVec3f m_to, m_origin;
    } drops[] = {{{1, -0.2f, 0}, {1, -0.2f, 0.2f}}, {{0.52f, -0.78f, 0}, {0.5f, -0.8f, 0.2f}}};
    for (const auto& [to, origin] : drops) {
        Press(Pixel(0, 0));
        MoveTo(Pixel(to.x, to.y));
        Release(Pixel(to.x, to.y));
        EXPECT_TRUE(IsNearPoint(origin, system->GetLocalFrame().GetOrigin(), 0.03f));
        EXPECT_TRUE(IsNearPoint({0, 0, 1}, system->GetLocalFrame().GetZAxis(), 0.001f));
        GetHistory().Undo();
    }
}

TEST_F(CoordinateSystemTest, SectionsLeaveItWhole) {
    AddSystem();
    const auto plane = test::AddPlane(*m_core, {1, 0, 0}, {-1, 0, 0});
    const auto countRed = [&](float x) {
        // y cross -z is -x, so the plane keeps facing the way it was added while it moves along x.
        plane->SetLocalFrame(CLitFrame({x, 0, 0}, {0, 1, 0}, {0, 0, -1}));
        Photograph();
        int count = 0;
        for (int row = 0; row < HEIGHT; ++row)
            for (int column = 0; column < WIDTH; ++column)
                count += m_picture.pixelColor(column, row).red() > 150;
        return count;
    };
    const int whole = countRed(1);
    EXPECT_GT(whole, 5);
    // If the cut applied to the system, 0.02 would leave a stub of the red axis and -0.1 nothing.
    // The count at x = 1 is the measure, and it must stay the same to the pixel.
    for (const float x : {0.02f, -0.1f})
        EXPECT_EQ(countRed(x), whole) << x;
}

TEST_F(CoordinateSystemTest, InAProductOfAnotherUnitItsOriginReadsTheSameOnceItIsDropped) {
    test::AddSolid(*m_core, {{0.5f, -0.8f, 1}, {1.9f, -0.8f, 1}, {0.5f, 0.8f, 2.6f}});
    const auto product = AddGroup("In another unit");
    product->SetLocalFrame(test::MakeScaled({2, 2, 2}));
    const auto system = LitMake<CLitCS>(m_core.get());
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    test::AddToScene(*system, product.get());
    // Read the way the properties are shown to the user, which is where the two units could get
    // mixed up.
    const auto readX = [&] {
        return dynamic_cast<Real&>(*FindShownProperty(*system, IdOf(u"CoordinateSystem.Ox")))
            .GetValue();
    };
    Photograph();
    GetSelections().Select(system.get());
    Press(Pixel(0, 0));
    MoveTo(Pixel(1, -0.2));
    Release(Pixel(1, -0.2));
    EXPECT_TRUE(IsNearPoint({0, -0.7071f, 0.7071f}, system->GetLocalFrame().GetZAxis(), 0.001f));
    // The group doubles everything, so a world x of 1 is 0.5 in its own units; the number shown
    // has to be 1. The tolerance covers the rounding of the drop to a pixel.
    EXPECT_NEAR(readX(), 1, 0.03);

    // Former versions have left axes of length 1.
    system->SetWorldFrame({{1, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    // Axes of length 1 in the world are half as long in the group's units. The number must not
    // depend on that, and without a pointer involved it has to be nearly exact.
    EXPECT_NEAR(readX(), 1, 1e-5);
}

} // namespace
