#pragma once

#include "engine/scene/anchors/LitDraw.h"

/// An arrow in space along its Z axis, in the colour of its material. Tools show with it what they
/// would do.
class CLitDrawArrow : public CLitDraw {
public:
    enum ArrowStyle : std::int32_t {
        /// Its tip touches the origin; a dashed line shows the axis.
        LIT_SOLID = 0,
        /// Leads away from the origin and shines through everything.
        LIT_LINE = 1
    };

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawArrow); }

    void DrawContent(CLitDC* dc) override;

    float m_fLength = 1.0f;
    float m_fHeadLength = 0.4f;
    /// Of the head where it is thickest.
    float m_fHeadRadius = 0.3f;
    ArrowStyle m_nStyle = LIT_SOLID;

protected:
    void ComputeBound() override { m_bound = CLitBBox({}, {0, 0, m_fHeadRadius}); }

private:
    void DrawSolid() const;
    void DrawLine() const;
};
