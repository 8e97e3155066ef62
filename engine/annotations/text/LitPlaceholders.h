#pragma once

#include <QString>

class CLitAssyNode;
class CLitModifiable;
class CLitProperty;
class CLitUnitManager;
class CLitVornic;

/// What goes behind the placeholder of a length, an area, a volume or an angle: two blanks and the
/// name of the unit of its plain number. The value then reads as in Properties, in the document's
/// unit. Earlier versions show that number and that name. Empty for other properties.
QString MakeQuotedUnit(const CLitProperty& property, const CLitUnitManager& units);

/// The length of such a unit behind the placeholder of that property; 0 where none follows.
qsizetype FindQuotedUnit(const CLitVornic& core, const CLitModifiable& object, QStringView key,
                         QStringView behind);

/// Replaces "$(key)" by the value of the object's property of that name, and "$(target#key)" by
/// that of another object: the one with that identifier, or the group so many levels above. A key
/// without a value stays as it is typed; a target that leads nowhere gives "ERROR". Without a core
/// the text stays as it is; the object may be null.
QString ExpandPlaceholders(const CLitVornic* core, const CLitModifiable* object,
                           const QString& text);

/// The group so many levels above an object of the assembly, the object itself for 0. Null for
/// other objects and beyond the root.
CLitModifiable* FindAncestor(CLitModifiable* object, int levels);
/// The same for a label at the part, with the root itself beyond the root: the label may have been
/// pulled off a part that lies deeper, and may come back to it.
CLitModifiable* FindLinkedAncestor(CLitAssyNode* part, int levels);
/// Whose property a label at the part shows.
CLitModifiable* FindLinked(CLitAssyNode* part, int levels, const QString& property);

/// The integer that a text begins with, after blanks; 0 without one.
int ReadLeadingInteger(QStringView text);
