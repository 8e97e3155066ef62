#pragma once

#include "Fennix/property/LitProperty.h"

/// Actors make a property each time they are asked for one. What all properties of a key have in
/// common is set once, in a prototype that the makers copy.
struct LitPropertyLook {
    /// Text number.
    std::int32_t m_nLabel = -1;
    /// Of the property grid.
    std::int32_t m_nGroup = 0;
    /// In the group.
    std::uint16_t m_nOrder = 0xFFFF;
    /// Flags that the properties lack (LitPropertyFlag).
    int m_nOff = 0;
};

/// A plain number may say what it is in: MakePropertyPrototype<Real, LitPlainUnit::Degree>.
template <class Property, LitPlainUnit... UNIT>
LitRef<Property> MakePropertyPrototype(QStringView key, const LitPropertyLook& look) {
    const auto property = LitMake<Property>(key);
    property->SetLabelId(look.m_nLabel);
    property->SetGroup(look.m_nGroup);
    property->SetOrder(look.m_nOrder);
    property->SetAnimatable(!(look.m_nOff & LIT_PROP_ANIMATABLE));
    property->SetMergeable(!(look.m_nOff & LIT_PROP_MERGEABLE));
    property->SetVisible(!(look.m_nOff & LIT_PROP_VISIBLE));
    if (look.m_nOff & LIT_PROP_SAVE) property->SetSave(false);
    (property->SetPlainUnit(UNIT), ...);
    return property;
}

/// The same for a property with limits.
template <class Property, LitPlainUnit... UNIT>
LitRef<Property> MakePropertyPrototype(QStringView key, const LitPropertyLook& look,
                                       typename Property::ValueType minimum,
                                       typename Property::ValueType maximum) {
    const auto property = MakePropertyPrototype<Property, UNIT...>(key, look);
    property->SetRange(minimum, maximum, true);
    return property;
}

template <class Property>
LitRef<Property> CopyWithValue(const LitRef<Property>& prototype,
                               const typename Property::ValueType& value) {
    const auto property = LitClone(*prototype);
    property->SetValue(value);
    return property;
}
