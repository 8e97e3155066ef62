#pragma once

#include "platform/Xml.h"

#include <QStringView>

#include <optional>

class CLitActor;

/// Properties whose texts may quote other objects, by "$(target#key)".
inline constexpr QStringView LIT_QUOTING_TEXT = u"Text.String",
                             LIT_QUOTING_TOOL_TIP = u"Actor.ToolTip";

/// Lists what the texts of an object that is copied say of others.
void WriteQuotes(const CLitActor& actor, const platform::XmlElement& list);

/// One of these texts, with what that list says in place of the references whose objects its
/// document lacks. Nothing when it has them all.
std::optional<QString> FillLostQuotes(const CLitActor& actor, QStringView key,
                                      const platform::XmlElement& list);
