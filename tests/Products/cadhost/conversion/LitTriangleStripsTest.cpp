/*
 * Checks that cutting triangles into strips, splitting strips at repeated vertices and welding
 * vertices keep the triangles and their winding. GetTriangles unrolls strips into single
 * triangles, passes each through Turn and sorts them, so the strip tests can compare results
 * without regard to the order of strips or the starting corner. The welding test compares the
 * indices directly, as there the numbering itself matters.
 */
#include "Products/cadhost/conversion/LitTriangleStrips.h"

#include "sgl/geosets/sglDataPtr.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace {

using Triangle = std::array<std::uint32_t, 3>;

/// Beginning with the least index, so that equal triangles that wind the same way are equal.
Triangle Turn(Triangle triangle) {
    // Rotating keeps the cyclic order, so {2, 1, 3} becomes {1, 3, 2}; sorting the corners would
    // hide a flipped triangle.
    std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    return triangle;
}

std::vector<Triangle> GetTriangles(const LitTriangleStrips& strips) {
    std::vector<Triangle> triangles;
    std::size_t first = 0;
    for (const std::uint32_t length : strips.lengths) {
        // With the 2 added on the left, nothing wraps below zero and a strip of fewer than three
        // indices gives no triangle.
        for (std::size_t i = first; i + 2 < first + length; ++i) {
            Triangle triangle{strips.indices[i], strips.indices[i + 1], strips.indices[i + 2]};
            // Every second triangle of a strip runs the other way round: {0, 1, 2, 3} holds {0, 1,
            // 2} and, after the swap, {2, 1, 3}.
            if ((i - first) % 2) std::swap(triangle[0], triangle[1]);
            triangles.push_back(Turn(triangle));
        }
        first += length;
    }
    std::ranges::sort(triangles);
    return triangles;
}

// A grid of more triangles than are cut into strips at once.
TEST(LitTriangleStrips, HoldTheSameTriangles) {
    constexpr std::uint32_t SIDE = 113;
    std::vector<std::uint32_t> indices;
    std::vector<Triangle> expected;
    const auto add = [&](const Triangle& triangle) {
        indices.insert(indices.end(), triangle.begin(), triangle.end());
        expected.push_back(Turn(triangle));
    };
    for (std::uint32_t row = 0; row + 1 < SIDE; ++row)
        for (std::uint32_t column = 0; column + 1 < SIDE; ++column) {
            const std::uint32_t corner = row * SIDE + column;
            add({corner, corner + 1, corner + SIDE});
            add({corner + 1, corner + SIDE + 1, corner + SIDE});
        }
    std::ranges::sort(expected);
    const LitTriangleStrips strips = MakeTriangleStrips(indices, SIDE * SIDE);
    EXPECT_EQ(GetTriangles(strips), expected);
    // There are 112 * 112 * 2 = 25088 triangles, so fewer than 2508 strips are allowed; one strip
    // for each triangle would pass the comparison above but not this.
    EXPECT_LT(strips.lengths.size(), expected.size() / 10);
}

// A piece must keep the winding its triangles had in the whole strip. In the second case {0, 1, 2}
// starts at the odd position 1, so it is expected as {0, 2, 1}, while {2, 3, 4} starts at the even
// position 4 and stays as it is.
TEST(LitTriangleStrips, AreSplitWhereAVertexComesTwice) {
    const struct {
        std::vector<std::uint32_t> strip;
        std::vector<Triangle> triangles;
    } cases[] = {
        {{0, 1, 2, 3}, {{0, 1, 2}, {1, 3, 2}}},
        // Only the second and the last but one are left.
        {{0, 0, 1, 2, 2, 3, 4}, {{0, 2, 1}, {2, 3, 4}}},
        {{0, 1, 1, 1}, {}},
    };
    for (const auto& [strip, triangles] : cases) {
        const LitTriangleStrips pieces =
            SplitDegenerateStrips({{std::uint32_t(strip.size())}, strip});
        EXPECT_EQ(GetTriangles(pieces), triangles);
    }
}

TEST(LitTriangles, WeldWhatLooksLikeOneVertex) {
    const auto slanted = [](double degrees) {
        const double angle = degrees * 3.14159265 / 180;
        return sglVec3f(sglVec3d{std::sin(angle), 0, std::cos(angle)});
    };
    // The first three vertices share a place and differ only in their normals. The one at 20
    // degrees joins vertex 0, while the one at 30 degrees stays apart, although it is only 10
    // degrees from the one that was merged.
    LitTriangles triangles{{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
                           {slanted(0), slanted(20), slanted(30), slanted(0), slanted(0)},
                           {0, 3, 4, 1, 3, 4, 2, 3, 4, 0, 1, 3}};
    triangles.Weld();
    EXPECT_EQ(triangles.indices, (std::vector<std::uint32_t>{0, 3, 4, 0, 3, 4, 2, 3, 4, 0, 0, 3}));
    // Welding leaves {0, 0, 3} in the list and vertex 1 unused. Compacting drops both and
    // renumbers the rest by first use, 0, 3, 4, 2 becoming 0, 1, 2, 3; the repeated triangle
    // stays.
    triangles.Compact();
    EXPECT_EQ(triangles.indices, (std::vector<std::uint32_t>{0, 1, 2, 0, 1, 2, 3, 1, 2}));
    EXPECT_EQ(triangles.positions.size(), 4u);
}

} // namespace
