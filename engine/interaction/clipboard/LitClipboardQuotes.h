#pragma once

#include "platform/Xml.h"

#include <optional>

class CLitActor;

/// Lists what a text that is copied says of other objects, by "$(target#key)".
void WriteQuotes(const CLitActor& text, const platform::XmlElement& list);

/// The text's string, with what that list says in place of the references whose objects its
/// document lacks. Nothing when it has them all.
std::optional<QString> FillLostQuotes(const CLitActor& text, const platform::XmlElement& list);
