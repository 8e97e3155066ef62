/*
 * Proposes points for labels in a region, best ones first. CLitShapeGenerator works from the
 * layout alone: it walks rows, columns or circles from the edges inwards and leaves it to the
 * caller to test the points. CLitShapePerimetric needs the depth map and the anchors: it divides
 * the region into cells and gives each anchor in turn a near cell, marking the cells around it as
 * taken. Both return points relative to the region's corner, not to the target's.
 */
#include "engine/annotations/callouts/LitShapeGenerator.h"

#include "engine/annotations/callouts/LitDepthMap.h"

#include <QRectF>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>

namespace {

enum RegionEdges : std::uint8_t {
    NO_EDGE = 0,
    /// Bottom or right.
    FAR_EDGE = 1,
    /// Top or left.
    NEAR_EDGE = 2,
    BOTH_EDGES = FAR_EDGE | NEAR_EDGE
};

struct EdgeLayout {
    LitTextAlignment m_nLayout;
    RegionEdges m_rows, m_columns;
};

// NO_EDGE in one of the two fields makes WalkEdges use the other direction alone. The circle has
// no entry because the constructor handles it before the lookup.
constexpr EdgeLayout EDGE_LAYOUTS[] = {
    {LIT_ALIGN_RECTANGLE, BOTH_EDGES, BOTH_EDGES}, {LIT_ALIGN_BOTTOM, FAR_EDGE, NO_EDGE},
    {LIT_ALIGN_BOTTOM_LEFT, FAR_EDGE, NEAR_EDGE},  {LIT_ALIGN_BOTTOM_RIGHT, FAR_EDGE, FAR_EDGE},
    {LIT_ALIGN_BOTTOM_TOP, BOTH_EDGES, NO_EDGE},   {LIT_ALIGN_TOP, NEAR_EDGE, NO_EDGE},
    {LIT_ALIGN_TOP_LEFT, NEAR_EDGE, NEAR_EDGE},    {LIT_ALIGN_TOP_RIGHT, NEAR_EDGE, FAR_EDGE},
    {LIT_ALIGN_LEFT, NO_EDGE, NEAR_EDGE},          {LIT_ALIGN_LEFT_RIGHT, NO_EDGE, BOTH_EDGES},
    {LIT_ALIGN_RIGHT, NO_EDGE, FAR_EDGE}};

struct LineWalk {
    RegionEdges m_edges;
    /// The lines go on across the middle, to the opposite edge.
    bool m_bAcross;
    /// Each line is shorter than the one before, to leave its corners to the columns.
    bool m_bShrinking;
    bool m_bFromEnds = false;
};

/// Rows from the edges inwards, each from its middle outwards or the other way round, every second
/// one shifted by half a step.
std::vector<sglVec2f> WalkRows(const LineWalk& walk, const sglVec2f& center, const sglVec2f& step) {
    std::vector<sglVec2f> points;
    // A label one step wide still fits at the end of a shifted row: with a center of 100 and a
    // step of 40 the limit is 60, so the last point is at 100 + 60 + 20 = 180 and its label ends
    // at 200, the region's edge.
    float limit = center.x - (walk.m_bShrinking ? 2 * step.x : step.x);
    float stagger = 0;
    // In a region lower than two steps this is 0, and the loop still gives one row in the middle,
    // so the walk isn't empty.
    float dy = std::max(center.y - step.y, 0.0f);
    do {
        std::vector<float> row{0};
        for (float dx = step.x; dx <= limit; dx += step.x)
            row.insert(row.end(), {dx, -dx});
        if (walk.m_bFromEnds) std::ranges::reverse(row);
        for (const float dx : row) {
            const float x = center.x + dx + stagger;
            if (walk.m_edges & FAR_EDGE) points.push_back({x, center.y + dy});
            if (walk.m_edges & NEAR_EDGE) points.push_back({x, center.y - dy});
        }
        if (walk.m_bShrinking) limit = std::max(limit - step.x, step.x);
        stagger = stagger == 0 ? step.x / 2 : 0;
        // With a center of 50 and a step of 20, dy starts at 30. Across the middle it goes on with
        // 10, -10 and -30; otherwise the walk ends after 30, as 10 is less than a step from the
        // middle.
        dy -= step.y;
    } while (dy >= (walk.m_bAcross ? step.y - center.y : step.y));
    return points;
}

std::vector<sglVec2f> WalkColumns(const LineWalk& walk, const sglVec2f& center,
                                  const sglVec2f& step) {
    // A column is a row with x and y exchanged, so center and step go in swapped and the points
    // are swapped back. The far edge thereby becomes the right one.
    std::vector<sglVec2f> points = WalkRows(walk, {center.y, center.x}, {step.y, step.x});
    for (sglVec2f& point : points)
        std::swap(point.x, point.y);
    return points;
}

std::vector<sglVec2f> WalkEdges(const EdgeLayout& layout, const sglVec2f& center,
                                const sglVec2f& step, bool rowsFromEnds) {
    // Lines from a single edge may cross to the opposite one. From both edges they meet in the
    // middle, and crossing it would give the same places twice.
    if (!layout.m_columns)
        return WalkRows({layout.m_rows, layout.m_rows != BOTH_EDGES, false, rowsFromEnds}, center,
                        step);
    if (!layout.m_rows)
        return WalkColumns({layout.m_columns, layout.m_columns != BOTH_EDGES, false}, center, step);

    // By turns, until one of the two has reached the middle.
    const auto rows = WalkRows({layout.m_rows, false, true, rowsFromEnds}, center, step);
    const auto columns = WalkColumns({layout.m_columns, false, false}, center, step);
    std::vector<sglVec2f> points;
    // What is left of the longer walk is dropped: 5 row points and 2 column points give row,
    // column, row, column, row.
    for (std::size_t i = 0; i < rows.size(); ++i) {
        points.push_back(rows[i]);
        if (i == columns.size()) break;
        points.push_back(columns[i]);
    }
    return points;
}

std::vector<sglVec2f> WalkCircles(const sglVec2f& center, float step) {
    constexpr double TURN = 2 * std::numbers::pi;
    std::vector<sglVec2f> points;
    // The outermost circle stays one step from the nearer edges. In a small region its radius is
    // one step, so there is at least one circle.
    float radius = std::max(std::min(center.x, center.y) - step, step);
    for (int ring = 0; radius >= step; ++ring, radius -= step) {
        // Points lie about one step apart along the circle: radius 40 and step 20 give int(12.57 +
        // 0.5) = 13. As the radius is at least a step, the count is at least 6 and can be divided
        // by.
        const int count = int(radius * TURN / step + 0.5);
        const double phase = ring > 0 && ring % 2 == 0 ? TURN / 2 / count : 0;
        for (int i = 0; i < count; ++i) {
            const auto angle = float(i * TURN / count + phase);
            points.push_back(center + sglVec2f{std::cos(angle), std::sin(angle)} * radius);
        }
    }
    return points;
}

} // namespace

