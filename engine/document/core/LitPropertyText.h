#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>

class CLitModifiable;
class CLitProperty;
class QString;

/// The value that the object offers to people, which may differ from the one that it keeps; that
/// one while it offers none, and null without either.
LitRef<CLitProperty> FindShownProperty(const CLitModifiable& object, std::int32_t id);

/// A property's value as tables and lists show it, without a unit.
QString GetPropertyDisplayText(const CLitProperty* property);
