/*
 * Snaps points to cell middles in a grid stored as three ascending lists of line positions, one
 * for each axis. The box has to be set first, since SetCellSize refuses an empty one; it then
 * fixes the rotation and places the lines. SnapPoint turns a point into the grid, moves each
 * coordinate on its own and turns the result back.
 */
#include "engine/geometry/mesh/LitVertexWeldGrid.h"

#include "Fennix/property/LitCmp.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace {

// For the three axes together; at four bytes a line, about 120 MB.
constexpr double s_dMaxLines = 30'000'000;

/// From 0 to 1, always the same for the same two numbers.
double Random(std::uint64_t sequence, std::int64_t index) {
    // Relies on unsigned numbers wrapping around, also for a negative index.
    std::uint64_t value = (sequence + 187211) * 0x9E3779B97F4A7C15 + std::uint64_t(index);
    value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9;
    value = (value ^ value >> 27) * 0x94D049BB133111EB;
    return double((value ^ value >> 31) % 32768) / 32767;
}

} // namespace

void CLitVertexWeldGrid::Clear() { m_lines = {}; }

void CLitVertexWeldGrid::SetBox(const CLitBBox& box) {
    m_box = box;
    m_box.Inflate(4.0 * m_fCellSize);
}

bool CLitVertexWeldGrid::SetCellSize(float size) {
    // Put as a negation so that a size that is no number is refused too.
    if (!(size > 1e-6f) || m_box.isEmpty()) return false;
    if (std::fabs(size - m_fCellSize) <= 1e-6f) return true;

    sglVec3f angles;
    for (int axis = 0; axis < 3; ++axis)
        angles[axis] = float(Random(0, axis) * std::numbers::pi / 4);
    CLitFrame rotation;
    rotation.SetMatrix(CLitFrame::MakeRotationXYZ(angles));
    // Computed now, so that threads can share the grid.
    rotation.GetInverseMatrix();

    // Once turned, the box reaches to other places on the axes, so its turned corners have to be
    // covered as well.
    CLitBBox extent = m_box;
    std::vector<sglVec3f> corners;
    m_box.GetCorners(corners);
    for (const sglVec3f& corner : corners)
        extent.ExtendBy(rotation.PointToLocal(corner));

    const auto countLines = [&](int axis) {
        // From 0 to 10 with size 1 this gives 14 lines, numbered -1 to 12.
        return std::trunc((double(extent.max[axis]) - extent.min[axis]) / size) + 4;
    };
    if (!(countLines(0) + countLines(1) + countLines(2) <= s_dMaxLines)) return false;

    for (int axis = 0; axis < 3; ++axis) {
        Lines& lines = m_lines[axis];
        lines.resize(std::size_t(countLines(axis)));
        // The first line lies about a cell below the box.
        const double first = std::trunc((double(extent.min[axis]) - size) / size);
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const double cell = first + double(i);
            // At most a third of a cell either way, so neighbours stay in order and at least a
            // third apart. It hangs on the cell's number, not on i: a larger box finds the same
            // lines.
            const double shift = (2 * Random(axis + 1, std::int64_t(cell)) - 1) / 3;
            lines[i] = float((cell + shift) * size);
        }
    }
    m_fCellSize = size;
    m_rotation = rotation;
    return true;
}

sglVec3f CLitVertexWeldGrid::SnapPoint(const sglVec3f& point) const {
    if (m_lines[0].empty() || !m_box.Contains(point)) return point;
    sglVec3f local = m_rotation.PointToLocal(point);
    for (int axis = 0; axis < 3; ++axis)
        local[axis] = SnapCoordinate(m_lines[axis], local[axis]);
    return m_rotation.PointToGlobal(local);
}

float CLitVertexWeldGrid::SnapCoordinate(const Lines& lines, float value) const {
    if (!(value >= lines.front() && value <= lines.back())) return value;
    // Lines lie up to a third of a cell beside their place: the cell is here or next to here.
    const auto guess = std::int64_t((value - lines.front()) / m_fCellSize);
    const CLitCmp<float>& cmp = CLitCmp<float>::Default();
    // With size 1 and lines at 0.3, 0.7 and 2, the value 1.2 gives guess 0 but lies in cell 1, and
    // becomes 1.35.
    for (const int offset : {-1, 0, -2, 1}) {
        const std::int64_t i = guess + offset;
        if (i >= 0 && i + 1 < std::int64_t(lines.size()) && cmp.IsLessOrEqual(lines[i], value) &&
            cmp.IsGreaterOrEqual(lines[i + 1], value))
            return (lines[i] + lines[i + 1]) / 2;
    }
    return value;
}
