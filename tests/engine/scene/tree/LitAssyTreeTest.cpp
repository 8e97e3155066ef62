/*
 * Builds small trees of groups under a root and checks what holds after nodes are added, moved,
 * renamed, marked, hidden or copied. Marks gather on nodes until PublishChanges applies them from
 * the top down, and the callbacks in m_applied write down which nodes were reached and with what
 * marks. Several tests depend on the order of siblings, since it decides both which of two equal
 * names is found and which node is applied first. Reference counts are read with AddRef(0), which
 * adds nothing.
 */
#include "tests/engine/scene/TreeFixture.h"

#include <gtest/gtest.h>

namespace {

struct Observer : CLitIObsAssy {
    void OnNodesUpdated(CLitObject*) override { ++m_nUpdates; }
    int m_nUpdates = 0;
};

} // namespace

// The names are out of alphabetical order on purpose: a tree that sorted them would give "a b c"
// instead of "c a b". A child that is taken out and added again goes to the end, not back to its
// former place.
TEST(LitAssyTree, keeps_children_in_the_order_of_their_coming) {
    const auto root = LitMake<PlainRoot>();
    const auto a = AddGroup(*root, "c"), b = AddGroup(*root, "a"), c = AddGroup(*root, "b");
    EXPECT_EQ(ChildNames(*root), "c a b");
    EXPECT_TRUE(root->RemoveChild(b.get()));
    EXPECT_EQ(ChildNames(*root), "c b");
    EXPECT_TRUE(root->AddChild(b.get()));
    EXPECT_EQ(ChildNames(*root), "c b a");
    EXPECT_EQ(root->GetLastChild()->GetPrevious(), c.get());
    EXPECT_EQ(a->GetPrevious(), nullptr);
}

TEST(LitAssyTree, refuses_loops_and_moves_children_of_others) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = AddGroup(*root, "outer"), inner = AddGroup(*outer, "inner");
    const auto other = AddGroup(*root, "other");
    // A node can't come below itself or below one of its own descendants, as either would close a
    // loop. Adding a child to the parent it already has is refused as well, and so is null.
    // RemoveChild takes direct children alone, so other can't remove what belongs to outer.
    EXPECT_FALSE(inner->AddChild(inner.get()));
    EXPECT_FALSE(inner->AddChild(outer.get()));
    EXPECT_FALSE(inner->AddChild(root.get()));
    EXPECT_FALSE(outer->AddChild(inner.get()));
    EXPECT_FALSE(outer->AddChild(nullptr));
    EXPECT_FALSE(other->RemoveChild(inner.get()));
    EXPECT_EQ(ChildNames(*root), "outer other");

    // No RemoveChild is needed before a move. The new parent takes the node from the old one,
    // which is left with no children, and the identifier follows the new path at once.
    EXPECT_TRUE(other->AddChild(inner.get()));
    EXPECT_EQ(outer->GetChildCount(), 0);
    EXPECT_EQ(inner->GetParent(), other.get());
    EXPECT_EQ(inner->GetIdent(), "other.inner");
    root->PublishChanges();
    // This test's and that of the group.
    EXPECT_EQ(inner->AddRef(0), 2);
}

TEST(LitAssyTree, identifiers_leave_out_the_root) {
    const auto root = LitMake<PlainRoot>();
    // The reference to "car" ends with this statement, and the tree alone keeps the group alive.
    // That's why it's fetched again from wheel before it is removed.
    const auto wheel = AddGroup(*AddGroup(*root, "car"), "wheel");
    const auto nameless = AddGroup(*wheel, QString());
    EXPECT_EQ(root->GetIdent(), "-1");
    EXPECT_EQ(root->GetDisplayName(), "Root");
    EXPECT_EQ(wheel->GetIdent(), "car.wheel");
    EXPECT_EQ(nameless->GetIdent(), "car.wheel.-1");
    // Without an assembly root the top belongs to the path.
    const LitRef<CLitAssyGroup> car = wheel->GetParent();
    // The identifier stays "car.wheel" for two different reasons: before, the root above car was
    // left out, and now car is itself the top and is still counted in. GetRoot gives whatever is
    // topmost, GetAssyRoot just a real assembly root, hence null here.
    root->RemoveChild(car.get());
    EXPECT_EQ(wheel->GetIdent(), "car.wheel");
    EXPECT_EQ(wheel->GetAssyRoot(), nullptr);
    EXPECT_EQ(wheel->GetRoot(), car.get());
}

