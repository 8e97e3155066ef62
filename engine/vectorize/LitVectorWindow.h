#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/hiddenlines/LitHlrSegment.h"

#include <span>

/// What the triangles cover, without overlaps.
std::vector<sglVec3f> LitMergeTriangles(std::span<const sglVec3f> triangles);
/// What they cover beside the others.
std::vector<sglVec3f> LitSubtractTriangles(std::span<const sglVec3f> triangles,
                                           std::span<const sglVec3f> others);

/// A part of a vector drawing, outside of which nothing is seen: a page, or what a clip path
/// encloses. Whatever lies on its border is seen.
class CLitVectorWindow {
public:
    using Points = std::vector<sglVec3f>;
    enum class Share { LIT_NOTHING, LIT_PART, LIT_ALL };

    /// What the triangles cover, which may overlap. Nothing is seen if they have no area.
    explicit CLitVectorWindow(std::span<const sglVec3f> triangles);
    explicit CLitVectorWindow(const CLitBBox& box);

    /// The same in the coordinates that the matrix leads from.
    CLitVectorWindow MovedInto(const sglMatrixf& matrix) const;
    /// What is seen of a box; all of an empty one.
    Share GetShare(const CLitBBox& box) const;
    /// What is left of a shape, in pieces that lie beside each other. Those of a convex one are
    /// convex.
    std::vector<Points> CutShape(std::span<const sglVec3f> outline) const;
    /// The pieces of a line.
    std::vector<Points> CutLine(std::span<const sglVec3f> line) const;

private:
    /// As tight around the points as it can be. Returns its area; adds nothing that has none.
    double AddConvex(std::span<const sglVec3f> points);
    /// The stretches of a segment, in their order.
    std::vector<HlrInterval> FindSeen(const HlrSegment& segment) const;

    /// Convex, side by side.
    std::vector<HlrRegion> m_regions;
};
