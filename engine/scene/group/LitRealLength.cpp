/*
 * Converts lengths between the numbers that are kept and the real ones that are seen, by the scale
 * of the group they are measured in. One function finds the factor for both directions: showing
 * multiplies a clone, taking over divides the given value in place. A factor of exactly 1 means
 * that there is nothing to convert.
 */
#include "engine/scene/group/LitRealLength.h"

#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitUnit.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsLength(const CLitProperty& value) {
    // A property with the unit of length, made once, to compare others with.
    static const auto s_length = [] {
        const auto length = LitMake<CLitPropNumerical<float>>(0);
        length->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
        return length;
    }();
    return value.HasUnitOf(*s_length);
}

constexpr float ROUNDING = 1e-5f;

/// Nobody can say it with one number for what is stretched more in one direction than in another.
float GetUniformScale(const CLitFrame& frame) {
    const auto [least, most] = std::minmax(
        {frame.GetXAxis().length(), frame.GetYAxis().length(), frame.GetZAxis().length()});
    // Axes of 2, 2 and 2.00001 count as uniform, while 2, 2 and 3 give 1, which leaves the length
    // as it is kept. A collapsed axis does so, too.
    return least > 0 && most - least < ROUNDING * most ? most : 1;
}

/// What a kept length is multiplied by.
double GetScale(const CLitModifiable& object, const CLitProperty& value) {
    if (!IsLength(value)) return 1;
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    // These are real ones already.
    if (!group || CLitModifiable::IsMetaPropertyName(value.GetName()) ||
        value.GetName().startsWith(u"KinematicLink."))
        return 1;
    // A part's own scale is offered beside its sizes; the origin of a coordinate system lies in the
    // group around it.
    const bool isOwnLength =
        group->IsSpecialActor() && !value.GetName().startsWith(u"CoordinateSystem.");
    const CLitKAssyGroup* const scaled = isOwnLength ? group : group->GetFrameParent();
    if (!scaled) return 1;
    const auto* const lengths = dynamic_cast<const LitScaledLengths*>(scaled);
    // A group that states its own length scale is asked for it; for others it is measured from the
    // world frame.
    const float scale =
        lengths ? lengths->GetLengthScale() : GetUniformScale(scaled->GetWorldFrame());
    // Rounds to exactly 1, which the callers test for.
    return std::abs(scale - 1) > ROUNDING ? double(scale) : 1;
}

void Multiply(CLitProperty& value, double factor) {
    const auto multiply = [factor]<class Number>(CLitPropNumerical<Number>* number) {
        if (!number) return;
        // Conversion isn't a change by the user, so the mark is put back after the new value is
        // set.
        const bool wasChanged = number->IsChanged();
        number->SetValue(Number(double(number->GetValue()) * factor));
        number->SetChanged(wasChanged);
        // The limits are lengths as well and have to follow the value: 5 of 0 to 10 becomes 10 of
        // 0 to 20 with the factor 2.
        number->SetRange(Number(double(number->GetMinimum()) * factor),
                         Number(double(number->GetMaximum()) * factor), number->IsLimited());
    };
    multiply(dynamic_cast<CLitPropNumerical<float>*>(&value));
    multiply(dynamic_cast<CLitPropNumerical<double>*>(&value));
}

} // namespace

LitRef<CLitProperty> LitToSeenValue(const CLitModifiable& object,
                                    const LitRef<CLitProperty>& value) {
    const double scale = value ? GetScale(object, *value) : 1;
    if (scale == 1) return LitToSeenLook(object, value);
    // The given property may be the object's own, so a clone is multiplied.
    const LitRef<CLitProperty> real = LitClone(*value);
    Multiply(*real, scale);
    return real;
}

void LitFromRealLength(const CLitModifiable& object, CLitProperty& value) {
    // The reverse of the above: with a scale of 2, a kept 5 is seen as 10, and 10 comes back as 5.
    if (const double scale = GetScale(object, value); scale != 1) Multiply(value, 1 / scale);
}
