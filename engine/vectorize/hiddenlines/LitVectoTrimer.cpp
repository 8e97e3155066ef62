/*
 * Registers segments and arcs in a coarse grid, then moves the ends of strips and arcs onto the
 * best meeting point nearby. A snap collects the elements around an end from the grid, lets the
 * FindMeeting overload for that pair of shapes propose a point, and keeps the one with the lowest
 * score. The public snap methods then decide whether the move is small enough and outside the
 * keep-outs. Segments are stored as copies and arcs as pointers, so later snaps see an arc's moved
 * ends but a strip's former ones. Everything must therefore be added before the first end is
 * snapped.
 */
#include "engine/vectorize/hiddenlines/LitVectoTrimer.h"

#include <algorithm>
#include <cassert>

namespace {

/// Of a segment's length: how far it may be lengthened or shortened.
constexpr float SNAP_FRACTION = 0.25f;
/// Pixels between things that touch.
constexpr float TOUCH_DISTANCE = 2;

// A place to which an end could move. SnapPoint adds the penalty to the squared length of the
// move, so both must be squared pixels. A move of 3 to a point 4 beyond a segment's end scores 9 +
// 16 = 25 and loses to a move of 4.5 to a point beside a segment, which scores 20.25.
struct TrimMeeting {
    sglVec3f m_point;
    /// The squared distance by which the point lies beyond the ends of what is met.
    float m_fPenalty;
};
using MaybeMeeting = std::optional<TrimMeeting>;

MaybeMeeting MeetAt(const sglVec3f& point, const CLitVectoEllipseArc& arc) {
    if (!arc.IsNearArc(point)) return {};
    return TrimMeeting{point, arc.DistanceOutsideSector(point)};
}

// A segment of 40 pixels still accepts a point 10 pixels beyond either end, at a penalty of up to
// 100.
MaybeMeeting MeetAt(const sglVec3f& point, const TrimSegment& segment) {
    if (!segment.ProjectsWithin(point, SNAP_FRACTION)) return {};
    return TrimMeeting{point, segment.EndDistanceSquared(point)};
}

// Where `end`, an end of `own`, would meet `other`.

MaybeMeeting FindMeeting(sglVec3f end, const TrimSegment& own, const CLitVectoEllipseArc& other) {
    // `end` is a copy that the calls overwrite with the point they find. A line that misses the
    // ellipse may still graze it: then the point where the ellipse runs parallel to the line
    // counts, if the line passes within 2 pixels of it.
    if (other.IntersectSegment(end, own.m_a, own.m_b, true)) return MeetAt(end, other);
    other.TangentPointParallelTo(end, own.GetDirection());
    return own.LineDistance(end) < TOUCH_DISTANCE ? MeetAt(own.Project(end), other) : std::nullopt;
}

MaybeMeeting FindMeeting(sglVec3f end, const CLitVectoEllipseArc& own,
                         const CLitVectoEllipseArc& other) {
    // The grid also returns the arc whose end is being snapped. It is recognised by its address,
    // so SnapArcEnds needs the very object that was given to AddArc.
    if (&own == &other) return {};
    // An end of the other arc that already lies within touching distance wins over an intersection
    // and costs no penalty.
    if (!other.m_bFullEllipse)
        for (const sglVec3f& point : {other.m_start, other.m_end})
            if (point.equals(end, TOUCH_DISTANCE)) return TrimMeeting{point, 0};
    return own.IntersectEllipse(end, other) ? MeetAt(end, other) : std::nullopt;
}

MaybeMeeting FindMeeting(sglVec3f end, const TrimSegment& own, const TrimSegment& other) {
    // Compared by value, so a second segment with the same ends in the same order is skipped as
    // well.
    if (own == other) return {};
    const sglVec3f along = own.GetDirection(), across = other.GetDirection();
    // Above 0.99 the directions differ by less than about 8 degrees. The divisor below would be
    // close to zero and the crossing far away.
    if (std::abs(along.dot(across)) <= 0.99f) {
        // Solves for the way along the own line to the other line. From (0, 0) along (1, 0) to a
        // vertical line through (3, -5), it is 3 / 1 = 3.
        const float way = (other.m_a - end).cross(across).z / along.cross(across).z;
        return MeetAt(end + along * way, other);
    }
    // Nearly parallel lines meet at the nearer end of the other segment. Projecting that end onto
    // the own line keeps the direction of the own segment.
    end = own.Project(end.distance(other.m_a) <= end.distance(other.m_b) ? other.m_a : other.m_b);
    return other.LineDistance(end) <= TOUCH_DISTANCE ? MeetAt(end, other) : std::nullopt;
}

MaybeMeeting FindMeeting(sglVec3f end, const CLitVectoEllipseArc& own, const TrimSegment& other) {
    if (own.IntersectSegment(end, other.m_a, other.m_b, true)) return MeetAt(end, other);
    // Tested while `end` still is the arc's end, because the tangent point overwrites it below.
    if (other.LineDistance(end) > TOUCH_DISTANCE) return {};
    own.TangentPointParallelTo(end, other.GetDirection());
    return other.LineDistance(end) < TOUCH_DISTANCE ? MeetAt(end, other) : std::nullopt;
}

float GetParameterSpan(const CLitVectoEllipseArc& arc) {
    const auto [from, to] = arc.GetParameterRange();
    return float(to - from);
}

/// Calls `visit` with the points of each strip that has a segment, for it to change.
template <class Visit>
void EditStrips(LitPolylines& strips, Visit visit) {
    // Strips lie one after another in a single array, so the offset must advance past the short
    // ones too. Those are skipped because the callers read points[1].
    std::size_t first = 0;
    for (const std::uint32_t length : strips.m_lengths) {
        if (length >= 2) visit(std::span(strips.m_points).subspan(first, length));
        first += length;
    }
}

// Trim segments have a depth of 0, so the point keeps its own.
void MoveInWindow(sglVec3f& point, const sglVec3f& place) { point = {place.x, place.y, point.z}; }

} // namespace

