/*
 * Tests the scene graph's ownership, order of children and bounds. Groups hold references to their
 * children and children know their parents, so adding, removing, cloning and destroying are
 * checked from both ends. A change in a drawable travels up through its parents as a dirty flag,
 * and bounds are brought up to date by refresh or when asked for. BoxDrawable supplies geometry
 * that can be moved and a count of living objects.
 */
#include "sgl/nodes/sglGroup.h"
#include "sgl/base/sglTimeStamp.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include "tests/sgl/BoxDrawable.h"

#include <gtest/gtest.h>

namespace {

// The references made by sglMake here are temporary or local; the geode's own reference keeps the
// box alive.
sglRef<sglGeode> boxAt(const sglVec3f& center) {
    auto geode = sglMake<sglGeode>();
    geode->addGeometry(sglMake<BoxDrawable>(center).get());
    return geode;
}

// Plain pointers, so that taking the list leaves the reference counts under test alone.
std::vector<sglNode*> childrenOf(const sglGroup& group) {
    std::vector<sglNode*> children;
    for (std::size_t i = 0; i < group.getNumChildren(); ++i)
        children.push_back(group.getChild(i));
    return children;
}

} // namespace

TEST(sglGroup, ARepeatedChildIsHeldOnce) {
    auto group = sglMake<sglGroup>();
    const auto a = sglMake<sglGeode>(), b = sglMake<sglGeode>();
    group->addChild(a.get());
    group->addChild(b.get());
    group->addChild(a.get());
    // One reference is a itself, the other the group's. Two entries still make one reference and
    // one parent.
    EXPECT_EQ(2u, a->getRefCount());
    EXPECT_EQ(1u, a->getNumParents());

    // Removing by pointer takes the last entry: a, b, a becomes a, b. The group keeps its
    // reference until the remaining entry goes too.
    EXPECT_EQ(a, group->removeChild(a.get()));
    EXPECT_EQ((std::vector<sglNode*>{a.get(), b.get()}), childrenOf(*group)) << "the last went";
    EXPECT_EQ(2u, a->getRefCount());

    EXPECT_EQ(a, group->removeChildAt(0));
    EXPECT_EQ(1u, a->getRefCount());
    EXPECT_EQ(0u, a->getNumParents());
    EXPECT_FALSE(group->removeChild(a.get()));
}

TEST(sglGroup, InsertsAndReplacesByIndex) {
    auto group = sglMake<sglGroup>();
    const auto a = sglMake<sglGeode>(), b = sglMake<sglGeode>(), c = sglMake<sglGeode>();
    EXPECT_TRUE(group->insertChild(0, a.get()));
    // An index equal to the number of children appends; a larger one, like 4 of 3 below, is
    // refused.
    EXPECT_TRUE(group->insertChild(1, b.get()));
    EXPECT_TRUE(group->insertChild(0, c.get()));
    EXPECT_FALSE(group->insertChild(4, c.get()));
    EXPECT_FALSE(group->insertChild(0, nullptr));
    EXPECT_EQ((std::vector<sglNode*>{c.get(), a.get(), b.get()}), childrenOf(*group));

    // The entry that goes is returned. The children are now c, b, b.
    EXPECT_EQ(a, group->replaceChild(1, b.get()));
    EXPECT_EQ(0u, a->getNumParents());
    EXPECT_EQ(2u, b->getRefCount()) << "one reference for both entries";
    EXPECT_EQ(b, group->replaceChild(1, b.get())) << "already there";
    EXPECT_FALSE(group->replaceChild(3, a.get()));
}

