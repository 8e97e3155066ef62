#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"

/// Appearance of a box, copied as a whole.
struct LitBoxData {
    /// Opposite corners, in any order.
    std::array<sglVec3f, 2> m_corners{{{0, 0, 0}, {1, 1, 1}}};
    CLitColor m_faceColor{255, 128, 0, 32};
    /// Of the whole box.
    std::uint8_t m_nOpacity = 255;
    /// The lengths of the three edges at the first corner.
    bool m_bShowQuotation = false;
    /// The area of the level face that holds the first corner.
    bool m_bShowSurface = false;
    bool m_bShowVolume = false;
    /// While a tool draws the box
    /// @{
    /// Edges that show their lengths in any case: 1 along x, 2 along y, 4 along z.
    std::uint8_t m_nShownEdges = 0;
    /// A small cube marks the first corner; the second is still to come.
    bool m_bFirstCornerOnly = false;
    /// @}
    /// While a corner slides along an axis (0 x, 1 y, 2 z): guides lead out of the box that way.
    std::optional<int> m_axisMark;
};

/// A translucent box along the axes with its sizes. Edges behind it are dotted.
class CLitDrawActorBBox : public CLitDrawComponent, public LitBoxData {
public:
    CLitDrawActorBBox();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawActorBBox); }
    CLitDrawActorBBox* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList&, bool) override {}

    void SetCorners(const sglVec3f& first, const sglVec3f& second);
    /// Faces are faint in it, edges half as bright.
    void SetColor(const CLitColor& color) { m_faceColor.SetColorRef(color.GetColorRef()); }

    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

private:
    /// Bit i of the index says which corner gives coordinate i.
    sglVec3f GetCorner(int index) const;
    void DrawFaces() const;
    void DrawEdges(const CLitViewport& viewport) const;
    void DrawAxisGuides(int axis, float length) const;
    void DrawValues(CLitVornic& core, float distance);
    CLitDrawDimension& GetLabel(std::size_t index, CLitVornic& core);

    // Three edges, the area and the volume; kept from frame to frame for their glyphs.
    std::array<LitRef<CLitDrawDimension>, 5> m_labels;
};
