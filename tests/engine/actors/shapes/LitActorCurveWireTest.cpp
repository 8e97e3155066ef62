/*
 * Checks that a wire made of two line strips in one geode reports their summed length and finds
 * its middle across them.
 */
#include "engine/actors/shapes/LitActorCurveWire.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/nodes/sglGeode.h"

#include <gtest/gtest.h>

TEST(LitActorCurveWire, IsAsLongAsAllItsPieces) {
    const auto geode = sglMake<sglGeode>();
    for (const float length : {3.0f, 5.0f}) {
        const auto lines = sglMake<sglLineStripSet>();
        lines->setNumPrimitives(1);
        lines->setVertices(geoset::Copy(std::vector<sglVec3f>{{}, {length, 0, 0}}));
        lines->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2}));
        geode->addGeometry(lines.get());
    }
    const auto wire = LitMake<CLitActorCurveWire>(nullptr);
    wire->SetGeode(geode.get());
    EXPECT_FLOAT_EQ(wire->GetCurveLength(), 8);
    sglVec3f middle;
    ASSERT_TRUE(wire->GetCurveMidPoint(middle));
    // Half of 8 is 4. The first piece uses up 3, so the middle lies 1 into the second.
    EXPECT_EQ(middle, sglVec3f(1, 0, 0));
}
