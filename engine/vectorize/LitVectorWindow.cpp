#include "engine/vectorize/LitVectorWindow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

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
                if (last.x * next.y - last.y * next.x > 0) break;
                outline.pop_back();
            }
            outline.push_back(point);
        }
        if (!outline.empty()) outline.pop_back();
        std::ranges::reverse(points);
    }
    return outline;
}

} // namespace

CLitVectorWindow::CLitVectorWindow(std::span<const sglVec3f> points) {
    const std::vector<sglVec3d> outline = FindConvexOutline(WidenPoints(points));
    if (outline.size() < 3) {
        m_sides.push_back({{0, 0, 0}, -1});
        return;
    }
    // Lines that frame the window lie on its border, but for the rounding of numbers.
    CLitBBox box(true);
    for (const sglVec3f& point : points)
        box.ExtendBy(point);
    const double margin = 0.001 * box.GetDiagonal();
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const sglVec3d &corner = outline[i], way = outline[(i + 1) % outline.size()] - corner;
        const sglVec3d inwards = sglVec3d{-way.y, way.x, 0} / way.length();
        m_sides.push_back({inwards, margin - inwards.dot(corner)});
    }
}

CLitVectorWindow::CLitVectorWindow(const CLitBBox& box) : CLitVectorWindow(GetCorners(box)) {}

CLitVectorWindow CLitVectorWindow::MovedInto(const sglMatrixf& matrix) const {
    CLitVectorWindow moved(*this);
    const auto column = [&](int index) { return sglVec3d(matrix.column(index)); };
    for (HlrHalfSpace& side : moved.m_sides)
        side = HlrHalfSpace{{side.m_normal.dot(column(0)), side.m_normal.dot(column(1)), 0},
                            side.GetHeight(column(3))};
    return moved;
}

CLitVectorWindow::Share CLitVectorWindow::GetShare(const CLitBBox& box) const {
    if (box.isEmpty()) return Share::LIT_ALL;
    const std::array<sglVec3f, 4> corners = GetCorners(box);
    const auto isInside = [&](const sglVec3f& corner) {
        return std::ranges::all_of(m_sides, [point = sglVec3d(corner)](const HlrHalfSpace& side) {
            return side.GetHeight(point) >= 0;
        });
    };
    if (std::ranges::all_of(corners, isInside)) return Share::LIT_ALL;
    return CutShape(corners).empty() ? Share::LIT_NOTHING : Share::LIT_PART;
}

CLitVectorWindow::Points CLitVectorWindow::CutShape(std::span<const sglVec3f> outline) const {
    std::vector<sglVec3d> rest = WidenPoints(outline);
    ClipPolygon(rest, m_sides);
    return {rest.begin(), rest.end()};
}

std::vector<CLitVectorWindow::Points>
CLitVectorWindow::CutLine(std::span<const sglVec3f> line) const {
    std::vector<Points> pieces;
    bool isOpen = false;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const HlrSegment segment{sglVec3d(line[i - 1]), sglVec3d(line[i])};
        HlrInterval inside;
        const bool isSeen = std::ranges::all_of(m_sides, [&](const HlrHalfSpace& side) {
            return inside.Keep(side.GetHeight(segment[0]), side.GetHeight(segment[1]));
        });
        if (isSeen) {
            const auto [start, end] = inside.Of(segment);
            if (!isOpen || inside.m_dFrom > 0) pieces.push_back({sglVec3f(start)});
            pieces.back().push_back(sglVec3f(end));
        }
        isOpen = isSeen && inside.m_dTo == 1;
    }
    // The end of a closed line is no end of a piece.
    if (isOpen && pieces.size() > 1 && line.front() == line.back() &&
        pieces.front().front() == line.front()) {
        pieces.back().insert(pieces.back().end(), pieces.front().begin() + 1, pieces.front().end());
        pieces.erase(pieces.begin());
    }
    return pieces;
}
