/*
 * Interpolates numbers, colours, vectors and fonts between keys. Interpolate finds the keys around
 * the time, clones the earlier value and fills in the blended one, component by component where
 * there are several. Blend covers the linear and sine kinds, which need two keys, and BlendCubic
 * the curve through four; both end in ToNumber, which fits the result to the type. The initializer
 * at the end registers a factory for each property type and so decides which kinds it supports.
 */
#include "engine/animation/LitInterpolValue.h"

#include "engine/animation/LitKeyInterval.h"
#include "Fennix/property/LitInterpolators.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

/// Integers are cut off, and stay within their range where a curve swings beyond it.
template <class T, class Real>
T ToNumber(Real value) {
    // For a byte, 99.9 becomes 99, 260.7 becomes 255 and -3.2 becomes 0. Clamping comes before the
    // conversion, because converting a floating-point value outside the integer's range is
    // undefined.
    if constexpr (std::is_floating_point_v<T>) {
        return T(value);
    } else {
        using Integer =
            std::conditional_t<std::is_same_v<T, CLitLong>, std::int32_t,
                               std::conditional_t<std::is_same_v<T, CLitULong>, std::uint32_t, T>>;
        using Limits = std::numeric_limits<Integer>;
        return Integer(std::clamp(double(value), double(Limits::min()), double(Limits::max())));
    }
}

/// Blends single numbers for the kinds of interpolation that look at two keys.
template <LitInterpolatorType Type>
class Blend {
public:
    // Needs two keys at different times, since the length is a divisor. The sine is computed once
    // and shared by all components; it starts fast and slows down towards the later key.
    Blend(const LitKeyInterval& keys, float time)
        : m_fPassed(time - float(keys.GetFrom().GetTime())),
          m_fLength(float(keys.GetTo().GetTime() - keys.GetFrom().GetTime())) {
        if constexpr (Type == LIT_INTERPOLATE_SINE)
            m_dSine = std::sin(m_fPassed * (std::numbers::pi / 2) / m_fLength);
    }

    template <class T>
    T operator()(const T& from, const T& to) const {
        // Taken in double, so that falling unsigned values give a negative difference instead of
        // wrapping. From 10 to 20, halfway is 15 on a line and 17.07 by sine, which an integer
        // stores as 17.
        const double difference = double(to) - double(from);
        if constexpr (Type == LIT_INTERPOLATE_SINE)
            return ToNumber<T>(double(from) + difference * m_dSine);
        else
            return ToNumber<T>(difference * m_fPassed / m_fLength + double(from));
    }

private:
    float m_fPassed;
    float m_fLength;
    double m_dSine = 0.0;
};

template <class T, LitInterpolatorType Type>
T BlendValues(const T& from, const T& to, const Blend<Type>& blend) {
    return blend(from, to);
}

template <LitInterpolatorType Type>
CLitColor BlendValues(const CLitColor& from, const CLitColor& to, const Blend<Type>& blend) {
    // Alpha is blended like the other channels.
    return {blend(from.m_nRed, to.m_nRed), blend(from.m_nGreen, to.m_nGreen),
            blend(from.m_nBlue, to.m_nBlue), blend(from.m_nAlpha, to.m_nAlpha)};
}

template <LitInterpolatorType Type>
sglVec3<float> BlendValues(const sglVec3<float>& from, const sglVec3<float>& to,
                           const Blend<Type>& blend) {
    return {blend(from.x, to.x), blend(from.y, to.y), blend(from.z, to.z)};
}

/// Negative where the height stands for the whole line.
std::int32_t GetSignedPoints(const CLitLogFont& font) {
    return font.m_Font.height > 0 ? -font.GetPointSize() : font.GetPointSize();
}

template <LitInterpolatorType Type>
CLitLogFont BlendValues(const CLitLogFont& from, const CLitLogFont& to, const Blend<Type>& blend) {
    CLitLogFont font = from;
    // The sign travels with the size: -12 and -24 give -18 halfway, and the height is negated
    // again below. Everything but the height comes from the earlier font.
    const std::int32_t points = blend(GetSignedPoints(from), GetSignedPoints(to));
    font.SetPointSize(points);
    if (points < 0) font.m_Font.height = -font.m_Font.height;
    return font;
}