TEST(sglGroup, DeletesWhatNobodyElseHolds) {
    // The counter is shared with the other tests, so differences are compared instead of absolute
    // values.
    const int before = BoxDrawable::alive;
    const auto kept = boxAt({});
    {
        auto group = sglMake<sglGroup>();
        group->addChild(kept.get());
        group->addChild(boxAt({}).get());
        // A second entry for the same geode creates no box, and its reference must be released
        // once, not twice, when the group goes.
        group->addChild(group->getChild(1));
        auto inner = sglMake<sglGroup>();
        inner->addChild(boxAt({}).get());
        group->addChild(inner.get());
        EXPECT_EQ(before + 3, BoxDrawable::alive);
    }
    EXPECT_EQ(before + 1, BoxDrawable::alive);
    EXPECT_EQ(0u, kept->getNumParents());
}

TEST(sglGroup, AnObjectHeldByValueLeavesItsGroupsWhenItGoes) {
    auto group = sglMake<sglGroup>();
    {
        // The scope ends before the group does. passing is declared after member and so lets go
        // first, which must not delete an object on the stack. The member then takes both its
        // entries out of the group.
        sglValue<sglGroup> member;
        group->addChild(&member);
        group->addChild(&member);
        const sglRef<sglNode> passing(&member);
    }
    EXPECT_EQ(0u, group->getNumChildren());
}

TEST(sglGroup, ACloneRepeatsWhatItsSourceRepeats) {
    auto group = sglMake<sglGroup>();
    const auto a = sglMake<sglGroup>();
    a->setName("a");
    group->addChild(a.get());
    group->addChild(boxAt({}).get());
    group->addChild(a.get());

    // The structure flag clones the children, but a repeated child is cloned once, so entries 0
    // and 2 are the same new node. With 0 the clone has no children.
    const sglRef<sglGroup> copy = sglClone(*group, SGL_COPY_STRUCTURE);
    ASSERT_EQ(3u, copy->getNumChildren());
    EXPECT_NE(a.get(), copy->getChild(0));
    EXPECT_EQ("a", copy->getChild(0)->getName());
    EXPECT_EQ(copy->getChild(0), copy->getChild(2));
    EXPECT_EQ(0u, sglClone(*group, 0)->getNumChildren());
}

TEST(sglGroup, AChangeBelowReachesEveryRootAndEveryBound) {
    auto first = sglMake<sglGroup>(), second = sglMake<sglGroup>(), middle = sglMake<sglGroup>();
    first->addChild(middle.get());
    second->addChild(middle.get());
    auto box = sglMake<BoxDrawable>(sglVec3f{0, 0, 0});
    auto geode = sglMake<sglGeode>();
    geode->addGeometry(box.get());
    middle->addChild(geode.get());

    const auto refresh = [](sglNode& root) {
        if (root.getDirty()) root.refresh(sglFrameStamp());
    };
    // The middle group is shared, so the first refresh already reaches it; the second root must
    // still clear its own flags.
    refresh(*first);
    refresh(*second);
    EXPECT_EQ(0u, first->getDirty() | second->getDirty() | geode->getDirty());

    box->moveTo({10, 0, 0});
    EXPECT_TRUE(first->getDirty() & SGL_DIRTY_BOUND);
    EXPECT_TRUE(second->getDirty() & SGL_DIRTY_BOUND);
    refresh(*first);
    EXPECT_EQ(10, first->getLastBound().center.x);
    // The second root was not refreshed after the move. Its bound must be right although the first
    // root's refresh has already dealt with the shared nodes.
    EXPECT_EQ(10, second->getBound().center.x) << "asked for before the next frame";
}

TEST(sglGroup, AStaticBoundIsComputedOnceAndKept) {
    auto group = sglMake<sglGroup>();
    group->addChild(boxAt({1, 0, 0}).get());
    // A null bound with eSTATIC means: compute at the next request, then keep. The box at 100
    // added later changes nothing.
    group->setBound(nullptr, eSTATIC);
    EXPECT_EQ(1, group->getBound().center.x);
    group->addChild(boxAt({100, 0, 0}).get());
    EXPECT_EQ(1, group->getBound().center.x);
    // A clone made with 0 has no children, so a centre of 1 can come from the copied bound alone.
    EXPECT_EQ(1, sglClone(*group, 0)->getBound().center.x) << "copies keep it as well";
    group->setBound(nullptr, eDYNAMIC);
    // Both boxes count again, which puts the centre near (1 + 100) / 2 = 50.5.
    EXPECT_LT(50, group->getBound().center.x);
}

