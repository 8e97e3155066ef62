#pragma once

#include "engine/animation/LitInterpolator.h"

/// Interpolators of placements: of frames (CLitPropFrame) and of locations (CLitPropLocation),
/// whose pivot moves along. Copies share the keys alone.

class CLitInterpolLinearFrame : public CLitInterpolator {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolLinearFrame* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_LINEAR; }
};

class CLitInterpolLinearLocation : public CLitInterpolator {
public:
    enum LocationMode : std::int32_t {
        /// Object and pivot go their own straight ways.
        INDEPENDENT = 0,
        /// The object's place relative to the pivot is blended.
        ORBIT = 1,
        /// The object follows the pivot rigidly, as the later key holds it.
        RIGID = 2
    };

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolLinearLocation* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_LINEAR; }

    void SetLocationMode(LocationMode mode) { m_eLocationMode = mode; }

private:
    LocationMode m_eLocationMode = RIGID;
};

/// The pivot follows the control points of its frames, the object follows it rigidly.
class CLitInterpolBezierLocation : public CLitInterpolator {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolBezierLocation* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_BEZIER; }
};

/// A smooth path through four keys.
class CLitInterpolCubicLocation : public CLitInterpolator {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolCubicLocation* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_CUBIC; }
};

/// The same, with the object's Z axis pointing away from the pivot, as a camera looks at its
/// target.
class CLitInterpolCubicFollowingTargetLocation : public CLitInterpolCubicLocation {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitInterpolCubicFollowingTargetLocation* Clone() const override;
    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return LIT_INTERPOLATE_CUBIC_OTHER; }
};
