/*
 * Keeps a visible area as a set of convex regions, each a list of half planes, and cuts boxes,
 * shapes and lines against them. The constructors start from the convex outline of their input;
 * only where triangles leave a real part of that outline uncovered do the single triangles take
 * its place. A point is seen when no side of at least one region gives it a negative height, and
 * the queries rest on that test. Sides are pushed outwards by a small margin, so neighbouring
 * regions overlap a little and FindSeen has to join the stretches they return.
 */
#include "engine/vectorize/LitVectorWindow.h"

#include "engine/geometry/mesh/LitFilledPolygon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

/// Finer shapes would take too long: these count by their convex outline.
constexpr std::size_t MOST_REGIONS = 3000;

std::array<sglVec3f, 4> GetCorners(const CLitBBox& box) {
    return {box.min, {box.max.x, box.min.y, 0}, box.max, {box.min.x, box.max.y, 0}};
}

std::vector<sglVec3d> WidenPoints(std::span<const sglVec3f> points) {
    return {points.begin(), points.end()};
}

/// Counter-clockwise, if y grows upwards.
std::vector<sglVec3d> FindConvexOutline(std::vector<sglVec3d> points) {
    // Files may scale them beyond all numbers.
    std::erase_if(points, [](const sglVec3d& point) { return !std::isfinite(point.x + point.y); });
    std::ranges::sort(points, {},
                      [](const sglVec3d& point) { return std::pair(point.x, point.y); });
    std::vector<sglVec3d> outline;
    // There along one side, and back along the other one.
    for (int way = 0; way < 2; ++way) {
        const std::size_t start = outline.size();
        for (const sglVec3d& point : points) {
            while (outline.size() >= start + 2) {
                const sglVec3d last = outline.back() - *(outline.end() - 2);
                const sglVec3d next = point - outline.back();
                // Only a left turn keeps the last point: from (0, 0) over (1, 0) to (1, 1) the
                // value is 1 * 1 - 0 * 0 = 1. A duplicate or a point on a straight line gives 0
                // and goes, so an outline of three or more corners has no side of zero length, by
                // which MakeRegion would divide.
                if (last.x * next.y - last.y * next.x > 0) break;
                outline.pop_back();
            }
            outline.push_back(point);
        }
        // The last point of one way is the first of the other. Points on one line end up with
        // fewer than three corners, which the callers take as no area.
        if (!outline.empty()) outline.pop_back();
        std::ranges::reverse(points);
    }
    return outline;
}

// Positive for a counter-clockwise outline, negative for the other direction. The unit square
// gives 0 + 0.5 + 0.5 + 0 = 1.
double GetArea(std::span<const sglVec3d> outline) {
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const sglVec3d &point = outline[i], &next = outline[(i + 1) % outline.size()];
        area += (point.x * next.y - point.y * next.x) / 2;
    }
    return area;
}

/// All in one direction.
std::vector<LitContour> SplitTriangles(std::span<const sglVec3f> triangles) {
    std::vector<LitContour> contours;
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
        LitContour& contour =
            contours.emplace_back(triangles.begin() + i, triangles.begin() + i + 3);
        // With LIT_NON_ZERO, overlapping triangles of opposite directions would cancel each other
        // out and leave a hole.
        if (GetArea(WidenPoints(contour)) < 0) std::swap(contour[0], contour[1]);
    }
    return contours;
}

/// Of a convex outline.
HlrRegion MakeRegion(std::span<const sglVec3d> outline, double margin) {
    HlrRegion sides;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const sglVec3d &corner = outline[i], way = outline[(i + 1) % outline.size()] - corner;
        // The inside lies to the left of each side, so a quarter turn points there: the side (2,
        // 0) gives (0, 2), and (0, 1) once divided by its length.
        const sglVec3d inwards = sglVec3d{-way.y, way.x, 0} / way.length();
        // A point on the side itself gets the height `margin`; the height is 0 at that distance
        // outside.
        sides.push_back({inwards, margin - inwards.dot(corner)});
    }
    return sides;
}

} // namespace