TEST(LitAssyTree, finds_children_by_name_in_small_and_large_groups) {
    for (const int count : {10, 1000}) {
        const auto root = LitMake<PlainRoot>();
        for (int i = 0; i < count; ++i)
            AddGroup(*root, QString::number(i));
        const auto find = [&](const QString& name) { return root->FindChild(name); };
        CLitAssyNode* const five = find("5");
        ASSERT_TRUE(five);
        EXPECT_EQ(find("x"), nullptr);

        // The name changes after a look-up has been made, so anything remembered for quick finding
        // has to follow: the old name must stop matching and the new one must match.
        five->SetName("x");
        EXPECT_EQ(find("5"), nullptr);
        EXPECT_EQ(find("x"), five);
        // Of several the first in order, whatever their names were when they came.
        CLitAssyNode* const two = find("2");
        // In order, "2" stands before "5", so it wins although it became "x" later.
        two->SetName("x");
        EXPECT_EQ(find("x"), two);
        const auto last = AddGroup(*root, "x");
        EXPECT_EQ(find("x"), two);
        // The matches are peeled off from the front: two, then five, then last, then none. The
        // bare pointers two and five hold no reference, so neither may be used after its own
        // removal.
        root->RemoveChild(two);
        EXPECT_EQ(find("x"), five);
        root->RemoveChild(five);
        EXPECT_EQ(find("x"), last.get());
        root->RemoveChild(last.get());
        EXPECT_EQ(find("x"), nullptr);
    }
}

TEST(LitAssyTree, applies_each_marked_branch_once_from_the_top) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = AddGroup(*root, "outer"), inner = AddGroup(*outer, "inner");
    const auto part = AddGroup(*inner, "part"), other = AddGroup(*root, "other");
    QStringList applied;
    // New nodes start with all marks set, which gives the 255 in the first pass. The order is
    // depth first: outer with everything below it, then other.
    for (const auto& node : {outer, inner, part, other})
        node->m_applied = [&](PlainGroup& group) {
            applied << group.GetName() + QString::number(group.GetMarks());
        };
    Observer observer;
    root->AddObserver(&observer);
    EXPECT_TRUE(root->PublishChanges());
    EXPECT_EQ(applied.join(u' '), "outer255 inner255 part255 other255");
    EXPECT_FALSE(root->PublishChanges());
    EXPECT_EQ(observer.m_nUpdates, 1);

    for (const bool outerFirst : {true, false}) {
        applied.clear();
        (outerFirst ? outer : part)->SetDirty(LIT_NODE_LOCATION);
        (outerFirst ? part : outer)->SetDirty(outerFirst ? LIT_NODE_APPEARANCE : LIT_NODE_LOCATION);
        // A mark on outer reaches the part before anything is published. With outer first, the
        // part has location (1) from above and appearance (2) of its own, together 3. In the
        // second round both marks are the location, and 1 with 1 stays 1.
        EXPECT_EQ(part->GetMarks(), outerFirst ? 3 : 1);
        EXPECT_TRUE(root->PublishChanges());
        EXPECT_EQ(applied.join(u' '), outerFirst ? "outer1 inner1 part3" : "outer1 inner1 part1");
    }
    // One notice came from the first pass and one from each round of the loop. The publishing that
    // had nothing to do sent none.
    EXPECT_EQ(observer.m_nUpdates, 3);
    // The observer is destroyed before root, being declared after it, so it must be taken off
    // while both still exist.
    root->RemoveObserver(&observer);
}

TEST(LitAssyTree, what_is_marked_while_changes_are_applied_waits) {
    const auto root = LitMake<PlainRoot>();
    const auto text = AddGroup(*root, "text"), part = AddGroup(*root, "part");
    int texts = 0, parts = 0;
    // In the first pass text comes before part. Its mark on itself is dropped, while the one that
    // part sets afterwards is kept for the second pass, so texts goes to 2 and parts stays at 1.
    text->m_applied = [&](PlainGroup& group) {
        ++texts;
        group.SetDirty(LIT_NODE_APPEARANCE);
    };
    part->m_applied = [&](PlainGroup&) {
        ++parts;
        text->SetDirty(LIT_NODE_LOCATION);
    };
    EXPECT_TRUE(root->PublishChanges());
    EXPECT_EQ(texts, 1);
    EXPECT_TRUE(root->PublishChanges()) << "the part has marked the text";
    EXPECT_EQ(texts, 2);
    EXPECT_EQ(parts, 1);
    EXPECT_FALSE(root->PublishChanges()) << "a node's marks on itself are void";
}

TEST(LitAssyTree, leaves_removed_nodes_alone) {
    const auto root = LitMake<PlainRoot>();
    auto group = AddGroup(*root, "group");
    const auto behind = AddGroup(*root, "behind");
    int applied = 0;
    group->m_applied = [&](PlainGroup&) { ++applied; };
    root->RemoveChild(group.get());
    EXPECT_TRUE(root->PublishChanges());
    EXPECT_EQ(applied, 0);
    EXPECT_EQ(group->AddRef(0), 1) << "the tree has let it go";

    // Also when one takes out the next while it is applied, and drops it.
    root->AddChild(group.get());
    // Adding group again has put it last. Moving behind to the end restores the order "group
    // behind", so that group's callback removes the very sibling whose turn is next.
    root->RemoveChild(behind.get());
    root->AddChild(behind.get());
    bool gone = false;
    group->m_applied = [&](PlainGroup&) { root->RemoveChild(behind.get()); };
    behind->m_applied = [&](PlainGroup&) { gone = true; };
    EXPECT_TRUE(root->PublishChanges());
    EXPECT_FALSE(gone);
    EXPECT_EQ(behind->AddRef(0), 1);
}

