/*
 * Bends a chain of links with the solver and compares where its points arrive with calculated
 * places. Arm builds the system: a root node on the base, then links of length 10 end to end. A
 * test gets a goal from Drag, moves its target with Pull, calls Solve and asks Moved where a point
 * has gone. Reset returns to the rest pose, while Update makes the solved pose the new one. Two
 * tests run in mirrored worlds as well, with unchanged numbers, since places are given in the
 * coordinates of the base.
 */
#include "engine/scene/kinematics/LitIKSystem.h"
#include "tests/engine/scene/TreeFixture.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace {

CLitLocation At(float x, float y, float z = 0) {
    CLitLocation location;
    location.Translate({x, y, z});
    return location;
}

/// The world, then its mirror images along each axis.
std::array<CLitFrame, 4> MakeMirrored() {
    std::array<CLitFrame, 4> frames;
    for (int axis = 0; axis < 3; ++axis) {
        sglMatrixf matrix;
        // 5 * axis is 0, 5 or 10, an element on the diagonal of the 4 x 4 matrix, so -1 reverses a
        // single axis. The frame at index 0 stays the world itself.
        matrix[5 * axis] = -1;
        frames[axis + 1].SetMatrix(matrix);
    }
    return frames;
}

/// An arm along X: each link turns about Z at the end of the one before, a length of 10 away. All
/// places are in the coordinates of its base.
class Arm {
public:
    explicit Arm(int count, const CLitFrame& place = {}) : m_place(place) {
        const auto base = LitMake<PlainGroup>("base");
        m_groups.push_back(base);
        const auto root = LitMake<CLitKineNode>(base.get());
        root->SetRest(Placed({}));
        m_system->SetRootNode(root);
        for (int i = 0; i < count; ++i) {
            // The base comes first in m_groups, so link i belongs to group i + 1, whose parent is
            // the group added just before.
            m_groups.push_back(AddGroup(*m_groups.back(), QString::number(i)));
            const auto link = LitMake<CLitKineLink>(m_groups.back().get());
            link->SetLocation(Placed(At(10.0f * float(i), 0)));
            m_system->AddNode(link);
        }
    }

    CLitKineLink& Link(int i) { return *m_system->GetNodes()[std::size_t(i)]; }

    /// A goal for the end of a link, 10 away from its pivot.
    LitRef<CLitKineGoal> Drag(int i) {
        const auto goal = LitMake<CLitKineGoal>();
        goal->SetLink(&Link(i));
        // Link i begins at 10 * i and ends 10 further on: for link 2 that is 30.
        goal->SetStart(m_place.GetMatrix() *
                       sglMatrixf::translation({10.0f * float(i) + 10, 0, 0}));
        m_system->AddGoal(goal);
        return goal;
    }
    void Pull(CLitKineGoal& goal, const sglVec3f& target) {
        goal.SetTarget(m_place.GetMatrix() * sglMatrixf::translation(target));
        // The target changes on the goal, so the system has to be told that its last solution is
        // out of date.
        m_system->SetNeedsSolution();
    }

    /// Where a point that was there at rest has gone with the link.
    sglVec3f Moved(int i, const sglVec3f& point) {
        const CLitKineLink& link = Link(i);
        // Read from the inside out: from the base to the world, into the link as it was at rest,
        // out again through the link as it is now, and back to the base. With link 0 turned by 90
        // degrees, {10, 0, 0} gives {0, 10, 0}.
        return m_place.PointToLocal(link.GetCurrent().GetFrame().PointToGlobal(
            link.GetRest().GetFrame().PointToLocal(m_place.PointToGlobal(point))));
    }

    LitRef<CLitIKSystem> m_system = LitMake<CLitIKSystem>();
    std::vector<LitRef<PlainGroup>> m_groups;

private:
    CLitLocation Placed(CLitLocation location) const {
        location.ApplyMatrix(m_place.GetMatrix());
        return location;
    }

    const CLitFrame m_place;
};

#define EXPECT_NEAR_POINT(a, b, tolerance)                                                         \
    EXPECT_LT((a).distance(b), tolerance) << (a) << " instead of " << (b)

} // namespace

