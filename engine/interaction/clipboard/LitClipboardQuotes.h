#pragma once

#include "platform/Xml.h"

class CLitText;

/// Lists what a label that is copied says of other objects, by "$(target#key)".
void WriteQuotes(const CLitText& text, const platform::XmlElement& list);

/// The label's string, with what that list says in place of the references whose objects its
/// document lacks.
QString FillLostQuotes(const CLitText& text, const platform::XmlElement& list);