TEST(LitAssyTree, updates_one_node_now_and_the_rest_with_the_next_publishing) {
    const auto root = LitMake<PlainRoot>();
    const auto group = AddGroup(*root, "group"), part = AddGroup(*group, "part");
    const auto below = AddGroup(*part, "below");
    root->PublishChanges();
    QStringList applied;
    for (const auto& node : {group, part, below})
        node->m_applied = [&](PlainGroup& node) {
            applied << node.GetName() + QString::number(node.GetMarks());
        };
    group->SetDirty(LIT_NODE_LOCATION);
    // Just the part is applied here, with the location mark it got from group. The mark on group
    // still waits, so the next pass goes through the whole branch and applies the part a second
    // time.
    part->UpdateNow();
    EXPECT_EQ(applied.join(u' '), "part1");
    root->PublishChanges();
    EXPECT_EQ(applied.join(u' '), "part1 group1 part1 below1");
}

TEST(LitAssyTree, hides_what_is_below_hidden_groups) {
    struct Part : PlainGroup {
        void PropagateVisibility(LitVisibility state) override {
            m_nShown = state;
            PlainGroup::PropagateVisibility(state);
        }
        // Starts at a value that is no state, so a part that was never reached would fail the
        // comparison.
        int m_nShown = -1;
    };
    struct Case {
        LitVisibility outer, inner, part;
        int shown;
    };
    // The strictest state between the top and the part wins, wherever it stands. Ghostly outside
    // with invisible inside gives 1, invisible; a ghostly part in living groups gives 2, ghostly.
    for (const Case& c : {Case{LIT_INVISIBLE, LIT_LIVING, LIT_GHOSTLY, 1},
                          Case{LIT_GHOSTLY, LIT_LIVING, LIT_LIVING, 2},
                          Case{LIT_GHOSTLY, LIT_INVISIBLE, LIT_LIVING, 1},
                          Case{LIT_LIVING, LIT_LIVING, LIT_GHOSTLY, 2}}) {
        const auto outer = LitMake<PlainGroup>(), inner = AddGroup(*outer, "inner");
        const auto part = LitMake<Part>();
        inner->AddChild(part.get());
        part->SetVisibilityState(c.part, false);
        inner->SetVisibilityState(c.inner, false);
        outer->SetVisibilityState(c.outer, true);
        EXPECT_EQ(part->m_nShown, c.shown);
        // Shown alone, it still obeys the groups above.
        part->SetVisibilityState(c.part, true);
        EXPECT_EQ(part->m_nShown, c.shown);
    }
}

TEST(LitAssyTree, knows_where_content_is_missing) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = AddGroup(*root, "outer"), instance = AddGroup(*outer, "instance");
    const auto part = AddGroup(*instance, "part");
    instance->SetInstance("engine.vrkXml", "/models/engine.vrkXml", true, false);
    EXPECT_TRUE(root->HasUnloadedContent());
    // The question looks upwards: the part lies within the unloaded instance and outer doesn't,
    // although outer contains it.
    EXPECT_TRUE(CLitAssyGroup::IsBranchPartlyLoaded(part.get()));
    EXPECT_FALSE(CLitAssyGroup::IsBranchPartlyLoaded(outer.get()));
    // Taking out the branch takes its missing content out of the root's account too, and adding it
    // brings that back until the instance is loaded.
    root->RemoveChild(outer.get());
    EXPECT_FALSE(root->HasUnloadedContent());
    root->AddChild(outer.get());
    instance->SetInstanceLoaded(true);
    EXPECT_FALSE(root->HasUnloadedContent());
    part->ClearGeometryReference();
    EXPECT_EQ(instance->GetInstanceOfPath(), "");
}

TEST(LitAssyTree, copies_branches) {
    const auto group = LitMake<PlainGroup>("group");
    const auto part = AddGroup(*group, "part");
    part->SetDisplayName("Part");
    part->SetVisibilityState(LIT_GHOSTLY, false);
    const LitRef<PlainGroup> copy = LitClone(*group);
    ASSERT_EQ(copy->GetChildCount(), 1);
    CLitAssyGroup* const partCopy = copy->GetFirstChild()->AsGroup();
    EXPECT_EQ(partCopy->GetIdent(), "group.part");
    EXPECT_EQ(partCopy->GetDisplayName(), "Part");
    EXPECT_EQ(partCopy->GetVisibilityState(), LIT_GHOSTLY);
    // The switch is static and holds for the whole process, so it has to be set back or later
    // tests would copy groups without their children.
    CLitAssyGroup::s_bCopyChildren = false;
    EXPECT_EQ(LitClone(*group)->GetChildCount(), 0);
    CLitAssyGroup::s_bCopyChildren = true;
}
