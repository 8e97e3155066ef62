#pragma once

#include "engine/paper/LitIAssistantTools.h"
#include "engine/scene/drawn/LitDrawComponent.h"

#include <QLineF>

/// What the drawable of a magnetic line holds.
struct LitMagnetLineData {
    enum DraggedEnd : std::uint8_t { LIT_NO_END, LIT_END_A, LIT_END_B };

    /// In millimetres of the sheet.
    sglVec3f m_pointA{0, 0, 0}, m_pointB{0, 0, 0};
    bool m_bMagnetism = true;
    /// The line is being dragged.
    bool m_bActive = false;
    DraggedEnd m_nDraggedEnd = LIT_NO_END;
};

/// A dashed guide over the viewport. While it is dragged it shows its extensions, a halo when it
/// is magnetic, and a star at the end that stays.
class CLitDrawMagnetLine : public CLitDrawComponent,
                           public CLitIDrawAssistantTools,
                           public LitMagnetLineData {
public:
    /// The id of the magnet icon beside the line.
    static constexpr std::int32_t MAGNET_TOOL = 1;

    CLitDrawMagnetLine();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawMagnetLine); }
    CLitDrawMagnetLine* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override;

    /// In device pixels; the viewport may be null.
    QLineF ComputeScreenEnds(const CLitViewport* viewport) const;
    /// A unit vector across the line; along an axis for a line within a pixel of the other one.
    static QPointF ComputeNormal(const QLineF& line);

    /// Only for authors, and neither in images nor while the animation plays.
    static bool IsShownIn(const CLitDC& dc);
    /// For the pass of the drawing context, which has a viewport.
    void Draw(const CLitDC& dc);

    sglVec2f GetToolPosition(CLitViewport& viewport, std::int32_t tool) override;
    bool IsDrawable(CLitViewport& viewport) const override;
};
