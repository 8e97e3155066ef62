/*
 * Copies, compares and stores string properties and the two path kinds built on them. Each level
 * calls the one below and adds its own part: the text flags, then the description, which goes into
 * an attribute of the element that the base class writes.
 */
#include "Fennix/property/LitPropString.h"

#include "platform/Xml.h"

CLitPropString::~CLitPropString() = default;

void CLitPropString::CopyString(const CLitPropString& source) {
    CopyFrom(source);
    SetMultiLine(source.IsMultiLine());
    SetLinkedText(source.IsLinkedText());
}

bool CLitPropString::IsSameString(const CLitPropString& other) const {
    return IsSameValue(other) && IsMultiLine() == other.IsMultiLine() &&
           IsLinkedText() == other.IsLinkedText();
}

CLitPropPath::~CLitPropPath() = default;

CLitPropDataPath::~CLitPropDataPath() = default;

// Counts two bytes for each UTF-16 unit and two for the terminator: a description of 3 units adds
// 8.
std::size_t CLitPropDataPath::GetMemoryUsage() const {
    return CLitPropPath::GetMemoryUsage() + std::size_t(2 * m_description.size() + 2);
}

void CLitPropDataPath::CopyDataPath(const CLitPropDataPath& source) {
    CopyString(source);
    m_description = source.m_description;
}

// The check must come first: an unsaved path appends no element, and the description would land on
// an earlier one of the same name.
void CLitPropDataPath::WriteXml(const platform::XmlElement& parent) const {
    if (!ShouldSave()) return;
    CLitPropPath::WriteXml(parent);
    // A list may hold several paths of one name: the element just written is the last.
    const std::vector<platform::XmlElement> elements = parent.children(GetName());
    if (!elements.empty()) elements.back().setAttribute("Description", m_description);
}

bool CLitPropDataPath::ReadXml(const platform::XmlElement& parent,
                               const CLitPropertyContext& context) {
    if (!ShouldSave()) return false;
    const bool read = CLitPropPath::ReadXml(parent, context);
    const platform::XmlElement element = parent.child(GetXmlName());
    if (!element) return false;
    m_description = element.attribute("Description");
    return read;
}
