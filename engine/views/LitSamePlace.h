#pragma once

class CLitModifiable;
class CLitProperty;

/// The value says where an object is, or an end of it.
bool LitIsPlace(const CLitProperty& value);
/// The two places of the object are the same but for rounding, which grows with its distance from
/// the origins of the world and of its group. False when the other one is null.
bool LitIsSamePlace(const CLitModifiable& object, const CLitProperty& place,
                    const CLitProperty* other);
/// Of places the same, of all else equal.
bool LitIsSameValue(const CLitModifiable& object, const CLitProperty& value,
                    const CLitProperty* other);
