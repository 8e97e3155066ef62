#pragma once

class CLitModifiable;
class CLitUnitManager;
class QString;
class QStringView;

/// The value of an object's property as the user reads it, quantities in the document's units when
/// they are given; empty when the object has no such property.
QString GetPropertyValueText(const CLitModifiable& object, QStringView key,
                             const CLitUnitManager* units);
