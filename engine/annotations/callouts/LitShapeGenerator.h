#pragma once

#include "engine/annotations/labels/LitTextAlignment.h"
#include "sgl/sglVec.h"

#include <QMarginsF>
#include <QSize>

#include <optional>
#include <span>
#include <vector>

class LitDepthMap;

/// The points at which a layout tries to put its callouts, in the order in which it tries them:
/// from the edges of the region inwards. They are pixels from the region's top left corner.
class CLitShapeGenerator {
public:
    /// Any automatic layout but the perimetric one. Neighbouring points lie `step` apart, which is
    /// at least a pixel; on circles its height. Rows begin in their middle, or at both ends, which
    /// leaves room for more texts when these are long.
    CLitShapeGenerator(LitTextAlignment layout, const QSize& region, const sglVec2f& step,
                       bool rowsFromEnds = false);

    /// Never empty.
    const std::vector<sglVec2f>& GetPoints() const { return m_points; }

private:
    std::vector<sglVec2f> m_points;
};

/// The perimetric layout: for each anchor the nearest free cell of a grid over the region.
class CLitShapePerimetric {
public:
    /// The region begins at `origin` of the depth map. Cells are as large as `step`, and free when
    /// a box of `probeSize` around their middle is. Labels keep within the region's margins, and as
    /// far from each other as their size, `room`, wants it.
    CLitShapePerimetric(const LitDepthMap& depth, const sglVec2f& origin, const QSize& region,
                        const sglVec2f& step, const sglVec2f& probeSize, const sglVec2f& room,
                        const QMarginsF& margins = {});

    /// One point an anchor, from the region's corner, until no cell is left; the anchors are points
    /// of the depth map.
    std::vector<sglVec2f> BuildCandidates(std::span<const sglVec2f> anchors);

private:
    struct Cell {
        int m_nColumn, m_nRow;
    };

    template <class Test>
    std::optional<Cell> FindCell(const Cell& anchor, int ring, Test test) const;
    bool IsCellFree(const Cell& cell);
    bool IsCellLeft(const Cell& cell) const;
    void TakeCell(const Cell& cell);
    sglVec2f GetCenter(const Cell& cell) const;
    std::size_t GetIndex(const Cell& cell) const;

    const LitDepthMap& m_depth;
    sglVec2f m_origin;
    sglVec2f m_step, m_probeSize, m_room;
    int m_nColumns, m_nRows;
    // Covered by labels, or without room for one; and found to lie on the model.
    std::vector<bool> m_taken, m_covered;
};
