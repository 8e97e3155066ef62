#include "Fennix/forms/LitLinkForm.h"

#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "platform/Registry.h"

using LinkForm = LitValueForm<CLitLink>;

void LinkForm::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                        const CLitLink& value) {
    const platform::XmlElement element = XmlAppendElement(parent, property.GetXmlName().view());
    const QString file = GetLinkedFile(value);
    const bool comesAlong = value.m_bResourcePack && !LitWrittenFiles::IsLeftOut(file);
    const QString name =
        comesAlong ? LitWrittenFiles::Write(file) : LitWrittenFiles::NameOutside(file);
    element.setAttribute("Value", value.m_strValue.chopped(file.size()) + name);
    element.setAttribute("AutoLink", value.m_bAutoLink ? "1" : "0");
    element.setAttribute("ResourcePack", value.m_bResourcePack ? "1" : "0");
}

bool LinkForm::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                       CLitLink& value) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    value.m_strValue = XmlGetAttribute(element, "Value");
    value.m_bAutoLink = XmlGetAttribute(element, "AutoLink") == u"1";
    value.m_bResourcePack = XmlGetAttribute(element, "ResourcePack") == u"1";
    return true;
}

void LinkForm::SaveToRegistry(const CLitProperty&, const platform::RegistryKey& key,
                              const CLitLink& value) {
    key.setValue(QStringLiteral("Link.Value"), value.m_strValue);
    key.setValue(QStringLiteral("Link.AutoLink"), std::uint32_t(value.m_bAutoLink));
}

bool LinkForm::LoadFromRegistry(CLitProperty&, const platform::RegistryKey& key, CLitLink& value) {
    if (!key.exists()) return true;
    const auto text = key.text(QStringLiteral("Link.Value"));
    const auto autoLink = key.number(QStringLiteral("Link.AutoLink"));
    if (text) value.m_strValue = *text;
    if (autoLink) value.m_bAutoLink = *autoLink != 0;
    return text && autoLink;
}
