#pragma once

#include "engine/render/renderer/LitMatRender.h"

#include <vector>

class CLitBBox;
class CLitGLFrameBuffer;

/// Tells what lies wholly behind the surfaces that a frame buffer holds, or wholly before them, so
/// that further passes over the same scene can leave it out. Neither is true where it isn't
/// certain.
class LitOcclusionMap {
public:
    /// `matrices` are those that the surfaces were drawn with. Of checkered ones, only every other
    /// pixel was.
    LitOcclusionMap(CLitGLFrameBuffer& surfaces, const CLitMatRender& matrices,
                    bool checkered = false);

    /// `box` is in the scene.
    /// @{
    bool IsHidden(const CLitBBox& box) const;
    bool IsInFront(const CLitBBox& box) const;
    /// @}

private:
    /// Of the depths in a square tile of the window.
    struct Range {
        float m_fNearest = 1;
        float m_fFarthest = 0;
    };

    /// Calls holds(tile, depths of the box) for the tiles under the box, until one is false.
    template <class Holds>
    bool HoldsUnder(const CLitBBox& box, Holds holds) const;

    const CLitMatRender& m_matrices;
    /// Row by row from the bottom.
    std::vector<Range> m_tiles;
    int m_nColumns = 0;
    int m_nRows = 0;
};
