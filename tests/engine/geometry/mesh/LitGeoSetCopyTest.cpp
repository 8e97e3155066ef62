/*
 * Copies geometry sets of different kinds and colour and normal bindings, then compares them
 * corner by corner. A copy shares its vertex array, statelets and user data with the source, so it
 * is cheap to make. The price is that later changes must not write into the shared arrays, which
 * the test proves by transforming the copy.
 */
#include "engine/geometry/mesh/LitGeoSetCopy.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "tests/engine/storage/GeometryFixture.h"

#include <gtest/gtest.h>

using namespace geometryFixture;

namespace {

void ExpectSameCorners(const sglGeoSet& a, const sglGeoSet& b) {
    const std::vector<Corner> former = cornersOf(a), later = cornersOf(b);
    // A failed assertion leaves just this helper, but that is enough to keep the loop from reading
    // past the shorter list.
    ASSERT_EQ(former.size(), later.size());
    for (std::size_t i = 0; i < former.size(); ++i) {
        EXPECT_EQ(former[i].position, later[i].position) << i;
        EXPECT_EQ(former[i].normal, later[i].normal) << i;
        EXPECT_EQ(former[i].color, later[i].color) << i;
        EXPECT_EQ(former[i].texCoord0, later[i].texCoord0) << i;
        EXPECT_EQ(former[i].texCoord2, later[i].texCoord2) << i;
    }
}

TEST(LitGeoSetCopy, EveryKindIsCopiedWithEverythingThatItHas) {
    for (const int kind : kinds)
        for (const int binding : {SGL_OFF, SGL_OVERALL, SGL_PER_PRIMITIVE, SGL_PER_VERTEX}) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", binding " << binding);
            const sglRef<sglGeoSet> set = makeSet(kind, binding, binding);
            set->setStatelets(0, {LightingStatelet(false), LineWidthStatelet(3)});
            const auto record = sglMake<CLitUserDataGeoset>();
            record->m_iLevelOfDetail = 2;
            set->setUserData(record);

            const sglRef<sglGeoSet> copy = CopyGeoSet(set.get());
            ASSERT_TRUE(copy);
            EXPECT_EQ(copy->getStatisticsKind(), kind);
            ExpectSameCorners(*set, *copy);
            EXPECT_EQ(copy->getVertices().getElements(), set->getVertices().getElements());
            EXPECT_EQ(&GetStatelets(*copy), &GetStatelets(*set));
            EXPECT_EQ(copy->getUserData(), record);
            EXPECT_EQ(copy->getBound().max, set->getBound().max);

            // Built from the same arguments as the source, this set records how the source looked
            // before the copy is transformed. If the mirroring wrote into the shared arrays, the
            // source would no longer match it.
            const sglRef<sglGeoSet> again = makeSet(kind, binding, binding);
            sglMatrixf mirror = sglMatrixf::translation({5, 0, 0});
            mirror[0] = -1;
            CLitOptimizer::TransformGeoSet(copy.get(), mirror, true, true);
            ExpectSameCorners(*set, *again);
        }
}

TEST(LitGeoSetCopy, WhatIsNoGeometryHasNoCopy) { EXPECT_FALSE(CopyGeoSet(nullptr)); }

} // namespace