TEST(LitIKSystem, reaches_what_is_within_reach_and_points_at_the_rest) {
    Arm arm(3);
    const auto goal = arm.Drag(2);
    EXPECT_TRUE(arm.m_system->Solve()) << "the goal is where it starts";
    EXPECT_EQ(arm.Moved(2, {30, 0, 0}), (sglVec3f{30, 0, 0}));

    // These are about 22, 19 and 19 away from the base, within the 30 that three links can span.
    for (const sglVec3f& target :
         {sglVec3f{20, 10, 0}, sglVec3f{-15, 12, 0}, sglVec3f{5, -18, 0}}) {
        arm.Pull(*goal, target);
        EXPECT_TRUE(arm.m_system->NeedsSolution());
        EXPECT_TRUE(arm.m_system->Solve());
        EXPECT_FALSE(arm.m_system->NeedsSolution());
        EXPECT_NEAR_POINT(arm.Moved(2, {30, 0, 0}), target, 1e-3);
        // The joint between the first two links, carried once by one and once by the other: the
        // chain must not come apart.
        EXPECT_NEAR_POINT(arm.Moved(0, {10, 0, 0}), arm.Moved(1, {10, 0, 0}), 1e-4);
    }
    arm.Pull(*goal, {0, 90, 0});
    // False means that the goal was not reached. The arm has still moved as near as it can,
    // stretched to its 30 towards the target.
    EXPECT_FALSE(arm.m_system->Solve());
    EXPECT_NEAR_POINT(arm.Moved(2, {30, 0, 0}), (sglVec3f{0, 30, 0}), 0.1);

    EXPECT_TRUE(arm.m_system->HasMoved());
    arm.m_system->Reset();
    EXPECT_FALSE(arm.m_system->HasMoved());
    EXPECT_EQ(arm.Moved(2, {30, 0, 0}), (sglVec3f{30, 0, 0}));
}

TEST(LitIKSystem, joints_stop_at_their_limits) {
    struct Case {
        const char* name;
        // An index into the freedoms of a link: 0 to 2 shift along x, y and z, 3 to 5 turn about
        // them.
        int freedom;
        double min, max;
        sglVec3f target, reached;
    };
    const float c = 10 * std::cos(1.0f), s = 10 * std::sin(1.0f);
    // The first turn wants almost half a circle and stops at 1 radian. Limits given as 0.5 and -1
    // count as -1 to 0.5. The shift ends at 10 + 4 = 14. Limits of 3 to 4 leave out the rest pose
    // at 0, which stays allowed all the same, so a pull to -5 leaves the link where it is.
    const Case cases[] = {
        {"turn", 5, -0.5, 1, {-10, 1, 0}, {c, s, 0}},
        {"limits the wrong way round", 5, 0.5, -1, {-10, -1, 0}, {c, -s, 0}},
        {"a wheel", 5, -3.14159, 3.14159, {-10, 0.1f, 0}, {-10, 0.1f, 0}},
        {"shift", 0, 0, 4, {30, 5, 0}, {14, 0, 0}},
        {"rest counts as allowed", 1, 3, 4, {10, -5, 0}, {10, 0, 0}},
    };
    for (const CLitFrame& place : MakeMirrored()) {
        for (const Case& test : cases) {
            Arm arm(1, place);
            CLitKineLink& link = arm.Link(0);
            link.m_bFree = {};
            link.m_bFree[std::size_t(test.freedom)] = true;
            link.m_fMin[std::size_t(test.freedom)] = test.min;
            link.m_fMax[std::size_t(test.freedom)] = test.max;
            link.m_bBoundariesActive = true;
            const auto goal = arm.Drag(0);
            arm.Pull(*goal, test.target);
            arm.m_system->Solve();
            EXPECT_NEAR_POINT(arm.Moved(0, {10, 0, 0}), test.reached, 0.01)
                << test.name << ", X " << place.GetXAxis() << ", Y " << place.GetYAxis();
        }
    }
}

TEST(LitIKSystem, limits_hold_past_half_a_turn_drag_after_drag) {
    Arm arm(1);
    CLitKineLink& link = arm.Link(0);
    link.m_bBoundariesActive = true;
    link.m_fMin[5] = 0;
    // More than half a turn. Read from the orientation alone, 3.5 would look like 3.5 - 6.28 =
    // -2.78 and seem to be below the minimum.
    link.m_fMax[5] = 4.5;
    const auto goal = arm.Drag(0);
    const struct {
        float target, reached;
    } drags[] = {{2, 2}, {3.5f, 3.5f}, {5, 4.5f}, {3, 3}, {1, 1}, {-0.5f, 0}};
    for (const auto& [target, reached] : drags) {
        arm.Pull(*goal, sglVec3f{std::cos(target), std::sin(target), 0} * 10.0f);
        arm.m_system->Solve();
        EXPECT_NEAR_POINT(link.GetCurrent().GetFrame().GetXAxis(),
                          (sglVec3f{std::cos(reached), std::sin(reached), 0}), 1e-3);
        // The next drag starts from this pose, yet the limits still count from the first one: 3.5
        // is reached from 2, and 5 stops at 4.5.
        arm.m_system->Update();
    }
}

