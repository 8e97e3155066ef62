#pragma once

#include "engine/animation/LitInterpolator.h"

class CLitPropColor;
class CLitPropLogFont;
class CLitPropVect;
template <class T>
class CLitPropNumerical;

/// Values between keys that are blended number by number.
template <class Property, LitInterpolatorType Type>
class CLitInterpolValue final : public CLitInterpolator {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitInterpolValue); }
    CLitInterpolValue* Clone() const override { return new CLitInterpolValue(*this); }

    LitRef<CLitProperty> Interpolate(float time) override;
    LitInterpolatorType GetType() const override { return Type; }
};

/// Evenly from key to key.
template <class T>
using CLitInterpolLinearNum = CLitInterpolValue<CLitPropNumerical<T>, LIT_INTERPOLATE_LINEAR>;
/// Starts fast and slows down towards the next key. Each key lasts a whole frame.
template <class T>
using CLitInterpolSinNum = CLitInterpolValue<CLitPropNumerical<T>, LIT_INTERPOLATE_SINE>;
/// On a smooth curve through all keys.
template <class T>
using CLitInterpolCubicNum = CLitInterpolValue<CLitPropNumerical<T>, LIT_INTERPOLATE_CUBIC_OTHER>;

/// The earlier colour stays while only one of two is defined.
using CLitInterpolLinearColor = CLitInterpolValue<CLitPropColor, LIT_INTERPOLATE_LINEAR>;
using CLitInterpolSinColor = CLitInterpolValue<CLitPropColor, LIT_INTERPOLATE_SINE>;

using CLitInterpolLinearVect = CLitInterpolValue<CLitPropVect, LIT_INTERPOLATE_LINEAR>;
using CLitInterpolSinVect = CLitInterpolValue<CLitPropVect, LIT_INTERPOLATE_SINE>;

/// Only the size changes, in whole points.
using CLitInterpolLinearLogFont = CLitInterpolValue<CLitPropLogFont, LIT_INTERPOLATE_LINEAR>;
