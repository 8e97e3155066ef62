#pragma once

#include "engine/animation/LitKeyMap.h"

enum LitInterpolatorType : int {
    LIT_INTERPOLATE_LINEAR = 0,
    LIT_INTERPOLATE_SINE = 1,
    LIT_INTERPOLATE_BEZIER = 2,
    /// These two look at four keys.
    LIT_INTERPOLATE_CUBIC = 4,
    LIT_INTERPOLATE_CUBIC_OTHER = 5
};

/// Makes the value of a property between the keys of its track.
class CLitInterpolator : public CLitObject {
public:
    CLitInterpolator();
    /// Takes the keys alone.
    CLitInterpolator(const CLitInterpolator& other);
    CLitInterpolator& operator=(const CLitInterpolator&) = delete;
    ~CLitInterpolator() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitInterpolator); }
    CLitInterpolator* Clone() const override = 0;

    CLitKeyMap* GetKeyMap() const { return m_keys.get(); }
    /// Set before each interpolation.
    void SetKeyMap(const LitRef<CLitKeyMap>& keys) { m_keys = keys; }

    /// The value at a frame: a new property or that of a key; null when there is none.
    virtual LitRef<CLitProperty> Interpolate(float time) = 0;
    virtual LitInterpolatorType GetType() const = 0;

    /// 0 goes evenly, 1 starts and ends slowly.
    void SetMode(std::int32_t mode) { m_nMode = mode; }
    std::int32_t GetMode() const { return m_nMode; }
    /// How far the time is from t0 to t1, from 0 to 1.
    virtual float GetParam(float time, float t0, float t1) const;

private:
    LitRef<CLitKeyMap> m_keys;
    std::int32_t m_nMode = 0;
};
