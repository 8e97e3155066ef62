#include "Fennix/forms/LitLogFontForm.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"

using LogFontForm = LitValueForm<CLitLogFont>;

namespace {

/// Visits the numbers that come before the face name in the alphabet, then those after it.
template <class Font, class Visit>
void visitBeforeFaceName(Font& font, const Visit& visit) {
    visit("CharSet", font.charSet);
    visit("ClipPrecision", font.clipPrecision);
    visit("Escapement", font.escapement);
}
template <class Font, class Visit>
void visitAfterFaceName(Font& font, const Visit& visit) {
    visit("Height", font.height);
    visit("Italic", font.italic);
    visit("Orientation", font.orientation);
    visit("OutPrecision", font.outPrecision);
    visit("PitchAndFamily", font.pitchAndFamily);
    visit("Quality", font.quality);
    visit("StrikeOut", font.strikeOut);
    visit("Underline", font.underline);
    visit("Weight", font.weight);
    visit("Width", font.width);
}

} // namespace

void LogFontForm::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                           const CLitLogFont& value) {
    const platform::XmlElement element = XmlAppendElement(parent, property.GetXmlName().view());
    const auto write = [&element](const char* name, std::int32_t number) {
        XmlSetAttribute(element, name, number);
    };
    visitBeforeFaceName(value.m_Font, write);
    element.setAttribute("FaceName", value.m_Font.faceName);
    visitAfterFaceName(value.m_Font, write);
}

bool LogFontForm::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                          CLitLogFont& value) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    const auto read = [&element]<class Number>(const char* name, Number& number) {
        number = Number(XmlGetIntAttribute(element, name));
    };
    visitBeforeFaceName(value.m_Font, read);
    value.m_Font.faceName = XmlGetAttribute(element, "FaceName").left(LitLogFont::kFaceNameLength);
    visitAfterFaceName(value.m_Font, read);
    return true;
}
