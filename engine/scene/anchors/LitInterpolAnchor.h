#pragma once

#include "engine/animation/LitInterpolator.h"

class CLitAnchor;
class CLitFrame;
class CLitPropAnchor;

/// Interpolators of anchors (CLitPropAnchor). The way between two keys goes through the world, also
/// when their anchors belong to different objects; the result is attached to the owner of the
/// earlier key's anchor. Where one of them lies on the screen and the other one elsewhere, the
/// earlier value stays until the later key. Copies share the keys alone.
class CLitInterpolAnchor : public CLitInterpolator {
protected:
    /// The earlier key's value with another frame, given in the world, on the way to the later one.
    static LitRef<CLitProperty> MakeValue(const CLitPropAnchor& earlier,
                                          const CLitPropAnchor& later, float u,
                                          const CLitFrame& frame);
};

class CLitInterpolLinearAnchor : public CLitInterpolAnchor {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolLinearAnchor* Clone() const override;
    /// Answers copies of the keys' values.
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_LINEAR; }
};

/// Along the control points of the anchors' frames.
class CLitInterpolBezierAnchor : public CLitInterpolAnchor {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolBezierAnchor* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_BEZIER; }
};

/// A smooth path through four keys.
class CLitInterpolCubicAnchor : public CLitInterpolAnchor {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolCubicAnchor* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_CUBIC; }
};