TEST(LitIKSystem, a_ball_joint_turns_about_every_axis_within_its_limits) {
    for (const CLitFrame& place : MakeMirrored()) {
        Arm arm(1, place);
        CLitKineLink& link = arm.Link(0);
        link.m_bFree = {false, false, false, true, true, true};
        const auto goal = arm.Drag(0);
        // Exactly 10 from the pivot, since 36 + 64 = 100, so the end can reach it.
        arm.Pull(*goal, {0, 6, 8});
        EXPECT_TRUE(arm.m_system->Solve());
        EXPECT_NEAR_POINT(arm.Moved(0, {10, 0, 0}), (sglVec3f{0, 6, 8}), 1e-3);

        arm.m_system->Reset();
        link.m_bBoundariesActive = true;
        // Turning X towards +Z is a negative turn about Y, so the minimum is the limit that holds
        // here: the end rises to 10 * sin(0.5) = 4.79 instead of 10.
        link.m_fMin[4] = -0.5;
        link.m_fMax[4] = 0.2;
        arm.Pull(*goal, {0, 0, 10});
        arm.m_system->Solve();
        EXPECT_NEAR(arm.Moved(0, {10, 0, 0}).z, 10 * std::sin(0.5), 0.01);
    }
}

TEST(LitIKSystem, a_pinned_hand_stays_while_the_arm_moves) {
    Arm arm(5);
    for (int i = 0; i < 5; ++i)
        arm.Link(i).m_bFree[5] = true;
    // A bent arm can give way.
    const auto hand = arm.Drag(4);
    arm.Pull(*hand, {25, 20, 0});
    ASSERT_TRUE(arm.m_system->Solve());
    arm.m_system->Update();
    EXPECT_FALSE(arm.m_system->HasMoved());

    // Taken after Update, so this is the bent pose. The hand's goal is still in the system and
    // gets its new start from it as well.
    const CLitLocation held = arm.Link(4).GetRest();
    arm.Link(4).m_bPinned = true;
    hand->SetStart(held.GetFrame().GetMatrix());
    const sglVec3f elbow = arm.Link(2).GetRest().GetFrame().GetOrigin();
    const auto drag = LitMake<CLitKineGoal>();
    // The end of link 1 is the pivot of link 2, which is why the elbow is read from link 2.
    drag->SetLink(&arm.Link(1));
    drag->SetStart(sglMatrixf::translation(elbow));
    arm.m_system->AddGoal(drag);
    arm.Pull(*drag, elbow + sglVec3f{0.5f, 0.5f, 0});
    arm.m_system->Solve();
    EXPECT_TRUE(arm.Link(4).GetCurrent().GetFrame().IsNearTol(held.GetFrame(), 0.05));
    // The pull is 0.71 long. The elbow need not arrive, but it has to follow visibly while the
    // pinned hand stays within 0.05.
    EXPECT_GT(arm.Link(2).GetCurrent().GetFrame().GetOrigin().distance(elbow), 0.3f);
}

TEST(LitIKSystem, has_nothing_to_solve_without_links_goals_or_freedom) {
    const auto system = LitMake<CLitIKSystem>();
    EXPECT_FALSE(system->SetRootNode(nullptr));
    EXPECT_FALSE(system->AddNode(nullptr));
    EXPECT_FALSE(system->AddGoal(nullptr));
    EXPECT_FALSE(system->Solve());
    Arm arm(1);
    EXPECT_FALSE(arm.m_system->Solve());
    arm.Link(0).m_bFree = {};
    arm.Drag(0);
    arm.m_system->SetNeedsSolution();
    EXPECT_FALSE(arm.m_system->Solve());
    // The request is settled even though nothing could be solved, so a caller that waits for it
    // doesn't go on forever.
    EXPECT_FALSE(arm.m_system->NeedsSolution());
}
