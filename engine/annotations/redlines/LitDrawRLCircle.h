#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/scene/drawn/LitDrawComponent.h"

/// Of new circles and freehand lines.
inline CLitColor GetDefaultRedlineColor() { return {255, 0, 0, 128}; }

/// Fill of a circle ("Actor.Circle.Background").
enum LitCircleBackground : std::int32_t {
    LIT_CIRCLE_EMPTY = 0,
    /// A ring that fades towards the centre.
    LIT_CIRCLE_GRADIENT = 1,
    LIT_CIRCLE_FILLED = 2
};

/// Everything that a redline circle shows.
struct LitCircleData {
    /// Of the background; its alpha is the opacity of the whole circle.
    CLitColor m_color = GetDefaultRedlineColor();
    float m_fRadius = 0;
    /// Of the ring: in pixels around the radius, or with `m_bNewVersion` in percent of the radius,
    /// inside of it.
    float m_fThickness = 20;
    bool m_bNewVersion = false;
    LitValue<CLitDrawLineStyle> m_style;
    /// LitCircleBackground.
    std::int32_t m_nBackground = LIT_CIRCLE_GRADIENT;
    std::uint8_t m_nBackgroundOpacity = 127;
};

/// A circle around the origin that faces the viewer.
class CLitDrawRLCircle : public CLitDrawComponent, public LitCircleData {
public:
    CLitDrawRLCircle();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawRLCircle); }
    CLitDrawRLCircle* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}

    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

    /// Vector output: one circle stands for outline and ring
    /// @{
    /// In the XY plane, given the length of a pixel of an ordinary screen.
    std::vector<sglVec3f> BuildOutline(float pixel) const;
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;
    /// The outline in the window, from its top, for a circle of which nothing is hidden: false
    /// unless `hidden` has an empty entry 0.
    bool ProjectOutline(const Segments& hidden, std::vector<sglVec3f>& points,
                        const CLitFrame& frame, const CLitDC* dc) const;
    /// @}

private:
    struct Ring {
        float m_fInner, m_fOuter;
    };

    Ring GetRing(float pixel) const;
    void DrawBackground(const Ring& ring, float opacity) const;
    /// `pixel` is the length of one.
    void DrawOutline(float radius, float pixel, float opacity) const;
    /// The outline, turned to the camera.
    std::vector<sglVec3f> BuildFacingOutline(const CLitFrame& frame, const CLitDC* dc) const;
};
