#pragma once

#include "sgl/nodes/sglCamera.h"

class CLitMatRender;

/// The part of a large image that is being drawn, while the current drawing context draws tiles.
struct LitTile {
    /// The tile while one is drawn, else null. Whoever draws tiles sets it and takes it back.
    /// @{
    static const LitTile* GetCurrent() { return s_pCurrent; }
    static void SetCurrent(const LitTile* tile) { s_pCurrent = tile; }
    /// @}

    int m_nColumn = 0;
    int m_nRow = 0;
    /// The tile's share of what the camera shows, on the near plane.
    sglWindow m_frustum{};
    double m_dNear = 0.1;
    double m_dFar = 1000;
    /// Its share of the viewport's pixels, counted from the bottom.
    sglWindow m_pixels{};
    /// All of the image, likewise. It may reach beyond the viewport.
    sglWindow m_image{};
    /// The share of the target that the image takes, with the pixels around it that effects read.
    sglWindow m_taken{0, 1, 0, 1};
    /// Factors that keep markers and lines as large in the image as they are on the screen.
    /// @{
    float m_fSizeScale = 1;
    float m_fLineScale = 1;
    /// @}
    /// Replaces the field of view where frames are shifted by fractions of a pixel.
    double m_dJitterScale = 0;
    /// The matrices of the whole viewport, for whoever lays things out on the screen.
    const CLitMatRender* m_pFullView = nullptr;

private:
    static inline const LitTile* s_pCurrent = nullptr;
};