std::vector<sglVec3f> LitMergeTriangles(std::span<const sglVec3f> triangles) {
    return TessellateContours(SplitTriangles(triangles), LitFillRule::LIT_NON_ZERO);
}

std::vector<sglVec3f> LitSubtractTriangles(std::span<const sglVec3f> triangles,
                                           std::span<const sglVec3f> others) {
    std::vector<sglVec3f> all(triangles.begin(), triangles.end());
    all.insert(all.end(), others.begin(), others.end());
    // Each place lies in one triangle now, and in a second one where it is to go.
    all = LitMergeTriangles(all);
    // Overlaps among the others would upset the count of odd and even, so they are merged on their
    // own as well.
    const std::vector<sglVec3f> gone = LitMergeTriangles(others);
    all.insert(all.end(), gone.begin(), gone.end());
    return TessellateContours(SplitTriangles(all), LitFillRule::LIT_ODD);
}

CLitVectorWindow::CLitVectorWindow(std::span<const sglVec3f> triangles) {
    const double whole = AddConvex(triangles);
    // A single triangle is its own convex outline.
    if (triangles.size() <= 3) return;
    const std::vector<sglVec3d> merged = WidenPoints(LitMergeTriangles(triangles));
    if (merged.size() > 3 * MOST_REGIONS) return;
    std::vector<HlrRegion> regions;
    const double margin = 1e-5 * std::sqrt(whole);
    double area = 0;
    for (std::size_t i = 0; i + 2 < merged.size(); i += 3) {
        const std::vector<sglVec3d> triangle =
            FindConvexOutline({merged.begin() + i, merged.begin() + i + 3});
        if (triangle.size() < 3) continue;
        area += GetArea(triangle);
        // The tip of a sharp one would reach far out of its box.
        const auto [left, right] = std::ranges::minmax(triangle, {}, &sglVec3d::x);
        const auto [top, bottom] = std::ranges::minmax(triangle, {}, &sglVec3d::y);
        const sglVec3d around[] = {
            {left.x, top.y, 0}, {right.x, top.y, 0}, {right.x, bottom.y, 0}, {left.x, bottom.y, 0}};
        // Moving the sides out by the margin moves a tip by the margin divided by the sine of half
        // its angle: about 200 margins at 0.01 radians. The four sides of the box stop that.
        HlrRegion& region = regions.emplace_back(MakeRegion(around, margin));
        std::ranges::copy(MakeRegion(triangle, margin), std::back_inserter(region));
    }
    // The outline stays if the triangles fill it but for a thousandth. An L of three unit squares
    // covers 3 of an outline of 3.5, less than 3.4965, so its triangles replace the outline.
    if (area < 0.999 * whole) m_regions = std::move(regions);
}

CLitVectorWindow::CLitVectorWindow(const CLitBBox& box) { AddConvex(GetCorners(box)); }

double CLitVectorWindow::AddConvex(std::span<const sglVec3f> points) {
    const std::vector<sglVec3d> outline = FindConvexOutline(WidenPoints(points));
    if (outline.size() < 3) return 0;
    // Lines that frame the window lie on its border, but for the rounding of numbers.
    CLitBBox box(true);
    for (const sglVec3d& point : outline)
        box.ExtendBy(sglVec3f(point));
    // A diagonal of 500 gives a margin of 0.5. The area returned below leaves the margin out.
    m_regions.push_back(MakeRegion(outline, 0.001 * box.GetDiagonal()));
    return GetArea(outline);
}

CLitVectorWindow CLitVectorWindow::MovedInto(const sglMatrixf& matrix) const {
    CLitVectorWindow moved(*this);
    const auto column = [&](int index) { return sglVec3d(matrix.column(index)); };
    // Instead of moving points, each side takes in the matrix: its normal is measured against the
    // images of the x and y axes, its offset against the shift. With a scale of 2 and a shift of
    // 10, the side x >= 0 becomes 2x + 10 >= 0. Normals may lose their unit length, so from here
    // on only signs and ratios of heights count.
    for (HlrRegion& region : moved.m_regions)
        for (HlrHalfSpace& side : region)
            side = HlrHalfSpace{{side.m_normal.dot(column(0)), side.m_normal.dot(column(1)), 0},
                                side.GetHeight(column(3))};
    return moved;
}