sglVec3f TrimSegment::Project(const sglVec3f& point) const {
    const sglVec3f direction = GetDirection();
    return m_a + direction * direction.dot(point - m_a);
}

bool TrimSegment::ProjectsWithin(const sglVec3f& point, float fraction) const {
    const sglVec3f way = m_b - m_a;
    // A segment without length gives 0 / 0, a NaN that fails both comparisons. Such a segment
    // never counts as met.
    const float parameter = way.dot(point - m_a) / way.dot(way);
    return parameter >= -fraction && parameter <= 1 + fraction;
}

float TrimSegment::EndDistanceSquared(const sglVec3f& point) const {
    if (ProjectsWithin(point, 0)) return 0;
    const float distance = std::min(point.distance(m_a), point.distance(m_b));
    return distance * distance;
}

CLitVectoTrimer::CLitVectoTrimer(const CLitBBox& box) {
    constexpr int CELLS_OF_LONGER_SIDE = 64;
    assert(!box.isEmpty());
    // The margin is at least 0.025, so a box without width or height still gives sides that can be
    // divided by.
    const float margin = 0.025f * std::max(box.GetMaxSize(), 1.0f);
    m_origin = {box.min.x - margin, box.min.y - margin};
    const float width = box.GetSize().x + 2 * margin, height = box.GetSize().y + 2 * margin;
    const auto countCells = [&](float side) {
        // With a width of 1050 and a height of 530 there are 64 columns and int(32.3) = 32 rows,
        // which makes cells of 16.4 by 16.6 pixels. A very thin box keeps one row or column.
        return std::max(int(side / std::max(width, height) * CELLS_OF_LONGER_SIDE), 1);
    };
    m_nColumns = countCells(width);
    m_nRows = countCells(height);
    m_cellSize = {width / float(m_nColumns), height / float(m_nRows)};
    m_grid.resize(std::size_t(m_nColumns * m_nRows));
}

sglVec2f CLitVectoTrimer::ToGrid(const sglVec3f& point) const {
    return {(point.x - m_origin.x) / m_cellSize.x, (point.y - m_origin.y) / m_cellSize.y};
}

