/*
 * Checks the steps that turn loose edges into polylines: edges between indexed points are welded,
 * chained end to end into runs of points, and such runs are thinned out by a tolerance. Each step
 * gets literal input of its own, so none relies on the result of another.
 */
#include "engine/geometry/outline/LitEdgeSet.h"

#include <gtest/gtest.h>

namespace {

using Points = std::vector<sglVec3f>;

TEST(LitEdgeSet, WeldingDropsDoubledEdgesAndThoseWithoutLength) {
    const Points points{{0, 0, 0}, {1, 0, 0}, {1.001f, 0, 0}, {0, 0, 0}};
    LitEdgeSet exact{{1, 0}, {3, 1}, {1, 2}, {0, 3}}, loose = exact;
    // Points 0 and 3 coincide, so even with a tolerance of 0 the edge {3, 1} doubles {0, 1}, and
    // {0, 3} loses its length.
    WeldEdgeSet(points, exact, 0);
    EXPECT_EQ(exact, (LitEdgeSet{{0, 1}, {1, 2}}));
    WeldEdgeSet(points, loose, 0.01);
    EXPECT_EQ(loose.size(), 1u);
}

TEST(LitEdgeSet, ChainsGoOnAtBothEnds) {
    const struct {
        const char* name;
        LitEdgeSet edges;
        std::vector<float> chained;
        std::vector<std::uint32_t> lengths;
    } cases[] = {
        {"from the middle", {{0, 1}, {0, 2}, {2, 4}, {3, 4}}, {3, 4, 2, 0, 1}, {5}},
        {"loop", {{0, 1}, {0, 2}, {1, 2}}, {0, 1, 2, 0}, {4}},
        {"apart", {{0, 1}, {2, 3}}, {0, 1, 2, 3}, {2, 2}},
        {"fork", {{0, 1}, {1, 2}, {1, 3}}, {0, 1, 2, 1, 3}, {3, 2}},
    };
    // Each x equals the index of its point, so the chained coordinates read as indices.
    const Points points{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}};
    for (const auto& c : cases) {
        const LitPolylines polylines = ChainEdgeSet(c.edges, points);
        std::vector<float> chained;
        for (const sglVec3f& point : polylines.m_points)
            chained.push_back(point.x);
        EXPECT_EQ(chained, c.chained) << c.name;
        EXPECT_EQ(polylines.m_lengths, c.lengths) << c.name;
    }
}

TEST(LitPolylines, SimplifyingKeepsTheEndsAndWhatLiesBeyondTheTolerance) {
    const sglVec3f start{0, 0, 0}, end{10, 0, 0};
    const struct {
        const char* name;
        Points points;
        Points kept;
    } cases[] = {
        {"empty", {}, {}},
        {"one point", {start}, {start}},
        {"peak at the tolerance", {start, {5, 1, 0}, end}, {start, end}},
        {"peak beyond it", {start, {2, 1, 0}, {5, 3, 0}, end}, {start, {5, 3, 0}, end}},
        {"the earlier of two", {start, {4, 2, 0}, {5, 2, 0}, end}, {start, {4, 2, 0}, end}},
        {"closed", {start, end, start}, {start, end, start}},
        {"end near the start", {start, {0.5f, 0, 0}}, {start, {0.5f, 0, 0}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(SimplifyPolyline(1, c.points), c.kept) << c.name;
}

} // namespace
