#pragma once

#include "engine/geometry/outline/LitPolylines.h"
#include "engine/vectorize/LitVectoEllipseArc.h"

#include <optional>

/// In window coordinates; depth is ignored.
struct TrimSegment {
    TrimSegment(const sglVec3f& a, const sglVec3f& b) : m_a{a.x, a.y, 0}, m_b{b.x, b.y, 0} {}
    bool operator==(const TrimSegment&) const = default;

    sglVec3f GetDirection() const { return (m_b - m_a).normalized(); }
    /// The nearest point of the endless line, and the distance from it.
    /// @{
    sglVec3f Project(const sglVec3f& point) const;
    float LineDistance(const sglVec3f& point) const { return Project(point).distance(point); }
    /// @}
    /// Beside the segment, once it is lengthened by that fraction at both ends.
    bool ProjectsWithin(const sglVec3f& point, float fraction) const;
    /// To the nearer end; 0 beside the segment.
    float EndDistanceSquared(const sglVec3f& point) const;

    sglVec3f m_a, m_b;
};

/// Makes lines and arcs meet where one stops a little short of another or beyond it, as they do
/// once chords have been replaced by true ellipses. Everything is in window coordinates.
///
/// Add all lines and arcs, then snap them. Several threads may snap strips at a time.
class CLitVectoTrimer {
public:
    /// The box holds all that will be added, and isn't empty.
    explicit CLitVectoTrimer(const CLitBBox& box);

    /// Keeps a copy.
    void AddStripSet(const LitPolylines& strips);
    /// The arc must outlive the trimmer.
    void AddArc(const CLitVectoEllipseArc& arc);
    /// No end is moved into this band.
    void AddKeepOut(const TrimSegment& segment, float halfWidth);

    /// Makes single segments that touch an arc at both ends the true tangents.
    void SnapChordsToArcs(LitPolylines& strips) const;
    void SnapStripEnds(LitPolylines& strips) const;
    void SnapArcEnds(CLitVectoEllipseArc& arc) const;

private:
    /// Indices of arcs and of segments.
    struct Cell {
        std::vector<std::uint32_t> m_arcs, m_segments;
    };
    using Elements = std::vector<std::uint32_t> Cell::*;

    sglVec2f ToGrid(const sglVec3f& point) const;
    void RasterizeSegment(const TrimSegment& segment, Elements elements, std::size_t index);
    /// From the 3 by 3 cells around the point, ascending and each once.
    std::vector<std::uint32_t> CollectNear(const sglVec3f& point, Elements elements) const;
    bool IsInKeepOut(const sglVec3f& point) const;
    /// Where an end of a segment or an arc meets something else best.
    template <class Own>
    std::optional<sglVec3f> SnapPoint(const sglVec3f& end, const Own& own) const;
    std::optional<sglVec3f> SnapToArc(const sglVec3f& end, const TrimSegment& own) const;

    sglVec2f m_origin;
    sglVec2f m_cellSize;
    int m_nColumns = 1, m_nRows = 1;
    std::vector<Cell> m_grid;
    std::vector<const CLitVectoEllipseArc*> m_arcs;
    std::vector<TrimSegment> m_segments;
    std::vector<std::pair<TrimSegment, float>> m_keepOuts;
};