void CLitVectoTrimer::RasterizeSegment(const TrimSegment& segment, Elements elements,
                                       std::size_t index) {
    const sglVec2f start = ToGrid(segment.m_a), way = ToGrid(segment.m_b) - start;
    // Each step is shorter than a cell in both directions: a way of 3.7 cells takes 4 steps of
    // 0.925. A cell that is only clipped at a corner may be passed over, which the 3 by 3 search
    // of CollectNear makes up for.
    const int steps = 1 + int(std::max(std::abs(way.x), std::abs(way.y)));
    for (int step = 0; step <= steps; ++step) {
        const sglVec2f place = start + way * (float(step) / float(steps));
        // CollectNear must round in the same way, or it would search around another cell.
        const long column = std::lround(place.x), row = std::lround(place.y);
        if (column < 0 || column >= m_nColumns || row < 0 || row >= m_nRows) continue;
        std::vector<std::uint32_t>& list = m_grid[column + row * m_nColumns].*elements;
        // Elements are added one at a time, so an index that is already in the list is its last
        // entry.
        if (list.empty() || list.back() != index) list.push_back(std::uint32_t(index));
    }
}

void CLitVectoTrimer::AddStripSet(const LitPolylines& strips) {
    strips.ForEach([&](std::span<const sglVec3f> points) {
        for (std::size_t i = 1; i < points.size(); ++i) {
            m_segments.emplace_back(points[i - 1], points[i]);
            RasterizeSegment(m_segments.back(), &Cell::m_segments, m_segments.size() - 1);
        }
    });
}

void CLitVectoTrimer::AddArc(const CLitVectoEllipseArc& arc) {
    // The chords only choose the cells; meetings are computed with the arc itself.
    constexpr int CHORDS = 32;
    const auto [from, to] = arc.GetParameterRange();
    const auto at = [&](int i) { return arc.GetPointAt(from + (to - from) * i / CHORDS); };
    for (int i = 0; i < CHORDS; ++i)
        RasterizeSegment({at(i), at(i + 1)}, &Cell::m_arcs, m_arcs.size());
    // Appended last, since the cells were given the size before this as the arc's index.
    m_arcs.push_back(&arc);
}

void CLitVectoTrimer::AddKeepOut(const TrimSegment& segment, float halfWidth) {
    // A segment seen end-on has equal ends once depth is dropped, and so no direction for a band.
    if (segment.m_a != segment.m_b) m_keepOuts.emplace_back(segment, halfWidth);
}

