/*
 * Tessellates contours under different fill rules and compares the summed area of the triangles
 * with the expected one. Checking areas leaves the tessellator free to choose its triangles.
 * Broken and empty contours must drop out without spoiling the rest.
 */
#include "engine/geometry/mesh/LitFilledPolygon.h"

#include <gtest/gtest.h>

TEST(LitFilledPolygon, TrianglesCoverWhatTheFillRuleSays) {
    const LitContour outer{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    const LitContour inner{{1, 1, 0}, {3, 1, 0}, {3, 3, 0}, {1, 3, 0}};
    // It crosses itself at (0, 1, 1) in the plane x = 0. Its two lobes of area 1 wind in opposite
    // directions, so their signed areas cancel and can't yield the plane's normal.
    const LitContour eight{{0, 0, 0}, {0, 2, 2}, {0, 2, 0}, {0, 0, 2}};
    const struct {
        const char* name;
        std::vector<LitContour> contours;
        LitFillRule rule;
        float area;
    } cases[] = {
        {"hole", {outer, inner}, LitFillRule::LIT_ODD, 12},
        {"same direction, no hole", {outer, inner}, LitFillRule::LIT_NON_ZERO, 16},
        {"both lobes of an upright eight", {eight}, LitFillRule::LIT_ODD, 2},
        {"broken and empty contours", {{{NAN, 0, 0}, {}, {1, 1, 0}}, {}, inner}, {}, 4},
        {"nothing", {}, {}, 0},
    };
    for (const auto& [name, contours, rule, expected] : cases) {
        const std::vector<sglVec3f> points = TessellateContours(contours, rule);
        ASSERT_EQ(0u, points.size() % 3) << name;
        float area = 0;
        for (std::size_t i = 0; i < points.size(); i += 3)
            area += (points[i + 1] - points[i]).cross(points[i + 2] - points[i]).length() / 2;
        EXPECT_FLOAT_EQ(expected, area) << name;
    }
}
