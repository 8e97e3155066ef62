#pragma once

#include <QString>

class CLitModifiable;
class CLitVornic;

/// Replaces "$(key)" by the value of the object's property of that name, and "$(target#key)" by
/// that of another object: the one with that identifier, or the group so many levels above. A key
/// without a value stays as it is typed; a target that leads nowhere gives "ERROR". Without a core
/// the text stays as it is; the object may be null.
QString ExpandPlaceholders(const CLitVornic* core, const CLitModifiable* object,
                           const QString& text);

/// Strings and numbers, without units; empty for other properties and for those that it lacks.
QString FormatPropertyValue(const CLitModifiable* object, QStringView key);

/// The group so many levels above an object of the assembly, the object itself for 0. Null for
/// other objects and beyond the root.
CLitModifiable* FindAncestor(CLitModifiable* object, int levels);

/// The integer that a text begins with, after blanks; 0 without one.
int ReadLeadingInteger(QStringView text);
