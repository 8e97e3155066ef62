#pragma once

#include "engine/actors/cutting/LitCuttingPlane.h"

#include <span>

/// Closes the solids that one plane cuts with coloured, hatched caps.
///
/// The stencil buffer counts how often the sections wind around each pixel, so that bores stay open
/// and overlapping solids stay closed. Only the sections are drawn for that, not the solids.
class LitSectionCaps {
public:
    /// Settings common to all planes of a frame.
    struct Style {
        bool m_bActorColors = false;
        bool m_bHatched = true;
        /// Hatching by actor and at other angles than the diagonal.
        bool m_bAdvanced = true;
        /// Factor of the colours.
        float m_fBrightness = 1;
        /// Of what is cut.
        std::uint8_t m_nAlpha = 255;
        /// Only opaque caps are drawn, or only the others, which go over the scene.
        bool m_bTranslucent = false;
        /// Device pixels for one pixel of a line's width.
        float m_fLineScale = 1;
    };

    /// `model` is the box of the shown meshes in the world.
    LitSectionCaps(const CLitCuttingPlane& plane, const CLitBBox& model, const Style& style);

    using Sections = std::vector<const LitPartSection*>;
    /// Of the plane, those that are to be closed.
    Sections FindSolids() const;
    /// With the camera's matrices, and the clip planes that cut the caps.
    void Draw(const Sections& solids) const;

private:
    struct CappingHatch {
        std::uint32_t m_nCount;
        CLitColor m_color;
        std::uint8_t m_nThickness;
        /// In degrees.
        std::uint32_t m_nAngle;
        /// One of the lines runs through it.
        sglVec3f m_center;
    };

    void ApplyActorHatch(CLitActor& part, CappingHatch& hatch) const;
    /// The alpha of the colour is that of the cap.
    void DrawCap(std::span<const LitPartSection* const> sections, const CLitColor& color,
                 const CappingHatch& hatch) const;
    void DrawHatch(const CLitBBox& area, const CappingHatch& hatch, std::uint8_t alpha) const;
    void DrawCuttingLine(std::span<const LitPartSection* const> sections) const;
    void SetColor(const CLitColor& color, std::uint8_t alpha) const;

    const CLitCuttingPlane& m_plane;
    // In the plane's coordinates.
    CLitBBox m_model;
    // The lines are counted across this width and height together.
    float m_fHatched = 0;
    Style m_style;
};
