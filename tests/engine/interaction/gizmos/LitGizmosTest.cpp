/*
 * Drives the move and turn gizmos through a real view: pointer presses, drags and typed values go
 * in, and world frames, pivots and animation keys are read back. Install puts a gizmo factory with
 * chosen options into the selections and selects the objects. Pull then drags a handle, and Place,
 * GetTurn and GetPivot tell where things have gone. The view shows 200 pixels per unit with the
 * world's origin at CENTER, so a drag of 100 pixels to the right is worth 0.5 along x. The
 * expected numbers rest on this scale, and Undo is used to show that a pull is one step of the
 * history.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/interaction/gizmos/LitGizFactTransform.h"
#include "engine/interaction/gizmos/LitGizTransform.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/LitViewProperties.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QtMath>

namespace {

/// Gizmos are 100 pixels, or half a unit, in size.
class LitGizmosTest : public TextFixture {
protected:
    // The handles are aimed at by fixed pixel offsets, which hold only for this size.
    LitGizmosTest() { CLitPreferences::GetInstance().SetGizmosSize(100); }

    // The factory goes in before the selection, so that the objects are selected with these
    // options. The view is drawn last, because the tests aim at what is on the screen.
    void Install(const LitGizmoOptions& options, const Objects& objects) {
        const auto factory = LitMake<CLitGizFactTransform>(&GetSelections());
        // Assigns just the options part of the factory and leaves the rest of it as it was made.
        static_cast<LitGizmoOptions&>(*factory) = options;
        GetSelections().SetConstraintServer(factory.get());
        LitValue<CLitSelection> selection;
        *selection += CLitSelection::ObjectList(objects.begin(), objects.end());
        GetSelections().Select(*selection, true);
        Look();
    }
    // Degrees run counterclockwise from the right. The sine is negated because y grows downwards
    // on the screen: a radius of 180 at 272 degrees is 6 pixels to the right of the centre and 180
    // below it.
    static QPoint Around(const QPoint& center, double radius, double degrees) {
        const double angle = qDegreesToRadians(degrees);
        return center + QPointF(radius * std::cos(angle), -radius * std::sin(angle)).toPoint();
    }
    /// A quick drag leaves the gizmo on the pointer until the next press.
    void Pull(const QPoint& from, const QPoint& to) {
        Drag(from, to);
        // The click is at the end of the drag, so it lets go of the gizmo without moving it
        // further.
        if (GetSelections().GetManipulator()) Click(to);
        Look();
    }
    // The scene's root is asked for before the frame is read, and its result is dropped: the call
    // is there for what it does itself.
    const CLitFrame& Place(const CLitKAssyGroup& group) {
        GetScene().GetSceneRoot();
        return group.GetWorldFrame();
    }
    // Reads the turn about z from the direction of the x axis, in degrees from -180 to 180. A turn
    // of 225 would read as -135.
    double GetTurn(const CLitKAssyGroup& group) {
        const sglVec3f x = Place(group).GetXAxis();
        return qRadiansToDegrees(std::atan2(x.y, x.x));
    }
    // Needs a selection with a gizmo; with several gizmos it tells of the first.
    sglVec3f GetPivot() { return GetSelections().GetGizmos().at(0)->GetWorldFrame().GetOrigin(); }
    // Needs a handle that has been clicked and is still active. The first modifier must hold a
    // float, otherwise the cast throws. Angles are given in radians.
    void TypeValue(float value) {
        CLitModifierList list;
        GetSelections().GetManipulator()->GetModifiers(list, false);
        auto& property = dynamic_cast<CLitPropNumerical<float>&>(*list.at(0)->GetProperty());
        property.SetValue(value);
        list[0]->Apply(&property);
    }

    // 80 pixels are 0.4 units, which is on the x arrow but short of its end at 100.
    static constexpr QPoint CENTER{300, 200}, ARROW_X{80, 0};
    static constexpr LitGizmoOptions ROTATION{LitGizmoKind::LIT_ROTATION};
};

} // namespace

TEST_F(LitGizmosTest, TheClipPlanesLeaveRoomForTheGizmo) {
    // Smaller than the arrow that points at the viewer, who is 10 units away.
    const auto part = AddPart<CLitActorMesh>({MakeRectangle({-0.02, -0.02, 0.04, 0.04})});
    Install({}, {part.get()});
    m_viewport->GetNavigator()->UpdateClipPlanes();
    // The arrow reaches half a unit towards the viewer, from 10 to 9.5 units away. The flat part
    // alone would allow a near plane behind the arrow's tip.
    EXPECT_LE(m_viewport->GetCamera()->GetNear(), 9.5);
}

TEST_F(LitGizmosTest, AnArrowThatPointsAtTheViewerFollowsThePointersHeight) {
    const auto part = AddMesh("Plate", 0, 0);
    // Straight at the viewer, and tipped slightly to either side: the lean must not change the
    // sign or the size of the move.
    for (const float lean : {0.0f, 0.02f, -0.02f}) {
        CLitFrame frame;
        frame.SetFromOriginAndZAxis({}, {lean, 0, 1});
        // Puts the plate back to the origin, or the pulls would add up.
        part->SetWorldFrame(frame);
        Install({}, {part.get()});
        Pull(CENTER, CENTER + QPoint(30, 40));
        const sglVec3f place = Place(*part).GetOrigin();
        // The 30 pixels sideways don't count. The 40 pixels down are 40 / 200 = 0.2 towards the
        // viewer.
        EXPECT_TRUE(place.equals({0, 0, 0.2f}, 0.01)) << lean << ": " << place;
    }
}

TEST_F(LitGizmosTest, AnArrowMovesAlongItsAxisInOneStep) {
    const auto parent = AddGroup("Turned");
    // The parent is off the origin and turned by a quarter, so a move along the world's x is one
    // along another axis in its space.
    parent->SetLocalFrame({{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}});
    const auto part = AddMesh("Plate", 0, 0, parent.get());
    // Cancels the parent's frame: the part starts at the world's origin.
    part->SetWorldFrame({});
    Install({}, {part.get()});

    // A strip of the x arrow's shaft, left of where the pointer will rest, compared before and
    // while the pointer is on the arrow.
    const QRect shaft(CENTER + QPoint(50, -3), QSize(20, 7));
    const QImage plain = Look().copy(shaft);
    MoveTo(CENTER + ARROW_X);
    ASSERT_TRUE(GetSelections().GetActiveGizmo());
    m_viewport->RedrawNow(LIT_REDRAW_REPAINT);
    EXPECT_NE(m_window.screen()->grabWindow(m_window.winId()).toImage().copy(shaft), plain)
        << "highlighted";
    Press(CENTER + ARROW_X);
    MoveTo(CENTER + ARROW_X + QPoint(50, 30));
    Look();
    // 50 pixels along the arrow are 0.25; the 30 pixels across it are dropped.
    EXPECT_TRUE(Place(*part).GetOrigin().equals({0.25f, 0, 0}, 1e-4)) << "on the way";
    // Escape comes while the button is still down, and the part has to be back before any step is
    // made.
    Type(Qt::Key_Escape);
    Release(CENTER);
    EXPECT_TRUE(Place(*part).GetOrigin().equals({}, 1e-6));

    Look();
    Pull(CENTER + ARROW_X, CENTER + ARROW_X + QPoint(100, 30));
    EXPECT_TRUE(Place(*part).GetOrigin().equals({0.5f, 0, 0}, 1e-4));
    EXPECT_TRUE(GetPivot().equals({0.5f, 0, 0}, 1e-4));
    GetHistory().Undo();
    EXPECT_TRUE(Place(*part).GetOrigin().equals({}, 1e-6));

    // The disc moves within its plane.
    Look();
    // The pointer goes 100 pixels to the left and 50 up, which is -0.5 and 0.25.
    Pull(CENTER + QPoint(25, -25), CENTER + QPoint(-75, -75));
    EXPECT_TRUE(Place(*part).GetOrigin().equals({-0.5f, 0.25f, 0}, 1e-4));
}

TEST_F(LitGizmosTest, ARingTurnsAndSnapsNearEighthsOfATurn) {
    const auto part = AddMesh("Plate", 0, 0);
    Install(ROTATION, {part.get()});
    const struct {
        bool snapping;
        // 47 is 2 degrees from 45 and snaps, as does -88 to -90. 52 is 7 degrees off and stays,
        // and so does 47 without snapping.
        double dragged, turned;
    } cases[] = {{true, 47, 45}, {true, 52, 52}, {true, -88, -90}, {false, 47, 47}};
    for (const auto& [snapping, dragged, turned] : cases) {
        m_core->GetSnapManager()->SetAngleSnapping(snapping);
        // The ring is grabbed at 225 degrees, about 60 pixels out, and let go 180 pixels out, as
        // just the angle matters. The longer radius also lessens the error of whole pixels.
        Pull(CENTER + QPoint(-42, 42), Around(CENTER, 180, 225 + dragged));
        // Free turns keep the rounding of the pointer to pixels, hence a whole degree of
        // tolerance. Snapped ones must be exact.
        EXPECT_NEAR(GetTurn(*part), turned, turned == dragged ? 1 : 1e-3);
        GetHistory().Undo();
        EXPECT_NEAR(GetTurn(*part), 0, 1e-4);
        Look();
    }
}

TEST_F(LitGizmosTest, ARingThatIsSeenEdgeOnIsTurnedByItsNearSide) {
    const auto part = AddMesh("Plate", 0, 0);
    Install(ROTATION, {part.get()});
    const int reach = 30; // Half of the ring's radius.
    Pull(CENTER + QPoint(0, reach), CENTER - QPoint(0, reach));
    // At half the radius the near side is 30 degrees off the line of sight, so going from one side
    // to the other turns by 60 degrees about x. The y axis becomes (0, cos 60, -sin 60).
    EXPECT_TRUE(Place(*part).GetYAxis().equals({0, 0.5f, -0.866f}, 0.02));
}

TEST_F(LitGizmosTest, SeveralObjectsKeepTheirPivot) {
    const auto left = AddMesh("Left", -0.5f, 0), right = AddMesh("Right", 0.5f, 0);
    // With pivot editing on, the drag moves the gizmo and leaves the parts.
    Install({.m_bPivotEdit = true}, {left.get(), right.get()});
    Pull(CENTER + ARROW_X, CENTER + ARROW_X + QPoint(100, 0));
    EXPECT_TRUE(Place(*left).IsIdentity());
    EXPECT_TRUE(GetPivot().equals({0.5f, 0, 0}, 1e-4));

    // Changes the options in the factory that is in use. Install would put a new one in its place.
    static_cast<LitGizmoOptions&>(
        dynamic_cast<CLitGizFactTransform&>(*GetSelections().GetConstraintServer())) = ROTATION;
    GetSelections().RefreshSelection();
    Look();
    // The pivot was moved by 100 pixels, so the ring is now found around this point.
    const QPoint pivot = CENTER + QPoint(100, 0);
    Pull(pivot + QPoint(-42, 42), Around(pivot, 100, 315));
    // From 225 to 315 degrees is a quarter turn about (0.5, 0). The point one unit to the left of
    // it ends one unit below it.
    EXPECT_TRUE(Place(*left).PointToGlobal({-0.5f, 0, 0}).equals({0.5f, -1, 0}, 1e-4));
    GetHistory().Undo();
    EXPECT_TRUE(Place(*left).IsNear({}));
    // Moving the pivot was a step of its own, before the turn.
    GetHistory().Undo();
    EXPECT_TRUE(GetPivot().equals({}, 1e-4));
}

TEST_F(LitGizmosTest, WhatHasBeenHiddenSinceStaysUnlessItsAssemblyIsMoved) {
    const auto unit = AddGroup("Unit");
    const auto lid = AddMesh("Lid", -0.5f, 0, unit.get()), seal = AddMesh("Seal", 0, 0, unit.get()),
               other = AddMesh("Other", 0.5f, 0);
    Install({}, {unit.get(), other.get()});
    // Both are hidden after they were selected, one as a child of a selected group and one as a
    // selected object itself.
    seal->SetVisibilityMode(LIT_MODE_HIDDEN);
    other->SetVisibilityMode(LIT_MODE_HIDDEN);
    Look();
    EXPECT_TRUE(GetPivot().equals({}, 1e-4)) << "that of the assembly alone";
    Pull(CENTER + ARROW_X, CENTER + ARROW_X + QPoint(100, 0));
    // The hidden seal goes along, since the frame of its group is what moves.
    for (const auto& moved : {lid, seal})
        EXPECT_TRUE(Place(*moved).GetOrigin().equals({0.5f, 0, 0}, 1e-4));
    EXPECT_TRUE(Place(*other).IsIdentity());
}

TEST_F(LitGizmosTest, WithLocalAxesEachObjectGoesItsOwnWay) {
    const auto plain = AddMesh("Plain", 0, 0), turned = AddMesh("Turned", 0, 0);
    // Its own x axis points along the world's y.
    turned->SetLocalFrame({{0, -0.6f, 0}, {0, 1, 0}, {-1, 0, 0}});
    Install({.m_bLocalAxes = true, .m_bPerObject = true}, {plain.get(), turned.get()});
    EXPECT_EQ(GetSelections().GetGizmos().size(), 2u);
    Pull(CENTER + ARROW_X, CENTER + ARROW_X + QPoint(100, 0));
    EXPECT_TRUE(Place(*plain).GetOrigin().equals({0.5f, 0, 0}, 1e-4));
    // The pull on the first gizmo is worth 0.5 along the own x of both objects: here -0.6 + 0.5 =
    // -0.1 along y.
    EXPECT_TRUE(Place(*turned).GetOrigin().equals({0, -0.1f, 0}, 1e-4));
}

TEST_F(LitGizmosTest, ATypedFullTurnSetsThreeKeysInOneStep) {
    const auto part = AddMesh("Plate", 0, 0);
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    CLitFList<CLitView>& views = m_core->GetViewportManager()->GetViews();
    for (const bool isInView : {false, true}) {
        SCOPED_TRACE(isInView ? "in a view of the camera" : "in the animation");
        m_core->GetKeyframer()->SetTimePos(60, nullptr, true);
        if (isInView) {
            const auto camera = LitMake<CLitViewProperties>();
            camera->SetObject(false);
            views.AddUnique(m_core->GetViewManager()->CreateViewWithProperties(*camera, *m_viewport,
                                                                               "Camera", false));
            CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
        }
        Install(ROTATION, {part.get()});
        // A click on the ring without a drag makes it the handle that the typed value goes to.
        Click(CENTER + QPoint(-42, 42));
        TypeValue(qDegreesToRadians(360.f));
        EXPECT_FALSE(GetSelections().IsInteracting());
        const CLitTrack* const track = part->GetTrack(IdOf(u"Actor.Location"));
        ASSERT_TRUE(track);
        // A full turn ends as it began, so a key at 60 alone would show no motion. Keys at each
        // third carry 120 degrees apiece.
        for (const int frame : {20, 40, 60})
            EXPECT_TRUE(track->GetKeyMap()->HasKey(frame)) << frame;
        EXPECT_EQ(bool(m_core->GetCurrentView()), isInView);
        m_core->GetKeyframer()->SetTimePos(20, nullptr, true);
        EXPECT_NEAR(GetTurn(*part), 120, 0.01);
        GetHistory().Undo();
        // One undo takes back all the keys, and the track with them. The next pass therefore
        // starts without one.
        EXPECT_FALSE(part->GetTrack(IdOf(u"Actor.Location")));
    }
}

TEST_F(LitGizmosTest, AJointFollowsOnlyAsItCan) {
    const auto door = AddMesh("Door", 0, 0);
    Set<CLitPropEnum>(*door, u"KinematicLink.Type", 1u);
    m_core->GetKinematicManager()->StartFreeDragging();
    Install({}, {door.get()});
    // Seen from the origin, the pointer goes from 26.6 to 116.6 degrees at the same distance, a
    // quarter turn.
    Pull(CENTER + QPoint(40, -20), CENTER + QPoint(-20, -40));
    // The move gizmo was pulled, yet the joint keeps the door's origin and lets it turn instead.
    EXPECT_TRUE(Place(*door).GetOrigin().equals({}, 1e-4));
    EXPECT_NEAR(GetTurn(*door), 90, 5);
    GetHistory().Undo();
    EXPECT_NEAR(GetTurn(*door), 0, 1e-3);
}
