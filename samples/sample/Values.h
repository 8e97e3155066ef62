#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"

/// Sets a property of an object, and makes that its value of rest, which the document holds.
template <class Property, class Value>
void SetValue(CLitModifiable& object, QStringView key, const Value& value) {
    const std::int32_t id = LitMake<Property>(key)->GetID();
    const LitRef<CLitIModifier> modifier = object.FindModifier(id, true);
    auto& property = dynamic_cast<Property&>(*modifier->GetProperty());
    property.SetValue(value);
    modifier->Apply(&property);
    object.AddNeutralProperty(id);
}
