/*
 * Declares the painter that collects a measurement's shapes as drawables instead of drawing them.
 * Sector and PlaneSquare keep the base's empty bodies, so neither gets into the list.
 */
#pragma once

#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/scene/drawn/LitFramedComponent.h"

#include <vector>

class CLitDrawText;
struct LitWindowLabel;

/// Appends the lines, arrowheads and dots of a measurement to a list for vector output.
class LitMeasureComponents final : public LitMeasurePainter {
public:
    LitMeasureComponents(std::vector<FramedComponent>& list, const CLitDrawText& label,
                         const LitWindowLabel& layout);

    void Dimension(const LitDimensionLine& line) override;
    void Stroke(Points points, float outputWidth) override;
    void Mark(Points points, const LitMarkLook& look) override;
    void Arrow(const sglVec3f& tip, const sglVec3f& direction) override;
    void Dot(const sglVec3f& point, std::int32_t kind,
             std::optional<LitMeasureComponent> number) override;

private:
    void AppendEnd(const LitDimensionLine::End& end);

    // The list, the label and the layout are held by reference and must outlive the painter.
    std::vector<FramedComponent>& m_list;
    const CLitDrawText& m_label;
    const LitWindowLabel& m_layout;
    const LitValue<CLitDrawLineStyle> m_style;
};