/// A Hermite curve whose tangents follow the neighbours, however far they are.
template <class T>
T BlendCubic(const LitKeyInterval& keys, float u, const std::array<T, 4>& values) {
    using Real = std::conditional_t<std::is_same_v<T, float>, float, double>;
    const std::array<float, 4> times = keys.GetTimes();
    const Real length = times[2] - times[1];
    // Brings a neighbour's slope to the length of this interval; keys at the same time would
    // otherwise divide by zero.
    const auto scale = [&](float span) { return span == 0.0f ? Real(1) : length / Real(span); };
    const Real before(values[0]), from(values[1]), to(values[2]), after(values[3]);
    // The curve can leave the range of its keys. Values 0, 10, 10 and 0 at even times give
    // tangents of 5 and -5, and halfway 11.25.
    const Real leaving = (to - before) * scale(times[2] - times[0]);
    const Real arriving = (after - from) * scale(times[3] - times[1]);
    const float u2 = u * u, u3 = u2 * u;
    return ToNumber<T>(leaving * (u3 - 2 * u2 + u) + from * (2 * u3 - 3 * u2 + 1) +
                       to * (3 * u2 - 2 * u3) + arriving * (u3 - u2));
}

bool IsDefined(const CLitPropColor& property) { return property.GetValue().m_bDefined; }

} // namespace

template <class Property, LitInterpolatorType Type>
LitRef<CLitProperty> CLitInterpolValue<Property, Type>::Interpolate(float time) {
    constexpr bool isNumber = !std::is_same_v<Property, CLitPropColor> &&
                              !std::is_same_v<Property, CLitPropVect> &&
                              !std::is_same_v<Property, CLitPropLogFont>;
    const LitKeyInterval keys(GetKeyMap(), time, isNumber && Type != LIT_INTERPOLATE_SINE);
    if (!keys.IsBetween()) return keys.GetSingleValue();

    const auto* const from = dynamic_cast<Property*>(keys.GetFrom().GetValue());
    const auto* const to = dynamic_cast<Property*>(keys.GetTo().GetValue());
    if (!from || !to) return {};
    if constexpr (std::is_same_v<Property, CLitPropColor>) {
        // An undefined colour can't be mixed, so the earlier key's own value holds until the later
        // key is reached.
        if (!IsDefined(*from) || !IsDefined(*to)) return keys.GetFrom().GetValue();
    }

    const LitRef<Property> value = LitClone(*from);
    if constexpr (Type == LIT_INTERPOLATE_CUBIC_OTHER) {
        const auto* const before = dynamic_cast<Property*>(keys.GetBefore().GetValue());
        const auto* const after = dynamic_cast<Property*>(keys.GetAfter().GetValue());
        // The curve needs both outer neighbours to be of the same property type; otherwise the
        // result is empty.
        if (!before || !after) return {};
        const float u =
            GetParam(time, float(keys.GetFrom().GetTime()), float(keys.GetTo().GetTime()));
        value->SetValue(BlendCubic<typename Property::ValueType>(
            keys, u, {before->GetValue(), from->GetValue(), to->GetValue(), after->GetValue()}));
    } else {
        value->SetValue(BlendValues(from->GetValue(), to->GetValue(), Blend<Type>(keys, time)));
    }
    return value;
}

namespace {

/// Linear unless the type is one of the others.
template <class Property, LitInterpolatorType... Others>
CLitInterpolator* Make(int type) {
    // Stays null if the type matches none of the listed ones. A colour asked for a cubic curve
    // thus gets the linear interpolator.
    CLitInterpolator* made = nullptr;
    ((type == Others ? void(made = new CLitInterpolValue<Property, Others>) : void()), ...);
    return made ? made : new CLitInterpolValue<Property, LIT_INTERPOLATE_LINEAR>;
}

template <class Property, LitInterpolatorType... Others>
void Install() {
    LitInterpolators<Property>::Install(&Make<Property, Others...>);
}

template <class... T>
void InstallNumbers() {
    (Install<CLitPropNumerical<T>, LIT_INTERPOLATE_SINE, LIT_INTERPOLATE_CUBIC_OTHER>(), ...);
}

// Runs during static initialization. The lists also make the compiler generate Interpolate for
// these types, as its definition is in this source file; a new property type has to be added here.
const bool s_bValuesInstalled = [] {
    InstallNumbers<std::uint8_t, std::int32_t, std::uint32_t, CLitLong, CLitULong, float, double>();
    Install<CLitPropColor, LIT_INTERPOLATE_SINE>();
    Install<CLitPropVect, LIT_INTERPOLATE_SINE>();
    // With no other kinds listed, fonts are blended linearly whatever type is asked for.
    Install<CLitPropLogFont>();
    return true;
}();

} // namespace
