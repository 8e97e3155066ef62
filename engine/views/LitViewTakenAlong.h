#pragma once

#include "platform/Xml.h"

#include <functional>

class CLitModifiable;
class CLitView;

/// A view may have a linked document at another place than at rest, with the annotations that go
/// along. These follow from what the document says of them in its next version, so the "TakenAlong"
/// of an annotation's element names its values that are no others.
/// @{
void LitMarkTakenAlong(CLitView& view, const platform::XmlElement& values);
/// After the view has read the values. `find` lists the objects that an element means.
void LitReadTakenAlong(CLitView& view, const platform::XmlElement& values,
                       const std::function<std::vector<CLitModifiable*>(const QString&)>& find);
/// @}