CLitShapeGenerator::CLitShapeGenerator(LitTextAlignment layout, const QSize& region,
                                       const sglVec2f& step, bool rowsFromEnds) {
    // The walks advance by the step, so with a step of zero they would not end.
    assert(step.x >= 1 && step.y >= 1);
    const sglVec2f center{float(region.width()) / 2, float(region.height()) / 2};
    if (layout == LIT_ALIGN_CIRCLE) {
        m_points = WalkCircles(center, step.y);
        return;
    }
    const auto* const edges = std::ranges::find(EDGE_LAYOUTS, layout, &EdgeLayout::m_nLayout);
    assert(edges != std::end(EDGE_LAYOUTS));
    m_points = WalkEdges(*edges, center, step, rowsFromEnds);
}

// The column and row counts are computed from m_step, and the sizes of m_taken and m_covered from
// those counts. Members are initialized in the order of their declaration, so the class has to
// declare them in this order.
CLitShapePerimetric::CLitShapePerimetric(const LitDepthMap& depth, const sglVec2f& origin,
                                         const QSize& region, const sglVec2f& step,
                                         const sglVec2f& probeSize, const sglVec2f& room,
                                         const QMarginsF& margins)
    : m_depth(depth),
      m_origin(origin),
      m_step{std::max(step.x, 1.0f), std::max(step.y, 1.0f)},
      m_probeSize(probeSize),
      m_room{room.x + float(margins.left() + margins.right()), room.y},
      m_nColumns(std::max(int(float(region.width()) / m_step.x), 1)),
      m_nRows(std::max(int(float(region.height()) / m_step.y), 1)),
      m_taken(std::size_t(m_nColumns) * std::size_t(m_nRows)),
      m_covered(m_taken.size()) {
    // Where the middle of a label may lie so that the whole label stays within the margins: a
    // region of 400 by 200 without margins and a room of 100 by 40 leave 50 to 350 and 20 to 180.
    // Cells with their center elsewhere are taken from the start.
    const QRectF inside = QRectF({}, region)
                              .marginsRemoved(margins)
                              .adjusted(room.x / 2, room.y / 2, -room.x / 2, -room.y / 2);
    for (int row = 0; row < m_nRows; ++row)
        for (int column = 0; column < m_nColumns; ++column) {
            const sglVec2f center = GetCenter({column, row});
            m_taken[GetIndex({column, row})] =
                !inside.contains(center.x, center.y) || depth.IsOnLabel(origin + center, room);
        }
}

