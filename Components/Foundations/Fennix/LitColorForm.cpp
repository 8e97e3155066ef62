#include "Fennix/LitColorForm.h"

#include "Fennix/LitProperty.h"
#include "Fennix/LitXml.h"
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
    const auto read = [&element](const char* name, std::uint8_t& component) {
        if (const char* text = element.rawAttribute(name))
            component = std::uint8_t(ParseInteger(std::string_view(text)));
    };
    read("R", value.m_nRed);
    read("G", value.m_nGreen);
    read("B", value.m_nBlue);
    const char* defined = element.rawAttribute("Defined");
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
