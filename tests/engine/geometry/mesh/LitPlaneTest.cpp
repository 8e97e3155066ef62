/*
 * Cuts a cube with planes and crosses planes with axes, mostly in positions where rounding or
 * touching makes the answer delicate. A section arrives as pairs of end points in global
 * coordinates, and its length and enclosed area together show whether the outline is complete.
 * Planes that merely touch the cube must give no section.
 */
#include "engine/geometry/mesh/LitPlane.h"

#include "engine/geometry/math/LitAxis.h"
#include "sgl/geosets/sglLineSet.h"
#include "tests/engine/geometry/GeoSets.h"
#include "tests/engine/geometry/Solids.h"

#include <gtest/gtest.h>

namespace {

TEST(LitPlane, SectionsAreClosedAlsoThroughVerticesAndEdges) {
    // The cube runs from -1 to 1. The diagonal plane cuts a rectangle of 2 by 2√2, which gives a
    // length of 4 + 4√2 and an area of 4√2.
    const struct {
        const char* name;
        sglVec3f origin, normal;
        float length, area;
    } cases[] = {{"between vertices", {0, 0, 0.3f}, {0, 0, 1}, 8, 4},
                 {"along two edges", {}, {1, 1, 0}, 4 + 4 * std::sqrt(2.0f), 4 * std::sqrt(2.0f)},
                 {"through a corner only", {-1, -1, -1}, {1, 1, 1}, 0, 0},
                 {"on a face, as nearly as floats can", {0, 0, 0.999998f}, {1e-6f, 0, -1}, 0, 0},
                 {"beside it", {0, 0, 3}, {0, 0, 1}, 0, 0}};
    const auto cube = test::MakeTriangles(test::MakeCubeCorners());
    CLitFrame place;
    place.SetOrigin({64, 0, 0});
    for (const auto& c : cases) {
        CLitFrame frame;
        frame.SetFromOriginAndZAxis(place.PointToGlobal(c.origin), c.normal);
        CLitPlane plane(frame);
        plane.SetGeometryFrame(place);
        std::vector<sglVec3f> ends;
        plane.AppendSection(*cube, ends);
        float length = 0, area = 0;
        for (std::size_t i = 0; i < ends.size(); i += 2) {
            length += ends[i].distance(ends[i + 1]);
            // Half the cross product of a segment's ends is its signed share of the area. The sum
            // comes out right when the segments run the same way round and close.
            area += frame.PointToLocal(ends[i]).cross(frame.PointToLocal(ends[i + 1])).z / 2;
        }
        EXPECT_NEAR(length, c.length, 1e-4) << c.name;
        EXPECT_NEAR(area, c.area, 1e-4) << c.name;
        EXPECT_EQ(plane.Section(*cube) != nullptr, c.length > 0) << c.name;
    }
}

TEST(LitPlane, AnAxisCrossesItOrKeepsItsDistance) {
    // From (0, 0, 2) the axis falls by 2 while moving 2 along X, so it meets the default frame's
    // plane at (2, 0, 0). The angle is negative because the axis runs against the normal.
    const LitPlaneCrossing slanted = IntersectFramePlane({{0, 0, 2}, {1, 0, -1}}, {}, 1e-6);
    ASSERT_TRUE(slanted.m_point);
    EXPECT_TRUE(slanted.m_point->equals({2, 0, 0}, 1e-5));
    EXPECT_NEAR(slanted.m_dAngle, -std::numbers::pi / 4, 1e-5);
    const LitPlaneCrossing level = IntersectFramePlane({{0, 0, 2}, {1, 0, 0}}, {}, 1e-6);
    EXPECT_FALSE(level.m_point);
    EXPECT_EQ(level.m_dDistance, 2);
}

} // namespace
