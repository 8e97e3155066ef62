#pragma once

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/scene/drawn/LitDrawComponent.h"

/// How the marker of a point looks.
struct LitPointLook {
    /// The style of documents that stands for LIT_END_SQUARE.
    static constexpr std::int32_t SQUARE = 0;

    /// SQUARE or a LitLineEndShape.
    std::int32_t m_eStyle = SQUARE;
    /// Same unit as the size of line ends.
    float m_fSize = 5;
    CLitColor m_color{0, 0, 255, 255};
    bool m_bBorder = false;
    float m_fBorderWidth = 3;
    CLitColor m_borderColor{255, 255, 255, 255};
};

/// A marker at the origin that keeps its size on the screen.
class CLitDrawPoint : public CLitDrawComponent, public LitPointLook {
public:
    CLitDrawPoint();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawPoint); }
    CLitDrawPoint* Clone() const override;
    /// The actor offers its properties.
    void GetModifiers(CLitModifierList&, bool) override {}
    void SetStayOnTop(bool on) override;

    LitLineEnd GetMarker() const;

    /// A fixed box: the real extent depends on the view.
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
};
