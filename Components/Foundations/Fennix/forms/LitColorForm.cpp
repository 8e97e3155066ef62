#include "Fennix/forms/LitColorForm.h"

#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "platform/Registry.h"

using Form = LitValueForm<CLitColor>;

void Form::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                    const CLitColor& value) {
    const platform::XmlElement element = XmlAppendElement(parent, property.GetXmlName().view());
    XmlSetAttribute(element, "R", value.m_nRed);
    XmlSetAttribute(element, "G", value.m_nGreen);
    XmlSetAttribute(element, "B", value.m_nBlue);
    if (!value.m_bDefined) element.setAttribute("Defined", "0");
}

bool Form::ReadXml(CLitProperty& property, const platform::XmlElement& parent, CLitColor& value) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    constexpr std::array<std::string_view, 4> names = {"R", "G", "B", "Defined"};
    const auto [red, green, blue, defined] = element.rawAttributes(names);
    if (red) value.m_nRed = ParseByte(red);
    if (green) value.m_nGreen = ParseByte(green);
    if (blue) value.m_nBlue = ParseByte(blue);
    value.m_bDefined = !defined || std::string_view(defined) != "0";
    return true;
}

void Form::SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                          const CLitColor& value) {
    key.setValue(property.GetName(), value.GetColorRef());
}

bool Form::LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                            CLitColor& value) {
    const auto packed = key.number(property.GetName());
    if (packed) value.SetColorRef(*packed);
    return packed.has_value();
}
