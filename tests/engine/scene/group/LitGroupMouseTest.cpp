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
    const QPoint press(110, 40), release(60, 65);
    EXPECT_FALSE(group->OnMouseDown(m_viewport.get(), press)) << "no mechanism";
    group->OnMouseMove(m_viewport.get(), press, release);
    GetScene().GetSceneRoot();
    EXPECT_TRUE(part->GetWorldFrame().GetOrigin().equals({-1, -0.5f, 0}, 1e-3));
}

TEST_F(LitGroupMouseTest, ADoorTurnsUntilThePointThatWasSeizedIsUnderThePointer) {
    const auto door = MakePart(MakeGeode({MakeLitTriangle()}));
    const auto pivot = LitMake<CLitPropEnum>(u"KinematicLink.Type");
    pivot->SetValue(1);
    door->SetLinkType(pivot.get());
    CLitKinematicManager& kinematics = *m_core->GetKinematicManager();
    kinematics.StartFreeDragging();
    Show();

    // From (0.6, 0.2) a quarter of a turn.
    const QPoint press(130, 40), release(90, 20);
    ASSERT_TRUE(door->OnMouseDown(m_viewport.get(), press));
    for (const QPoint& point : {QPoint(115, 22), release}) {
        door->OnMouseMove(m_viewport.get(), press, point);
        kinematics.Step();
    }
    const auto changes = LitMake<CLitPropertyMap>();
    door->OnMouseUp(m_viewport.get(), press, release, changes.get());
    kinematics.CommitDragInto(*changes);
    EXPECT_TRUE(door->GetWorldFrame().GetXAxis().equals({0, 1, 0}, 0.05));
    EXPECT_TRUE(door->GetWorldFrame().GetOrigin().equals({0, 0, 0}, 1e-4));

    EXPECT_TRUE(m_core->GetCommandManager()->Undo());
    GetScene().GetSceneRoot();
    EXPECT_TRUE(door->GetWorldFrame().GetXAxis().equals({1, 0, 0}, 1e-4));
}

} // namespace
