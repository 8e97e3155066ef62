#pragma once

#include "Fennix/object/LitLong.h"
#include "Fennix/property/LitPropNumerical.h"

#include <type_traits>

/// Calls the visitor with a property that holds a number, as CLitProp or CLitPropNumerical of its
/// type, and with a zero of the plain type that this number has. Others it leaves alone.
template <template <class> class Kind, class Property, class Visitor>
void LitVisitNumber(Property& property, const Visitor& visitor) {
    const auto visitAs = [&]<class Stored, class Plain>(Stored, Plain zero) {
        using Number =
            std::conditional_t<std::is_const_v<Property>, const Kind<Stored>, Kind<Stored>>;
        auto* const number = dynamic_cast<Number*>(&property);
        if (number) visitor(*number, zero);
        return number != nullptr;
    };
    (void)(visitAs(std::uint32_t(), std::uint32_t()) || visitAs(std::int32_t(), std::int32_t()) ||
           visitAs(float(), float()) || visitAs(double(), double()) ||
           visitAs(std::uint8_t(), std::uint8_t()) || visitAs(CLitLong(), std::int32_t()) ||
           visitAs(CLitULong(), std::uint32_t()));
}