TEST(sglGeode, TheLargestDrawableStandsFirst) {
    auto geode = sglMake<sglGeode>();
    sglRef<BoxDrawable> boxes[3];
    const unsigned triangles[] = {10, 50, 20};
    for (int i = 0; i < 3; ++i) {
        boxes[i] = sglMake<BoxDrawable>(sglVec3f{}, 1.f, triangles[i]);
        geode->addGeometry(boxes[i].get());
    }
    // The drawables are not sorted: 50 changes places with the 10 in front, then 20 is smaller
    // than 50 and stays at the end, giving 50, 10, 20.
    EXPECT_EQ(boxes[1], geode->getGeometry(0));
    EXPECT_EQ(boxes[0], geode->getGeometry(1));
    EXPECT_EQ(boxes[2], geode->getGeometry(2));
}

TEST(sglGeode, EveryEntryOfADrawableCounts) {
    auto geode = sglMake<sglGeode>();
    auto box = sglMake<BoxDrawable>();
    geode->addGeometry(box.get());
    geode->addGeometry(box.get());
    // Unlike a group, a geode takes a reference and a parent entry for each repetition: 1 + 2 = 3.
    EXPECT_EQ(3u, box->getRefCount());
    EXPECT_EQ(2u, box->getNumParents());
    EXPECT_EQ(box, geode->removeGeometry(box.get()));
    EXPECT_EQ(2u, box->getRefCount());
    EXPECT_EQ(1u, box->getNumParents());
    geode.reset();
    EXPECT_EQ(1u, box->getRefCount());
    EXPECT_EQ(0u, box->getNumParents());
}

TEST(sglGroup, TheBoundOfManyChildrenFollowsTheFewThatMove) {
    // The second group holds the same children the other way round.
    const auto group = sglMake<sglGroup>(), other = sglMake<sglGroup>();
    std::vector<sglRef<sglTransform<float>>> places;
    for (int i = 0; i < 300; ++i) {
        places.push_back(sglMake<sglTransform<float>>());
        places.back()->addChild(boxAt({float(i % 7), 0, 0}).get());
        group->addChild(places.back().get());
    }
    for (int round = 0; round < 200; ++round) {
        // Every third round moves a child back to y = 0, so the bound has to shrink as well as
        // grow.
        const float way = float(round % 3 ? round : 0);
        // The index is (round % 10) * 31, so ten children from 0 to 279 move and the rest stand
        // still.
        places[round % 10 * 31]->setMatrix(sglMatrixf::translation({0, way, 0}));
        // Asking the child first brings its bound up to date early; the group must notice the
        // change all the same.
        if (round % 7 == 0) places[round % 10 * 31]->getBound();
        // From here on positions in the group differ from those in places: number 31 stands at 30,
        // and later at 299 - 31 = 268 in the other group.
        if (round == 50) group->removeChildAt(1);
        if (round == 100)
            for (auto place = places.rbegin(); place != places.rend(); ++place)
                other->addChild(place->get());
        // Asked before the group, so that one parent's request cannot hide a change from the
        // other. Until round 100 this group is empty.
        other->getBound();

        // Taken before the loop below asks the children, so the group has to find the changes
        // itself. Merging spheres depends on their order, and the exact comparison demands the
        // same result as merging in child order.
        const sglSphereBound<float> bound = group->getBound();
        sglSphereBound<float> expected = group->getChild(0)->getBound();
        for (std::size_t i = 1; i < group->getNumChildren(); ++i)
            expected.expandBySphere(group->getChild(i)->getBound());
        ASSERT_EQ(expected.center, bound.center) << round;
        ASSERT_EQ(expected.radius, bound.radius) << round;
    }
}
