#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/viewport/LitICompass.h"
#include "Fennix/values/LitColor.h"

/// One of the three planes of the compass, with the arrow along its normal. The horizontal plane is
/// a disc, the two others are quarter discs that stand on it.
class LitCompassPlane {
public:
    /// `vertical` is one of the world's axes, in either direction.
    LitCompassPlane(CLitICompass::Handle handle, const sglVec3f& vertical);

    /// In the compass's coordinates; `alpha` is that of the arrow.
    void Draw(std::uint8_t alpha, const sglVec3f& viewDirection, float pixelRatio) const;
    /// How far along a ray in the compass's coordinates sector or arrow is met, within `tolerance`.
    std::optional<float> Intersect(const sglVec3f& origin, const sglVec3f& direction,
                                   float tolerance) const;

private:
    sglVec3f GetCenter() const;
    float GetRadius() const { return m_bHorizontal ? 1.2f : 1.5f; }
    /// Calls `visit` with the points of an arc around the centre that spans the sector.
    template <class Visit>
    void ForRim(float radius, Visit visit) const;
    void DrawArrow(std::uint8_t alpha, float pixelRatio) const;
    void DrawSector(const CLitColor& inner, const CLitColor& outer) const;

    CLitICompass::Handle m_handle;
    sglVec3f m_normal;
    CLitColor m_color;
    bool m_bHorizontal;
    /// From the plane's own coordinates, whose z is the normal, to the compass's.
    CLitFrame m_frame;
};
