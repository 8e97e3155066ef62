#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrame.h"

#include <array>
#include <vector>

/// Moves points to the middle of the cell they lie in, so that vertices of different parts that are
/// closer than about a cell become one. The grid is turned and its lines are uneven, always in the
/// same way: few models have their vertices on its lines.
class CLitVertexWeldGrid {
public:
    /// Where points are snapped; grown by four cells on each side.
    void SetBox(const CLitBBox& box);
    /// Builds the grid. False, with the grid as it was, for a size that isn't above 0 or so small
    /// that the grid would be too large.
    bool SetCellSize(float size);
    float GetCellSize() const { return m_fCellSize; }
    void Clear();

    /// The point as it is when it lies outside, or there is no grid.
    sglVec3f SnapPoint(const sglVec3f& point) const;

private:
    /// Of an axis, in their order.
    using Lines = std::vector<float>;

    float SnapCoordinate(const Lines& lines, float value) const;

    float m_fCellSize = 0;
    CLitBBox m_box;
    CLitFrame m_rotation;
    std::array<Lines, 3> m_lines;
};
