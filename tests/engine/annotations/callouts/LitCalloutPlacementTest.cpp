/*
 * Tests the geometry behind the callouts on plain points and depth values, with no window or
 * document. CLitShapeGenerator and CLitShapePerimetric propose places, CLitAttacher pairs labels
 * with anchors so that their lines don't cross, and FindPositions writes a place into each text
 * that it is given. In the depth maps 0.5 stands for the model and 1 for empty background, stored
 * row by row. The tests mostly check rules such as staying apart or inside the region, and exact
 * points only where the order of proposals matters.
 */
#include "engine/annotations/callouts/LitCalloutPlacement.h"
#include "engine/annotations/callouts/LitAttacher.h"
#include "engine/annotations/callouts/LitDepthMap.h"
#include "engine/annotations/callouts/LitShapeGenerator.h"

#include <QLineF>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

using Points = std::vector<sglVec2f>;

// A map of no size, for cases in which no model is in the way.
const LitDepthMap NOTHING_DRAWN({}, {});

// The model fills the whole map, so no place is free of it.
LitDepthMap MakeCoveredDepth(const QSize& size) {
    return {size, std::vector<float>(std::size_t(size.width() * size.height()), 0.5f)};
}

} // namespace

TEST(ShapeGenerator, WalksFromTheEdgesInwards) {
    // The region is 100 by 60 and a cell 10 by 10. LIT_ALIGN_RIGHT begins in the middle of the
    // right edge at (90, 30), goes to both sides in turn with y = 40, 20, 50, 10, and then steps
    // inwards to x = 80, shifted by half a cell to y = 35. Layouts with several sides take one
    // place from each side before moving on.
    const struct {
        LitTextAlignment layout;
        std::size_t count;
        Points first;
    } walks[] = {
        {LIT_ALIGN_RIGHT, 45, {{90, 30}, {90, 40}, {90, 20}, {90, 50}, {90, 10}, {80, 35}}},
        {LIT_ALIGN_LEFT_RIGHT, 40, {{90, 30}, {10, 30}, {90, 40}, {10, 40}, {90, 20}}},
        {LIT_ALIGN_TOP, 45, {{50, 10}, {60, 10}, {40, 10}, {70, 10}}},
        {LIT_ALIGN_BOTTOM_TOP, 36, {{50, 50}, {50, 10}, {60, 50}, {60, 10}, {40, 50}}},
        {LIT_ALIGN_RECTANGLE, 48, {{50, 50}, {90, 30}, {50, 10}, {10, 30}, {60, 50}, {90, 40}}},
        {LIT_ALIGN_BOTTOM_LEFT, 24, {{50, 50}, {10, 30}, {60, 50}, {10, 40}, {40, 50}, {10, 20}}},
        {LIT_ALIGN_TOP_RIGHT, 24, {{50, 10}, {90, 30}, {60, 10}, {90, 40}}},
        {LIT_ALIGN_CIRCLE, 19, {{70, 30}}}};
    for (const auto& walk : walks) {
        SCOPED_TRACE(walk.layout);
        Points points = CLitShapeGenerator(walk.layout, {100, 60}, {10, 10}).GetPoints();
        EXPECT_EQ(points.size(), walk.count);
        // The number of places is checked in full, their order only as far as the table lists it.
        points.resize(walk.first.size());
        EXPECT_EQ(points, walk.first);
        // Even a region without any extent has to yield a place, so that a text is not left
        // without one.
        EXPECT_FALSE(CLitShapeGenerator(walk.layout, {0, 0}, {10, 10}).GetPoints().empty());
    }
}

TEST(ShapeGenerator, PerimetricCellsSurroundTheAnchor) {
    CLitShapePerimetric grid(NOTHING_DRAWN, {}, {100, 60}, {10, 10}, {4, 4}, {4, 4});
    // The anchor (52, 31) lies in the cell with the middle (55, 35). Eight anchors there get the
    // eight cells around it, those above first, and the cell itself is not among them.
    const Points around{{55, 25}, {65, 25}, {45, 25}, {55, 45},
                        {65, 45}, {45, 45}, {45, 35}, {65, 35}};
    EXPECT_EQ(grid.BuildCandidates(Points(8, {52, 31})), around);

    const LitDepthMap covered = MakeCoveredDepth({100, 60});
    CLitShapePerimetric full(covered, {}, {100, 60}, {10, 10}, {4, 4}, {4, 4});
    // With the model everywhere there is no free cell to go to, so the anchor's own cell is given:
    // (99, 31) lies in the one around (95, 35).
    EXPECT_EQ(full.BuildCandidates(Points{{99, 31}}), (Points{{95, 35}}));
}

TEST(Attacher, GivesUpTheShortestLineWhenItWouldCross) {
    std::vector<std::int32_t> result;
    // The shortest line leads from label 0 to anchor 0 and parts label 1 from anchor 1.
    EXPECT_TRUE(CLitAttacher::Attach(Points{{0, 0}, {-5, 1}}, Points{{0, 2}, {5, 1}}, result));
    // Entry i is the anchor of label i. Both lines are then about 5.1 long, 10.2 together, against
    // 2 + 10 = 12 for the pair that crosses.
    EXPECT_EQ(result, (std::vector{1, 0}));
    // Empty input succeeds, and the two entries of the call before have to be cleared.
    EXPECT_TRUE(CLitAttacher::Attach({}, {}, result));
    EXPECT_TRUE(result.empty());
}

