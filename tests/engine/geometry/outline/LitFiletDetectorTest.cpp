/*
 * Checks that a line along the middle is found for rounded edges, and no line for faces that are
 * something else. MakeRounding bends a face of radius 2 by a given angle, straight or around an
 * axis, and FindFiletLine gives a line set or null. The points of that line are then compared with
 * the place the middle must have.
 */
#include "engine/geometry/outline/LitFiletDetector.h"

#include "engine/geometry/outline/LitPolylines.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "tests/engine/geometry/GeoSets.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr float DEGREE = std::numbers::pi_v<float> / 180;

/// A face of radius 2 that turns by `across` degrees from z towards the outside. It runs straight
/// along y for `along` units, or, with a ring radius, for so many degrees around the z axis.
sglRef<sglGeoSet> MakeRounding(float across, float along, float ring, int columns) {
    constexpr int ROWS = 24;
    std::vector<sglVec3f> points, normals;
    std::vector<std::vector<std::uint32_t>> strips(ROWS);
    for (int row = 0; row <= ROWS; ++row)
        for (int column = 0; column <= columns; ++column) {
            const float tilt = across * DEGREE * float(column) / float(columns);
            // After a full circle the last row takes the angle of row 0 and not 360, so that its
            // points are exactly equal and the line found can close.
            const float way = along * float(along == 360 ? row % ROWS : row) / ROWS;
            const sglVec3f out = ring > 0
                                     ? sglVec3f{std::cos(way * DEGREE), std::sin(way * DEGREE), 0}
                                     : sglVec3f{1, 0, 0};
            normals.push_back(out * std::sin(tilt) + sglVec3f{0, 0, std::cos(tilt)});
            points.push_back((ring > 0 ? out * ring : sglVec3f{0, way, 0}) + normals.back() * 2);
            const auto vertex = std::uint32_t(points.size() - 1);
            // Each strip zigzags between a row and the next one, whose vertex in the same column
            // comes columns + 1 later.
            if (row < ROWS) strips[row].insert(strips[row].end(), {vertex + columns + 1, vertex});
        }
    const auto face = test::MakeStrips(strips);
    face->setVertices(test::MakeArray(points));
    face->setNormals(SGL_PER_VERTEX, test::MakeArray(normals));
    return face;
}

TEST(LitFiletDetector, FindsTheMiddleOfRoundedEdgesOnly) {
    const struct {
        const char* name;
        float across, along, ring;
        bool isFillet;
    } cases[] = {{"quarter-round", 90, 20, 0, true},    {"half-round", 180, 20, 0, false},
                 {"short and gentle", 40, 1, 0, false}, {"long and gentle", 40, 20, 0, true},
                 {"around a corner", 90, 90, 8, true},  {"around a boss", 90, 360, 8, true},
                 {"half a torus", 180, 360, 8, false}};
    for (const auto& c : cases)
        for (const int columns : {6, 7}) {
            SCOPED_TRACE(testing::Message() << c.name << ", " << columns);
            const auto line =
                CLitFiletDetector::FindFiletLine(*MakeRounding(c.across, c.along, c.ring, columns));
            EXPECT_EQ(line != nullptr, c.isFillet);
            if (!line) continue;
            const std::vector<sglVec3f> points = ReadPolylines(*line).m_points;
            // Halfway across, a quarter-round is tilted by 45 degrees, so its height is 2 * cos 45
            // = 1.41.
            for (const sglVec3f& point : points)
                EXPECT_NEAR(point.z, 2 * std::cos(c.across * DEGREE / 2), 0.05);
            EXPECT_EQ(points.front() == points.back(), c.along == 360);
            if (c.ring == 0) {
                EXPECT_NEAR(points.front().distance(points.back()), c.along, 1e-3);
            }
        }
    EXPECT_FALSE(CLitFiletDetector::FindFiletLine(*test::MakeStrips({{0, 1, 2, 3}})));
}

} // namespace
