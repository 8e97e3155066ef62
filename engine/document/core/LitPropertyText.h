#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>

class CLitModifiable;
class CLitProperty;
class CLitUnitManager;
class QString;

/// The value that the object offers to people, which may differ from the one that it keeps; that
/// one while it offers none, and null without either.
LitRef<CLitProperty> FindShownProperty(const CLitModifiable& object, std::int32_t id);

/// A number in the units of the document; null for a property that holds none.
QString GetNumberDisplayText(const CLitProperty& property, const CLitUnitManager* units);

/// A property's value as labels, tables and lists show it: numbers in the units of the document.
QString GetPropertyDisplayText(const CLitProperty* property, const CLitUnitManager* units);