TEST(Attacher, ThousandsOfLinesDoNotCrossEither) {
    // Some places are taken several times, as where there is no room for all.
    constexpr int COUNT = 1200, PLACES = 400;
    Points labels, anchors;
    for (int i = 0; i < COUNT; ++i) {
        // Spreads the labels evenly over a disc of radius 5 * sqrt(1199), about 173, well inside
        // the circle of anchors at 300. Each of the 400 places on that circle is taken by 1200 /
        // 400 = 3 anchors.
        const float angle = 2.4f * float(i), radius = 5 * std::sqrt(float(i));
        labels.push_back(sglVec2f{std::cos(angle), std::sin(angle)} * radius);
        const float place = 6.28f * float(i % PLACES) / PLACES;
        anchors.push_back(sglVec2f{std::cos(place), std::sin(place)} * 300);
    }
    std::vector<std::int32_t> result;
    ASSERT_TRUE(CLitAttacher::Attach(labels, anchors, result));
    std::vector<QLineF> lines;
    for (int i = 0; i < COUNT; ++i) {
        const sglVec2f &from = labels[i], &to = anchors[result[i]];
        // Lines that end at the same place only touch there.
        lines.emplace_back(from.x, from.y, std::lerp(from.x, to.x, 0.999f),
                           std::lerp(from.y, to.y, 0.999f));
        for (int k = 0; k < i; ++k)
            ASSERT_NE(lines[i].intersects(lines[k]), QLineF::BoundedIntersection) << i << " " << k;
    }
    // Sorted, the result must read 0, 1, 2 and so on: each anchor is used exactly once. The
    // pairing itself is no longer needed by now.
    std::ranges::sort(result);
    for (int i = 0; i < COUNT; ++i)
        ASSERT_EQ(result[i], i);
}

TEST(CalloutPlacement, WithoutRoomTextsStillGetPointsOfTheirOwn) {
    std::vector<LitCalloutPlacement> texts;
    for (int i = 0; i < 5; ++i)
        texts.push_back({LIT_ALIGN_LEFT, {5, float(i)}, {1, 1}});
    LitCalloutPairings pairings;
    FindPositions(texts, {100, 0, 8, 16}, MakeCoveredDepth({120, 20}), pairings);
    Points points;
    for (const LitCalloutPlacement& text : texts) {
        // Places count from the same origin as the region, whose left edge is at 100, and not from
        // the region's corner.
        EXPECT_GT(text.m_placedPoint.x, 100);
        // Even on a covered map no two texts may share a point.
        EXPECT_EQ(std::ranges::count(points, text.m_placedPoint), 0);
        points.push_back(text.m_placedPoint);
    }
}

TEST(CalloutPlacement, LayoutsThatMeetAtAnEdgeShareIt) {
    std::vector<LitCalloutPlacement> texts;
    // All three want the bottom edge from the same anchor, the middle one by way of another
    // layout. Layouts handled apart from each other would hand out the same place twice.
    for (const LitTextAlignment layout : {LIT_ALIGN_BOTTOM, LIT_ALIGN_BOTTOM_TOP, LIT_ALIGN_BOTTOM})
        texts.push_back({layout, {50, 30}, {7, 2}});
    LitCalloutPairings pairings;
    FindPositions(texts, {0, 0, 100, 60}, NOTHING_DRAWN, pairings);
    // A text is 7 wide, so a distance of 9 along the edge leaves a gap.
    for (const int i : {0, 2})
        EXPECT_GE((texts[1].m_placedPoint - texts[std::size_t(i)].m_placedPoint).length(), 9);
}

TEST(CalloutPlacement, NamesAreSeenWholeAndSideBySide) {
    constexpr sglVec2f SIZE{250, 18};
    const QRectF region(0, 0, 700, 600);
    // The model lies in the middle.
    std::vector<float> depths(700 * 600, 1.0f);
    // Fills x from 150 to 550 and y from 200 to 400. Beside the model only 150 pixels are left for
    // names 250 wide, so this test asks for room in the region and between names, not for a clear
    // model.
    for (int y = 200; y < 400; ++y)
        std::fill_n(depths.begin() + y * 700 + 150, 400, 0.5f);
    const LitDepthMap depth({700, 600}, depths);
    // The second margins widen a name to 250 + 60 = 310 pixels, of which two still fit side by
    // side into 700.
    for (const QMarginsF& margins : {QMarginsF(), QMarginsF(0, 5, 60, 0)})
        for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
            SCOPED_TRACE(layout);
            std::vector<LitCalloutPlacement> texts;
            for (int i = 0; i < 12; ++i)
                texts.push_back({LitTextAlignment(layout),
                                 {200 + 100 * float(i % 4), 250 + 50 * float(i / 4)}, // NOLINT
                                 SIZE});
            LitCalloutPairings pairings;
            FindPositions(texts, region, depth, pairings, margins);
            std::vector<QRectF> boxes;
            for (const LitCalloutPlacement& text : texts) {
                // The placed point is the middle of the text without its margins, so the corner is
                // half a size away from it.
                const sglVec2f corner = text.m_placedPoint - SIZE / 2;
                const QRectF box = QRectF(corner.x, corner.y, SIZE.x, SIZE.y).marginsAdded(margins);
                EXPECT_TRUE(region.contains(box)) << text.m_placedPoint;
                for (const QRectF& other : boxes)
                    EXPECT_FALSE(box.intersects(other)) << text.m_placedPoint;
                boxes.push_back(box);
            }
        }
}

