#pragma once

#include "Fennix/values/LitColor.h"

#include <cstdint>

/// Settings of the hidden-line removal: the keys "Vectorize.HLR.*".
struct LitHLRSettings {
    bool m_bEnable = true;
    bool m_bOcclusionCulling = true;
    bool m_bShowVisibleLines = true;
    /// Off, each line has the colour of its object; likewise for the other kinds of line.
    bool m_bSameColorVisible = true;
    CLitColor m_colorVisible{0, 0, 0, 255};
    bool m_bShowHiddenLines = false;
    bool m_bSameColorHidden = true;
    CLitColor m_colorHidden{0, 0, 0, 255};
    bool m_bShowCuttingLines = true;
    bool m_bSameColorCuttingLines = true;
    CLitColor m_colorCuttingLines{255, 0, 0, 255};
    /// 0 for an actor's base edges alone, 1 or 2 for that additional set too.
    std::int32_t m_nConstructionEdges = 1;
    std::int32_t m_nRefinement = 50;
    float m_fThickness = 1.0f;
    float m_fThicknessOutlines = 1.0f;
    float m_fThicknessSilhouettes = 1.0f;
    float m_fThicknessShadows = 0.0f;
    float m_fThicknessShadowsOfAttachs = 1.0f;
    bool m_bBezierGeneration = true;
    bool m_bShowAnnotations = true;
    bool m_bSameColorAnnotations = false;
    CLitColor m_colorAnnotations{0, 0, 0, 255};
    bool m_bBackCulling = false;
    /// Silhouettes go where the outlines go.
    bool m_bMergeOutlineAndSilhouette = false;
    bool m_bEllipses = false;
};

/// Settings of the pass that traces regions of flat colour: the keys "Vectorize.Region.*".
struct LitColorRegionSettings {
    bool m_bLight = true;
    bool m_bEnable = false;
    bool m_bPerActor = false;
    std::int32_t m_nColors = 32;
    /// The picture that is traced has about ((1 + 0.02 details) 512)^2 pixels.
    std::int32_t m_nDetails = 50;
};
