/*
 * Writes a point as the attributes "X", "Y" and "Z" of an element and reads it back. The two free
 * functions work on an element that the caller has; the form's methods find or append the
 * property's element around them. One property, known by its id, also carries a "Unit" mark, and a
 * stored value without that mark is scaled by the present paper's extents after reading.
 */
#include "Fennix/forms/LitVectorForm.h"

#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

constexpr std::array<std::string_view, 3> coordinates = {"X", "Y", "Z"};

/// Once held in parts of the paper's size; "Unit" tells that it isn't any more.
bool isOnPaper(const CLitProperty& property) {
    // Looked up at the first call and kept, so that later points cost one comparison of integers.
    static const std::int32_t position = CLitPropIDServer::Instance().GetID(u"Digger.Position");
    return property.GetID() == position;
}

} // namespace

void WriteXmlPoint(const platform::XmlElement& element, const sglVec3f& point) {
    for (int i = 0; i < 3; ++i)
        element.setAttribute(coordinates[std::size_t(i)], FormatExact(point[i]));
}

void ReadXmlPoint(const platform::XmlElement& element, sglVec3f& point) {
    const auto [x, y, z] = element.rawAttributes(coordinates);
    // A null pointer means that the attribute is absent, and the coordinate keeps what the caller
    // put in.
    if (x) point.x = ParseFloatAnyLocale(x);
    if (y) point.y = ParseFloatAnyLocale(y);
    if (z) point.z = ParseFloatAnyLocale(z);
}

void LitValueForm<sglVec3f>::WriteXml(const CLitProperty& property,
                                      const platform::XmlElement& parent, const sglVec3f& value) {
    const platform::XmlElement element = parent.appendElement(property.GetXmlName().view());
    WriteXmlPoint(element, value);
    if (isOnPaper(property)) element.setAttribute("Unit", "1");
}

bool LitValueForm<sglVec3f>::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                                     sglVec3f& value) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    ReadXmlPoint(element, value);
    const bool isStored = LoadingDocumentVersion() >= 0;
    // Without the mark X and Y are fractions of the paper: 0.5 on a horizontal extent of 297
    // becomes 148.5. Z isn't scaled.
    if (isStored && isOnPaper(property) && element.attribute("Unit").isEmpty()) {
        const LitPaperExtents& paper = LitPaperExtents::Current();
        value[0] *= paper.m_fHorizontal;
        value[1] *= paper.m_fVertical;
    }
    return true;
}
