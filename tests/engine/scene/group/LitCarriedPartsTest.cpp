/*
 * Drives a scene of nested groups and parts through a thousand random rounds and compares what the
 * engine keeps with values worked out afresh. In a round, Change alters up to two parts, Move
 * shifts one group, and GetSceneRoot brings the scene up to date. Check then walks the tree from
 * the root, multiplying local frames on the way down and merging boxes on the way up. The test
 * body compares the visible box and the moves that observers were told of.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/state/sglFrontFace.h"

#include <random>

namespace {

struct Moves : CLitIObsActor {
    // Asking the parent for its bound here makes it answer while others in the branch may not have
    // moved yet. Check finds out later if such an early box was kept.
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation*) override {
        // Half-way through a publishing.
        group->GetParent()->AsKGroup()->GetBound();
        m_moved.insert(group);
    }
    void OnInterpolationModeChanged(CLitKAssyGroup*, CLitPropEnum*) override {}
    std::set<const CLitKAssyGroup*> m_moved;
};

class LitCarriedPartsTest : public ActorFixture {
protected:
    void SetUp() override {
        ActorFixture::SetUp();
        // Index i / 2 makes the tree: group 0 hangs in the root, 1 in 0, and both 2 and 3 in 1.
        // The parts are dealt out by i % 4, ten to a group.
        for (int i = 0; i < 4; ++i) {
            m_groups.push_back(LitMake<CLitKAssyGroup>(m_core.get()));
            (i ? m_groups[i / 2].get() : &GetRoot())->AddChild(m_groups.back().get());
        }
        for (int i = 0; i < 40; ++i) {
            m_parts.push_back(LitMake<CLitActorMesh>(m_core.get()));
            m_parts.back()->SetGeode(MakeGeode({MakeTriangle()}).get());
            m_groups[i % 4]->AddChild(m_parts.back().get());
        }
        LitActorList actors;
        GetScene().TakeIn({m_groups.front().get()}, actors);
    }

    // Gives 0 to count - 1, so count must be above zero. The fixed seed and the plain remainder
    // make a failing round repeatable.
    int Draw(int count) { return int(m_random() % unsigned(count)); }

    /// Shifted, and at times mirrored: boxes stay exact.
    CLitFrame DrawFrame() {
        // Whole numbers from 0 to 19 keep the products of such matrices exact in float, which lets
        // Check compare with EXPECT_EQ.
        sglMatrixf matrix = sglMatrixf::translation({float(Draw(20)), float(Draw(20)), 0});
        if (Draw(4) == 0) matrix[0] = -1;
        CLitFrame frame;
        frame.SetMatrix(matrix);
        return frame;
    }

    void Move(CLitKAssyGroup& group) {
        CLitLocation location = group.GetLocalLocation();
        location.SetFrame(DrawFrame(), true);
        const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
        property->SetValue(location);
        group.SetLocation(property.get());
    }

    // Draws 7 and 8 both end in the default, so a move to another group comes up twice as often as
    // each other change.
    void Change(CLitActorMesh& part) {
        switch (Draw(9)) {
        case 0:
            return Move(part);
        case 1:
            return part.SetLocalFrame(DrawFrame());
        case 2:
            return part.SetLocalAttachedFrame(DrawFrame());
        case 3:
            if (part.GetObservers().empty()) return part.AddObserver(&m_moves);
            return part.RemoveObserver(&m_moves);
        case 4:
            return m_core->GetViewportManager()->SetActorVisibilityMode(
                &part, part.IsVisible() ? LIT_MODE_HIDDEN : LIT_MODE_SHOWN);
        case 5:
            // The new parent can be the part itself or one below it. The test counts on AddChild
            // to keep the tree free of loops, or Check would never return.
            m_parts[Draw(40)]->AddChild(&part);
            return;
        case 6:
            // The geode is exchanged while the part is out of the scene, and a hidden part isn't
            // put back.
            GetScene().RemoveActor(&part);
            part.SetGeode(MakeGeode({MakeTriangle(float(Draw(9)))}).get());
            if (part.IsVisible()) GetScene().AddActor(&part);
            return part.SetDirty(LIT_NODE_ALL);
        default:
            m_groups[Draw(4)]->AddChild(&part);
        }
    }

    /// Answers the box of everything in the branch, as it must be.
    CLitBBox Check(CLitKAssyGroup& group, const sglMatrixf& above, CLitBBox& shown) {
        const sglMatrixf world = above * group.GetLocalFrame().GetMatrix();
        EXPECT_EQ(group.GetWorldFrame().GetMatrix(), world);
        // The world origin of the group must come back as zero, which shows that the inverse was
        // renewed along with the matrix.
        EXPECT_EQ(group.GetWorldFrame().PointToLocal(world.column(3)), sglVec3f());
        // The pivot is held in the space of the parent, so it is multiplied by above and not by
        // world.
        if (const CLitFrame* pivot = group.GetLocalLocation().FindAttachedFrame()) {
            EXPECT_EQ(group.GetWorldAttachedFrame().GetMatrix(), above * pivot->GetMatrix());
        }
        CLitBBox own;
        CLitActor* const part = group.AsActor();
        if (part) {
            own = part->GetDrawablesBound();
            // Two mirrored frames on the way down cancel out, so the front face is expected by the
            // sign of the whole product.
            own.Transform(world);
            EXPECT_EQ(bool(FindStatelet<sglFrontFace>(*part->GetDrawables().front())),
                      CLitFrame::IsMirrored(world));
        }
        CLitBBox box = own;
        for (CLitAssyNode& child : group.GetChildren())
            box.Merge(Check(*child.AsKGroup(), world, shown));
        // A part answers for its own drawables alone, even if other parts hang in it; a plain
        // group answers for its whole branch.
        EXPECT_EQ(group.GetWorldBound().min, (part ? own : box).min);
        EXPECT_EQ(group.GetWorldBound().max, (part ? own : box).max);
        if (part && part->IsVisible()) {
            EXPECT_EQ(part->FindOwnTransform()->getMatrix(), world);
            const sglSphereBound<float>& all = GetScene().GetSceneRoot()->getBound();
            EXPECT_LT(all.center.distance(part->GetWorldDrawablesBound().GetCenter()), all.radius);
            shown.Merge(own);
        }
        return box;
    }

    std::mt19937 m_random{1};
    // Declared before the parts and so destroyed after them, as they may still hold its address.
    Moves m_moves;
    std::vector<LitRef<CLitKAssyGroup>> m_groups;
    std::vector<LitRef<CLitActorMesh>> m_parts;
};

TEST_F(LitCarriedPartsTest, PartsFollowTheirGroupsWhateverHappensBetweenTwoMoves) {
    for (int round = 0; round < 1000 && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        for (int changes = Draw(3); changes > 0; --changes)
            Change(*m_parts[Draw(40)]);
        // About half of the rounds publish the changes first; the others leave them to be
        // published together with the move.
        if (Draw(2)) GetScene().GetSceneRoot();
        CLitKAssyGroup& moved = *m_groups[Draw(4)];
        const CLitFrame before = moved.GetLocalFrame();
        m_moves.m_moved.clear();
        Move(moved);
        GetScene().GetSceneRoot();

        CLitBBox shown;
        Check(GetRoot(), sglIdentity<float>, shown);
        // The known box may be larger than what is shown, but never smaller.
        const CLitBBox known = m_core->GetViewportManager()->GetVisibleBox();
        EXPECT_TRUE(known.Contains(shown.min) && known.Contains(shown.max));
        // The draw can hit the frame that the group already had, and then there is no move to tell
        // of.
        if (moved.GetLocalFrame() == before) continue;
        for (const auto& part : m_parts)
            if (!part->GetObservers().empty() && CLitAssyNode::IsInBranch(&moved, part.get())) {
                EXPECT_TRUE(m_moves.m_moved.count(part.get()));
            }
    }
}

} // namespace
