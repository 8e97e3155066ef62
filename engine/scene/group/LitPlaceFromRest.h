#pragma once

#include "Fennix/object/LitRef.h"

class CLitModifiable;
class CLitProperty;
namespace platform {
class XmlElement;
}

/// Steps, views and other changes of a document say where parts of linked documents stand. Such a
/// place counts from where the part rests: in the next version of its document that may be
/// elsewhere, or in another group.

/// In the element of the object's values: how the part rests now. Nothing for other objects.
void LitWriteRest(const platform::XmlElement& values, const CLitModifiable& object,
                  const CLitProperty* rest);
/// The same for a part of a linked document, or of a copy that may be linked again.
void LitWriteRestOfPart(const platform::XmlElement& values, const CLitProperty* rest);
/// That place, as the object's own property; null when none was written.
LitRef<CLitProperty> LitReadRest(const platform::XmlElement& values, const CLitModifiable& object);
/// The value was read there. Moves a place as far as the part has been moved since.
void LitFollowRest(const platform::XmlElement& values, const CLitModifiable& object,
                   CLitProperty& value);

/// Until something changes, keys have the value of a part at rest: its colour, for example. They
/// take that of the next version.
/// @{
void LitMarkKeyAtRest(const platform::XmlElement& key, const CLitModifiable& object,
                      const CLitProperty& value);
/// The value that was read there, or the present one at rest.
LitRef<CLitProperty> LitFollowKeyAtRest(const platform::XmlElement& key,
                                        const CLitModifiable& object,
                                        const LitRef<CLitProperty>& value);
/// @}