CLitVectorWindow::Share CLitVectorWindow::GetShare(const CLitBBox& box) const {
    if (box.isEmpty()) return Share::LIT_ALL;
    const std::array<sglVec3f, 4> corners = GetCorners(box);
    const auto isInside = [&](const HlrRegion& region) {
        return std::ranges::all_of(region, [&](const HlrHalfSpace& side) {
            return std::ranges::all_of(corners, [&](const sglVec3f& corner) {
                return side.GetHeight(sglVec3d(corner)) >= 0;
            });
        });
    };
    // A convex region that holds the four corners holds the whole box. A box that only several
    // regions together cover counts as LIT_PART.
    if (std::ranges::any_of(m_regions, isInside)) return Share::LIT_ALL;
    return CutShape(corners).empty() ? Share::LIT_NOTHING : Share::LIT_PART;
}

std::vector<CLitVectorWindow::Points>
CLitVectorWindow::CutShape(std::span<const sglVec3f> outline) const {
    std::vector<Points> pieces;
    const std::vector<sglVec3d> whole = WidenPoints(outline);
    for (const HlrRegion& region : m_regions) {
        // If one side has all the points behind it, the region can't touch the shape, and the
        // clipping is spared.
        if (std::ranges::any_of(region, [&](const HlrHalfSpace& side) {
                return std::ranges::all_of(
                    whole, [&](const sglVec3d& point) { return side.GetHeight(point) < 0; });
            }))
            continue;
        std::vector<sglVec3d> rest = whole;
        ClipPolygon(rest, region);
        if (!rest.empty()) pieces.emplace_back(rest.begin(), rest.end());
    }
    return pieces;
}

std::vector<HlrInterval> CLitVectorWindow::FindSeen(const HlrSegment& segment) const {
    std::vector<HlrInterval> seen;
    for (const HlrRegion& region : m_regions) {
        HlrInterval inside;
        if (std::ranges::all_of(region, [&](const HlrHalfSpace& side) {
                return inside.Keep(side.GetHeight(segment[0]), side.GetHeight(segment[1]));
            }))
            seen.push_back(inside);
    }
    std::ranges::sort(seen, {}, &HlrInterval::m_dFrom);
    std::vector<HlrInterval> merged;
    for (const HlrInterval& each : seen)
        if (merged.empty() || merged.back().m_dTo < each.m_dFrom)
            merged.push_back(each);
        else
            merged.back().m_dTo = std::max(merged.back().m_dTo, each.m_dTo);
    return merged;
}

std::vector<CLitVectorWindow::Points>
CLitVectorWindow::CutLine(std::span<const sglVec3f> line) const {
    std::vector<Points> pieces;
    bool isOpen = false;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const HlrSegment segment{sglVec3d(line[i - 1]), sglVec3d(line[i])};
        const std::vector<HlrInterval> seen = FindSeen(segment);
        for (const HlrInterval& inside : seen) {
            const auto [start, end] = inside.Of(segment);
            // A piece goes on only if the segment before was seen up to its end and this one is
            // seen from its start. A second stretch of the same segment starts beyond 0 and so
            // opens a new piece.
            if (!isOpen || inside.m_dFrom > 0) pieces.push_back({sglVec3f(start)});
            pieces.back().push_back(sglVec3f(end));
        }
        isOpen = !seen.empty() && seen.back().m_dTo == 1;
    }
    // The end of a closed line is no end of a piece.
    if (isOpen && pieces.size() > 1 && line.front() == line.back() &&
        pieces.front().front() == line.front()) {
        // The shared point is skipped, so that [P, Q] and [R, P] become [R, P, Q].
        pieces.back().insert(pieces.back().end(), pieces.front().begin() + 1, pieces.front().end());
        pieces.erase(pieces.begin());
    }
    return pieces;
}
