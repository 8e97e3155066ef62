#pragma once

#include "engine/geometry/math/LitCircleFit.h"

class sglDrawable;
class sglVertexPtr;

/// The rings of vertices that a pipe is made of: all of one size, with a strip between each two.
class LitPipeRings {
public:
    /// Looks at the drawable, which has to stay.
    explicit LitPipeRings(const sglDrawable* drawable);

    /// False when the drawable isn't made that way.
    explicit operator bool() const { return m_pVertices; }
    /// Along the pipe; rings that are no circles are left out.
    std::vector<LitCircle> FitCircles() const;
    /// The first vertex of each ring, along the pipe.
    std::vector<sglVec3f> GetSeam() const;

private:
    const sglVertexPtr* m_pVertices = nullptr;
    std::size_t m_nRings = 0;
    std::size_t m_nRingSize = 0;
};
