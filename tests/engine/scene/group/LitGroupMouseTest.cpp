/*
 * Drags groups and parts by mouse events and checks where they end up in the world. A plain group
 * shifts with the pointer straight from OnMouseMove. A part with a joint is handed to the
 * kinematic manager: OnMouseDown seizes it, OnMouseMove sets the goal and Step moves it as far as
 * the joint allows. Free dragging must be started before the press.
 */
#include "tests/engine/viewport/ViewportFixture.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropEnum.h"

namespace {

/// A unit is 50 pixels; the origin lies at (100, 50).
using LitGroupMouseTest = ViewportFixture;

TEST_F(LitGroupMouseTest, AGroupGoesWithThePointer) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}), group.get());
    Show();
    // The pointer goes 50 pixels left and 25 down, and pixels count downwards, so the group moves
    // by (-1, -0.5).
    const QPoint press(110, 40), release(60, 65);
    EXPECT_FALSE(group->OnMouseDown(m_viewport.get(), press)) << "no mechanism";
    group->OnMouseMove(m_viewport.get(), press, release);
    GetScene().GetSceneRoot();
    EXPECT_TRUE(part->GetWorldFrame().GetOrigin().equals({-1, -0.5f, 0}, 1e-3));
}

TEST_F(LitGroupMouseTest, ADoorTurnsUntilThePointThatWasSeizedIsUnderThePointer) {
    const auto door = MakePart(MakeGeode({MakeLitTriangle()}));
    const auto pivot = LitMake<CLitPropEnum>(u"KinematicLink.Type");
    // Type 1 is a pivot, as named in the enum of the next test.
    pivot->SetValue(1);
    door->SetLinkType(pivot.get());
    CLitKinematicManager& kinematics = *m_core->GetKinematicManager();
    kinematics.StartFreeDragging();
    Show();

    // From (0.6, 0.2) a quarter of a turn.
    const QPoint press(130, 40), release(90, 20);
    // In units the press is (0.6, 0.2) and the release (-0.2, 0.6), the same point turned by 90
    // degrees. The X axis must then point along Y while the hinge stays at the origin.
    ASSERT_TRUE(door->OnMouseDown(m_viewport.get(), press));
    for (const QPoint& point : {QPoint(115, 22), release}) {
        // The place of the press is handed over unchanged with each move, not the previous point.
        door->OnMouseMove(m_viewport.get(), press, point);
        kinematics.Step();
    }
    const auto changes = LitMake<CLitPropertyMap>();
    door->OnMouseUp(m_viewport.get(), press, release, changes.get());
    // The changes of the drag are committed after the button is released; a single Undo then takes
    // back the whole turn.
    kinematics.CommitDragInto(*changes);
    EXPECT_TRUE(door->GetWorldFrame().GetXAxis().equals({0, 1, 0}, 0.05));
    EXPECT_TRUE(door->GetWorldFrame().GetOrigin().equals({0, 0, 0}, 1e-4));

    EXPECT_TRUE(m_core->GetCommandManager()->Undo());
    GetScene().GetSceneRoot();
    EXPECT_TRUE(door->GetWorldFrame().GetXAxis().equals({1, 0, 0}, 1e-4));
}

TEST_F(LitGroupMouseTest, APartOnAJointFollowsThePointerWhereverItIsSeenFrom) {
    enum { PIVOT = 1, SLIDE = 3 };
    // Where the joint puts the part's own point (0.2, 0.7), that the pointer holds.
    const struct {
        const char* m_name;
        std::uint32_t m_type, m_axis;
        CLitFrame m_eye;
        // The lid turns about X: 0.7 at 60 degrees gives y = 0.35 and z = 0.606, and at 120
        // degrees y = -0.35 at the same height. The drawer slides along Y from 0.7 to 0.1.
        sglVec3f m_place;
    } cases[] = {
        {"a lid seen from above, opened by a third", PIVOT, 0, At(0, 0, 10), {0.2f, 0.35f, 0.606f}},
        {"the same, beyond the hinge", PIVOT, 0, At(0, 0, 10), {0.2f, -0.35f, 0.606f}},
        {"a drawer seen at an angle",
         SLIDE,
         1,
         CLitFrame({0, -8, 6}, {1, 0, 0}, {0, 0.6f, 0.8f}),
         {0.2f, 0.1f, 0}}};
    for (const auto& [name, type, axis, eye, place] : cases) {
        SCOPED_TRACE(name);
        const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
        const auto joint = LitMake<CLitPropEnum>(u"KinematicLink.Type");
        joint->SetValue(type);
        part->SetLinkType(joint.get());
        const auto direction = LitMake<CLitPropEnum>(u"KinematicLink.Axis");
        direction->SetValue(axis);
        part->SetLinkAxis(direction.get());
        CLitKinematicManager& kinematics = *m_core->GetKinematicManager();
        kinematics.StartFreeDragging();
        Show();
        m_viewport->GetCamera()->SetFrame(eye);
        m_viewport->RedrawNow();
        // Depth is dropped, so the joint has to supply it. For the tilted eye the drawer's y = 0.7
        // is seen at 0.42 and 0.1 at 0.06, so 18 pixels stand for a way of 0.6.
        const auto getPixel = [this](const sglVec3f& point) {
            const sglVec3f seen = m_viewport->GetCamera()->GetFrame().PointToLocal(point);
            return QPoint(100 + int(std::lround(50 * seen.x)), 50 - int(std::lround(50 * seen.y)));
        };
        const sglVec3f held{0.2f, 0.7f, 0};
        ASSERT_TRUE(part->OnMouseDown(m_viewport.get(), getPixel(held)));
        part->OnMouseMove(m_viewport.get(), getPixel(held), getPixel(place));
        kinematics.Step();
        const sglVec3f moved = part->GetWorldFrame().PointToGlobal(held);
        // Whole pixels are up to 0.01 of a unit off, so the tolerance must be wider than that.
        EXPECT_TRUE(moved.equals(place, 0.03)) << moved;
        kinematics.StopFreeDragging();
        // Otherwise the part would still be in the scene, in the way of the next case.
        GetRoot().RemoveChild(part.get());
    }
}

} // namespace
