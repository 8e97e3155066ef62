#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/hiddenlines/LitHlrSegment.h"

#include <span>

/// A convex part of a vector drawing, outside of which nothing is seen: a page, or what a clip path
/// encloses. Whatever lies on its border is seen.
class CLitVectorWindow {
public:
    using Points = std::vector<sglVec3f>;
    enum class Share { LIT_NOTHING, LIT_PART, LIT_ALL };

    /// As tight around the points as it can be. Nothing is seen if they enclose no area.
    explicit CLitVectorWindow(std::span<const sglVec3f> points);
    explicit CLitVectorWindow(const CLitBBox& box);

    /// The same in the coordinates that the matrix leads from.
    CLitVectorWindow MovedInto(const sglMatrixf& matrix) const;
    /// What is seen of a box; all of an empty one.
    Share GetShare(const CLitBBox& box) const;
    /// What is left of a shape, which may become empty.
    Points CutShape(std::span<const sglVec3f> outline) const;
    /// The pieces of a line.
    std::vector<Points> CutLine(std::span<const sglVec3f> line) const;

private:
    HlrRegion m_sides;
};
