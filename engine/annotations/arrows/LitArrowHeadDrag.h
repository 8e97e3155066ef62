#pragma once

#include "sgl/sglVec.h"

class CLitDrawRLArrow;

/// What dragging the handles of a straight or corner arrow makes of its head. Distances along the
/// arrow are counted back from the tip, which stays where it is. No drag lets the band stick out
/// of the head's flanks.
class LitArrowHeadDrag {
public:
    explicit LitArrowHeadDrag(const CLitDrawRLArrow& arrow);

    /// Length and half width of the head for a barb dragged there; the head may be `room` long.
    sglVec2f DragBarb(float back, float across, float room) const;
    /// The head's back fraction for the junction of head and band dragged there.
    float DragJunction(float back, float room) const;
    /// Limits half a thickness to the head's half width at the junction.
    float LimitHalfThickness(float half) const;

private:
    const float m_fHalfThickness, m_fLength, m_fHalfWidth;
    // How far the barbs lie behind the junction.
    const float m_fBack;
};
