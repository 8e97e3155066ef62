#pragma once

namespace pugi {
class xml_document;
class xml_writer;
} // namespace pugi

namespace platform {

class XmlDocument;
class XmlElement;

/// Appends what another document holds, which is empty then, as text for a file that is written
/// next: nobody finds elements in it any more, but it takes a fraction of their memory.
void appendAsText(const XmlElement& parent, const XmlDocument& other);

/// Writes a document as UTF-8 without line breaks.
void writeXml(const pugi::xml_document& document, pugi::xml_writer& target);

} // namespace platform
