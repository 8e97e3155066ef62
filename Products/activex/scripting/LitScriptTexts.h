#pragma once

#include "platform/Xml.h"

#include <QString>

class CLitPropertySet;
class CLitSelection;
class CLitVornic;
class CLitVornicAPI;

/// The document that a script has passed: as a text, or as the name of a file, which is found like
/// the other files of its page. Its document element is empty when it can't be read. Other scripts
/// may change the document while a file is fetched: whoever has objects by then holds them.
platform::XmlDocument ReadScriptText(const CLitVornicAPI& api, const QString& textOrName);

/// All properties, also those that documents don't store.
QString WritePropertyText(const CLitPropertySet& properties);

/// Adds an object of these names in place of one that selections can't hold.
void AddStandIn(CLitSelection& selection, CLitVornic& core, const QString& ident,
                const QString& name);
