/*
 * Checks how a drawable keeps its state sets and when their display lists are compiled. State sets
 * hang on the drawable under an id, a lookup by mask chooses among them, and equal lists of
 * statelets are one shared object. The display list tests put a box into a geode, change the box
 * and refresh the geode while it is dirty; the box counts its draws, so the counter tells how many
 * lists were compiled.
 */
#include "sgl/base/sglTimeStamp.h"
#include "sgl/geosets/sglGeoSetDataPtr.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/sgl.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglStateCache.h"

#include "tests/sgl/BoxDrawable.h"
#include "tests/support/GlFixture.h"

TEST(sglStateletList, EqualListsAreOne) {
    const auto a = sglMake<sglCullMode>(), b = sglMake<sglCullMode>();
    const auto list = sglStateletList::intern({a, b});
    EXPECT_EQ(list, sglStateletList::intern({a, b}));
    EXPECT_NE(list, sglStateletList::intern({b, a}));
    EXPECT_NE(list->getIndex(), sglStateletList::intern({})->getIndex());

    // The list of {a} dies at the end of this line, so its number is free again and the list of
    // {b} takes it.
    const unsigned index = sglStateletList::intern({a})->getIndex();
    const auto next = sglStateletList::intern({b});
    EXPECT_EQ(index, next->getIndex()) << "numbers stay small";
    EXPECT_EQ(3u, a->getRefCount() + 1) << "the list, this test and nobody else";
}

TEST(sglDrawable, EachPassFindsItsStateSet) {
    auto box = sglMake<BoxDrawable>();
    const auto statelet = sglMake<sglCullMode>();
    box->setStatelets(1, {statelet});
    box->setStatelets(3, {statelet});
    struct Case {
        int mask, id;
    };
    // The lowest id that shares a bit with the mask wins: 3 overlaps both 1 and 3 and gets 1,
    // while 2 meets only 3. Without an overlap, as for 4, the answer is set 0.
    for (const auto [mask, id] : {Case{0, 0}, {1, 1}, {3, 1}, {2, 3}, {4, 0}})
        EXPECT_EQ(id, box->findStateSet(mask).getId()) << "mask " << mask;

    EXPECT_TRUE(box->removeStateSet(1));
    EXPECT_FALSE(box->removeStateSet(1));
    EXPECT_EQ(3, box->findStateSet(1).getId());
    // Set 0 is the fallback: removing it succeeds, yet lookups still find one, now without
    // statelets.
    box->setStatelets(0, {statelet});
    EXPECT_TRUE(box->removeStateSet(0));
    EXPECT_TRUE(box->findStateSet(0).getStatelets().empty());
}

TEST(sglDrawable, TextureCoordinatesStayUntilOthersCome) {
    auto box = sglMake<BoxDrawable>();
    box->setTexCoordArray(new sglVec2f[3]);
    EXPECT_EQ(1u, box->getStateSet(0)->getTexCoords().size());
    const auto stamp = box->getStateSet(0)->getTexCoordStamp();
    box->setStatelets(0, {sglMake<sglCullMode>()});
    EXPECT_EQ(1u, box->getStateSet(0)->getTexCoords().size());
    EXPECT_EQ(stamp, box->getStateSet(0)->getTexCoordStamp());
    box->setTexCoords({});
    EXPECT_NE(stamp, box->getStateSet(0)->getTexCoordStamp());
}

class sglDisplayLists : public GlFixture {
protected:
    void refresh() {
        if (geode->getDirty()) geode->refresh(sglFrameStamp());
    }
    sglRef<BoxDrawable> box = sglMake<BoxDrawable>();
    sglRef<sglGeode> geode = sglMake<sglGeode>();
};

TEST_F(sglDisplayLists, AreCompiledOnceAChange) {
    geode->addGeometry(box.get());
    refresh();
    refresh();
    EXPECT_EQ(1, box->draws);
    EXPECT_TRUE(glIsList(box->getStateSet(0)->getDisplayListId()));
    glColor3f(0, 1, 0);
    glCallList(box->getStateSet(0)->getDisplayListId());
    EXPECT_EQ((GlPixel{0, 255, 0}), pixel(50, 50));

    box->moveTo({0.1f, 0, 0});
    refresh();
    EXPECT_EQ(2, box->draws);
    box->setStatelets(2, {sglMake<sglCullMode>()});
    refresh();
    EXPECT_EQ(3, box->draws) << "the new set alone";
    box->setDisplayListEnabled(false);
    EXPECT_EQ(0u, box->getStateSet(0)->getDisplayListId());
    box->setDisplayListEnabled(true);
    refresh();
    // Switching lists off dropped both, so sets 0 and 2 are compiled again: 3 + 2 draws.
    EXPECT_EQ(5, box->draws);
}

TEST_F(sglDisplayLists, WaitForAContextThatUsesThem) {
    geode->addGeometry(box.get());
    refresh();
    // The change must stay noted while lists are off: this refresh draws nothing, and the next one
    // makes up for it.
    sgl::s_display_lists_enabled = false;
    box->setDirty(SGL_DIRTY_GEOMETRY);
    refresh();
    EXPECT_EQ(1, box->draws);
    sgl::s_display_lists_enabled = true;
    refresh();
    EXPECT_EQ(2, box->draws) << "or the list would show what was before the change";
}

TEST_F(sglDisplayLists, BelongToTheContextsThatShareThem) {
    geode->addGeometry(box.get());
    refresh();
    const unsigned list = box->getStateSet(0)->getDisplayListId();
    EXPECT_NE(0u, list);
    {
        const auto other = platform::GlContext::isolated();
        // Goes before `other` does, which brings back the fixture's context for the check below.
        const platform::GlCurrent current(other.get());
        EXPECT_EQ(0u, box->getStateSet(0)->getDisplayListId());
    }
    EXPECT_EQ(list, box->getStateSet(0)->getDisplayListId());

    geode.reset();
    box.reset();
    sgl::flushDeletedDisplayLists();
    EXPECT_FALSE(glIsList(list));
}