std::vector<sglVec2f> CLitShapePerimetric::BuildCandidates(std::span<const sglVec2f> anchors) {
    std::vector<sglVec2f> points;
    for (const sglVec2f& anchor : anchors) {
        const sglVec2f place = anchor - m_origin;
        const Cell own{int(place.x / m_step.x + 0.5f), int(place.y / m_step.y + 0.5f)};
        // Starts at ring 1, which leaves out the anchor's own cell.
        std::optional<Cell> cell =
            FindCell(own, 1, [this](const Cell& c) { return IsCellFree(c); });
        // An anchor may lie outside the region. From a cell within the grid, the rings reach every
        // cell, so the second search fails only when none is left.
        const Cell nearest{std::clamp(own.m_nColumn, 0, m_nColumns - 1),
                           std::clamp(own.m_nRow, 0, m_nRows - 1)};
        if (!cell) cell = FindCell(nearest, 0, [this](const Cell& c) { return IsCellLeft(c); });
        // The result is then shorter than the list of anchors, by which TakeCells sees that it has
        // to try smaller cells.
        if (!cell) break;
        TakeCell(*cell);
        points.push_back(GetCenter(*cell));
    }
    return points;
}

// On square rings around the anchor's cell, from one of them on: their upper and lower sides first,
// each from its middle.
template <class Test>
std::optional<CLitShapePerimetric::Cell> CLitShapePerimetric::FindCell(const Cell& anchor, int ring,
                                                                       Test test) const {
    const auto [column, row] = anchor;
    // 0, 1, ..., reach, then -1, ..., -reach.
    const auto offset = [](int index, int reach) { return index <= reach ? index : reach - index; };
    for (; ring <= std::max(m_nRows, m_nColumns); ++ring) {
        for (const int side : {-ring, ring})
            for (int i = 0; i <= 2 * ring; ++i)
                if (const Cell cell{column + offset(i, ring), row + side}; test(cell)) return cell;
        // One shorter at each end, as the corners have been tested with the upper and lower sides:
        // ring 1 tests 6 cells there and 2 here.
        for (const int side : {-ring, ring})
            for (int i = 0; i <= 2 * (ring - 1); ++i)
                if (const Cell cell{column + side, row + offset(i, ring - 1)}; test(cell))
                    return cell;
    }
    return {};
}

// The searches of neighbouring anchors meet the same cells again, so a cell that fails the depth
// test is remembered in m_covered. It can still be taken by the second search, which asks
// IsCellLeft only.
bool CLitShapePerimetric::IsCellFree(const Cell& cell) {
    if (!IsCellLeft(cell) || m_covered[GetIndex(cell)]) return false;
    if (m_depth.IsFree(m_origin + GetCenter(cell), m_probeSize)) return true;
    m_covered[GetIndex(cell)] = true;
    return false;
}

bool CLitShapePerimetric::IsCellLeft(const Cell& cell) const {
    return cell.m_nColumn >= 0 && cell.m_nColumn < m_nColumns && cell.m_nRow >= 0 &&
           cell.m_nRow < m_nRows && !m_taken[GetIndex(cell)];
}

// Takes all cells whose labels would overlap this one. A room of 100 and a step of 40 give a reach
// of 3, so two columns on either side are taken, and the next label is at least 120 away.
void CLitShapePerimetric::TakeCell(const Cell& cell) {
    const auto reach = [](float cells) { return std::max(int(std::ceil(cells)), 1); };
    const int columns = reach(m_room.x / m_step.x), rows = reach(m_room.y / m_step.y);
    for (int row = std::max(cell.m_nRow - rows + 1, 0); row < std::min(cell.m_nRow + rows, m_nRows);
         ++row)
        for (int column = std::max(cell.m_nColumn - columns + 1, 0);
             column < std::min(cell.m_nColumn + columns, m_nColumns); ++column)
            m_taken[GetIndex({column, row})] = true;
}

// Relative to the region; m_origin has to be added before the depth map is asked.
sglVec2f CLitShapePerimetric::GetCenter(const Cell& cell) const {
    return {(float(cell.m_nColumn) + 0.5f) * m_step.x, (float(cell.m_nRow) + 0.5f) * m_step.y};
}

// Does no range check: a cell beyond the last column would give the index of one in the next row,
// so IsCellLeft compares the bounds first.
std::size_t CLitShapePerimetric::GetIndex(const Cell& cell) const {
    return std::size_t(cell.m_nRow) * std::size_t(m_nColumns) + std::size_t(cell.m_nColumn);
}
