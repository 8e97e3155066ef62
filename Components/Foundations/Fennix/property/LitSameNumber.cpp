/*
 * Compares two properties as measured numbers, with a tolerance relative to the first. FindMeasure
 * yields a value only for floating-point numbers with a unit, and LitIsSameNumber needs one from
 * both sides, in matching units, before it compares.
 */
#include "Fennix/property/LitSameNumber.h"

#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitUnit.h"

#include <cmath>
#include <limits>
#include <optional>
#include <type_traits>

static std::optional<double> FindMeasure(const CLitProperty& property) {
    std::optional<double> measure;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const bool hasUnit = number.GetUnitType() != CLitUnit::LIT_UNIT_NONE ||
                             number.GetPlainUnit() != LitPlainUnit::None;
        if (std::is_floating_point_v<Plain> && hasUnit) measure = double(number.GetValue());
    });
    return measure;
}

bool LitIsSameNumber(const CLitProperty& one, const CLitProperty& other) {
    const std::optional<double> measure = FindMeasure(one), theirs = FindMeasure(other);
    if (!measure || !theirs || !one.HasUnitOf(other)) return false;
    // What users give a part is only converted. The other numbers may be computed.
    const double rounding = IsMetaPropertyName(one.GetName())
                                ? 4 * double(std::numeric_limits<float>::epsilon())
                                : 2e-6;
    // With a rounding of 2e-6, a first value of 1000 allows a difference of 0.002. A first value
    // of 0 equals only 0.
    return std::abs(*measure - *theirs) <= rounding * std::abs(*measure);
}