TEST(CalloutPlacement, QuantitiesBesideCalloutsDriveNoneOntoTheModel) {
    // It leaves two rows free above and two below.
    std::vector<float> depths(1000 * 700, 1.0f);
    // The model takes the rows from 220 to 480 over the full width, with the anchors in its middle
    // at 350.
    std::fill(depths.begin() + 220 * 1000, depths.begin() + 480 * 1000, 0.5f);
    const LitDepthMap depth({1000, 700}, depths);
    for (const LitTextAlignment layout : {LIT_ALIGN_PERIMETRIC, LIT_ALIGN_BOTTOM_TOP}) {
        SCOPED_TRACE(layout);
        std::vector<LitCalloutPlacement> texts;
        for (int i = 0; i < 28; ++i)
            texts.push_back({layout, {100 + 28 * float(i), 350}, {40, 30}});
        LitCalloutPairings pairings;
        FindPositions(texts, {0, 0, 1000, 700}, depth, pairings, {0, 0, 35, 15});
        for (const LitCalloutPlacement& text : texts)
            EXPECT_TRUE(text.m_placedPoint.y < 220 || text.m_placedPoint.y > 480)
                << text.m_placedPoint;
    }
}

TEST(CalloutPlacement, ManyLargeCalloutsLieOnTheModelRatherThanOnEachOther) {
    const QMarginsF quantity(0, 0, 35, 30);
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        SCOPED_TRACE(layout);
        std::vector<LitCalloutPlacement> texts;
        for (int i = 0; i < 34; ++i)
            texts.push_back({LitTextAlignment(layout), {20 + 25 * float(i), 400}, {39, 26}});
        LitCalloutPairings pairings;
        FindPositions(texts, {0, 0, 1024, 740}, MakeCoveredDepth({1024, 740}), pairings, quantity);
        // All ordered pairs are needed, because the check is one-sided: the number of one text
        // must keep off the number and the quantity of the other, while two quantities may
        // overlap.
        for (const LitCalloutPlacement& text : texts)
            for (const LitCalloutPlacement& other : texts) {
                const sglVec2f corner = text.m_placedPoint - text.m_size / 2,
                               next = other.m_placedPoint - other.m_size / 2;
                const QRectF number(corner.x, corner.y, text.m_size.x, text.m_size.y);
                const QRectF taken(next.x, next.y, other.m_size.x, other.m_size.y);
                EXPECT_TRUE(&text == &other || !number.intersects(taken.marginsAdded(quantity)))
                    << text.m_placedPoint << other.m_placedPoint;
            }
    }
}

TEST(CalloutPlacement, NumbersThatFindNoRoomBesideOthersDontHideThem) {
    const sglVec2f SIZE{55, 36};
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        std::vector<LitCalloutPlacement> texts;
        for (int i = 0; i < 34; ++i)
            texts.push_back({LitTextAlignment(layout), {20 + 21 * float(i), 277}, SIZE});
        LitCalloutPairings pairings;
        // The quantity nearly doubles each label, from 55 by 36 to 104 by 78.
        FindPositions(texts, {0, 0, 770, 555}, MakeCoveredDepth({770, 555}), pairings,
                      {0, 0, 49, 42});
        for (std::size_t i = 0; i < texts.size(); ++i)
            for (std::size_t j = 0; j < i; ++j) {
                const sglVec2f way = texts[i].m_placedPoint - texts[j].m_placedPoint;
                // Here only the numbers must not overlap: middles 55 apart in x or 36 apart in y
                // will do, while (54, 35) fails. Quantities may be covered.
                EXPECT_TRUE(std::abs(way.x) >= SIZE.x || std::abs(way.y) >= SIZE.y)
                    << layout << ": " << way;
            }
    }
}

TEST(CalloutPlacement, OneLongNoteLeavesNamesSideBySide) {
    // If each text were given the note's 400 pixels, the 700 of the region would hold one to a
    // row, and all seven would pile up downwards.
    std::vector<LitCalloutPlacement> texts{{LIT_ALIGN_TOP, {350, 300}, {400, 18}, 2}};
    for (int i = 0; i < 6; ++i)
        texts.push_back({LIT_ALIGN_TOP, {100 + 100 * float(i), 300}, {100, 18}});
    LitCalloutPairings pairings;
    FindPositions(texts, {0, 0, 700, 600}, NOTHING_DRAWN, pairings);
    for (const LitCalloutPlacement& text : texts)
        EXPECT_LT(text.m_placedPoint.y, 150);
}