std::vector<std::uint32_t> CLitVectoTrimer::CollectNear(const sglVec3f& point,
                                                        Elements elements) const {
    const sglVec2f place = ToGrid(point);
    const int x = int(std::lround(place.x)), y = int(std::lround(place.y));
    std::vector<std::uint32_t> found;
    // The bounds are clamped to the grid. For a point more than a cell outside, the loops run over
    // nothing and no element is found.
    for (int row = std::max(y - 1, 0); row <= std::min(y + 1, m_nRows - 1); ++row)
        for (int column = std::max(x - 1, 0); column <= std::min(x + 1, m_nColumns - 1); ++column)
            std::ranges::copy(m_grid[column + row * m_nColumns].*elements,
                              std::back_inserter(found));
    // Sorting lets `unique` drop repeats from neighbouring cells and makes the order, which
    // settles ties in SnapPoint, independent of the cells.
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

bool CLitVectoTrimer::IsInKeepOut(const sglVec3f& point) const {
    return std::ranges::any_of(m_keepOuts, [&](const auto& band) {
        return band.first.ProjectsWithin(point, 0) && band.first.LineDistance(point) < band.second;
    });
}

// Sets no limit on the length of the move; the callers have to check it.
template <class Own>
std::optional<sglVec3f> CLitVectoTrimer::SnapPoint(const sglVec3f& end, const Own& own) const {
    std::optional<sglVec3f> best;
    float lowest = 0;
    const auto consider = [&](const MaybeMeeting& meeting) {
        if (!meeting) return;
        const sglVec3f way = meeting->m_point - end;
        const float score = way.dot(way) + meeting->m_fPenalty;
        // On a tie the first stays, so segments win over arcs and lower indices over higher ones.
        if (best && score >= lowest) return;
        best = meeting->m_point;
        lowest = score;
    };
    for (const std::uint32_t segment : CollectNear(end, &Cell::m_segments))
        consider(FindMeeting(end, own, m_segments[segment]));
    for (const std::uint32_t arc : CollectNear(end, &Cell::m_arcs))
        consider(FindMeeting(end, own, *m_arcs[arc]));
    return best;
}

void CLitVectoTrimer::SnapStripEnds(LitPolylines& strips) const {
    const auto snap = [&](sglVec3f& point, const sglVec3f& end, const TrimSegment& own) {
        const std::optional<sglVec3f> place = SnapPoint(end, own);
        // An end moves by less than a quarter of its segment and less than a cell in each
        // direction. With cells of 16 pixels, a segment of 20 allows 5 and one of 200 allows 16.
        const float reach = SNAP_FRACTION * own.m_a.distance(own.m_b);
        if (place && std::abs(place->x - end.x) < std::min(reach, m_cellSize.x) &&
            std::abs(place->y - end.y) < std::min(reach, m_cellSize.y) && !IsInKeepOut(*place))
            MoveInWindow(point, *place);
    };
    EditStrips(strips, [&](std::span<sglVec3f> points) {
        // Both are taken before either end moves. In a strip of two points they are the same
        // segment, which must still equal the registered copy for FindMeeting to skip it.
        const TrimSegment first(points[0], points[1]), last(points.rbegin()[1], points.back());
        snap(points.front(), first.m_a, first);
        snap(points.back(), last.m_b, last);
    });
}

void CLitVectoTrimer::SnapArcEnds(CLitVectoEllipseArc& arc) const {
    if (arc.m_bFullEllipse) return;
    for (sglVec3f* const end : {&arc.m_start, &arc.m_end}) {
        const std::optional<sglVec3f> place = SnapPoint(*end, arc);
        // Tests the projected point, as that is where the end will be put.
        if (!place || IsInKeepOut(arc.ProjectPoint(*place))) continue;
        // Taken anew for each end, so undoing the second move keeps the first.
        const CLitVectoEllipseArc former = arc;
        *end = arc.ProjectPoint(*place);
        arc.UpdateLargeArcFlag();
        const float growth = GetParameterSpan(arc) / GetParameterSpan(former);
        // A span of 2 may become anything from 1 to 3. The negated form also rejects a NaN, which
        // spans of 0 / 0 give.
        if (!(growth >= 0.5f && growth <= 1.5f)) arc = former;
    }
}

std::optional<sglVec3f> CLitVectoTrimer::SnapToArc(const sglVec3f& end,
                                                   const TrimSegment& own) const {
    constexpr float SINE_OF_10_DEGREES = 0.173f;
    const std::vector<std::uint32_t> arcs = CollectNear(end, &Cell::m_arcs);
    // `ranges::min` below needs at least one element.
    if (arcs.empty()) return {};
    const CLitVectoEllipseArc& arc = *m_arcs[std::ranges::min(
        arcs, {}, [&](std::uint32_t i) { return m_arcs[i]->ProjectPoint(end).distance(end); })];
    sglVec3f normal, place = end;
    arc.GetNormal(arc.ProjectPoint(end), normal);
    // A tangent is perpendicular to the normal, so this product is the sine of the angle between
    // the segment and the arc's tangent. A radius of 50 then lets the end move by up to 5 pixels.
    if (std::abs(own.GetDirection().dot(normal)) > SINE_OF_10_DEGREES ||
        !arc.TangentPointParallelTo(place, own.GetDirection()) ||
        place.distance(end) > 0.1f * std::max(arc.m_fRadiusX, arc.m_fRadiusY))
        return {};
    return place;
}

void CLitVectoTrimer::SnapChordsToArcs(LitPolylines& strips) const {
    constexpr float COSINE_OF_2_DEGREES = 0.9994f;
    EditStrips(strips, [&](std::span<sglVec3f> points) {
        // Longer strips are left alone, as their inner points would not follow the new direction.
        if (points.size() != 2) return;
        const TrimSegment own(points[0], points[1]);
        const std::optional<sglVec3f> a = SnapToArc(own.m_a, own), b = SnapToArc(own.m_b, own);
        // Both ends must find a tangent point, and the line between these may turn by no more than
        // about 2 degrees. Otherwise neither end moves.
        if (!a || !b || own.GetDirection().dot((*b - *a).normalized()) <= COSINE_OF_2_DEGREES)
            return;
        MoveInWindow(points[0], *a);
        MoveInWindow(points[1], *b);
    });
}
