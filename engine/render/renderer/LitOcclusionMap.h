#pragma once

#include "engine/render/renderer/LitMatRender.h"

#include <vector>

class CLitBBox;
class CLitGLFrameBuffer;

/// Tells what lies wholly behind the surfaces that a frame buffer holds, so that further passes
/// over the same scene can leave it out. Where that isn't certain, nothing counts as hidden.
class LitOcclusionMap {
public:
    /// `matrices` are those that the surfaces were drawn with.
    LitOcclusionMap(CLitGLFrameBuffer& surfaces, const CLitMatRender& matrices);

    /// `box` is in the scene.
    bool IsHidden(const CLitBBox& box) const;

private:
    const CLitMatRender& m_matrices;
    /// The farthest depth in each square tile of the window, row by row from the bottom.
    std::vector<float> m_farthest;
    int m_nColumns = 0;
    int m_nRows = 0;
};
