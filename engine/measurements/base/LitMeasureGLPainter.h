#pragma once

#include "engine/measurements/base/LitMeasurePainter.h"

class CLitDrawText;
struct LitLabelLayout;

/// Draws a measurement in OpenGL's current coordinates, in the state that CLitDrawText sets up.
class LitMeasureGLPainter final : public LitMeasurePainter {
public:
    LitMeasureGLPainter(const CLitDrawText& label, const LitLabelLayout& layout);

    void Dimension(const LitDimensionLine& line) override;
    void Stroke(Points points, float outputWidth) override;
    void Mark(Points points, const LitMarkLook& look) override;
    void Arrow(const sglVec3f& tip, const sglVec3f& direction) override;
    void Dot(const sglVec3f& point, std::int32_t kind, std::optional<LitMeasureComponent>) override;
    void Sector(const sglVec3f& vertex, Points arc) override;
    /// Translucent, and 34 pixels wide at any distance.
    void PlaneSquare(const CLitFrame& plane) override;

private:
    float GetRedLineWidth() const;

    const CLitDrawText& m_label;
    const LitLabelLayout& m_layout;
    const LitValue<CLitDrawLineStyle> m_style;
};
