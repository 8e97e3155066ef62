/*
 * Keeps a list of family styles as a single text, the same in XML and in the registry. ToText and
 * FromText do the conversion for all the form's methods. A missing element or value leaves the
 * list alone and gives false, while a text that is found replaces the whole list.
 */
#include "engine/settings/document/LitPairFamilyGroupType.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"

#include "platform/Registry.h"
#include "platform/Xml.h"

#include <QStringList>

namespace {

// The list must hold no null, as each pair is dereferenced.
QString ToText(const CLitFamilyStyleList& list) {
    QString text;
    for (const LitRef<CLitPairFamilyGroupType>& pair : list)
        text += QString::number(pair->m_nGroupType) + ':' + pair->m_strStyleName + ';';
    return text;
}

// "3:Pipes;12:Valves;" is split into "3:Pipes" and "12:Valves". In the first the colon is at 1, so
// the name starts at 2. Only the first colon separates; later ones belong to the name.
void FromText(const QString& text, CLitFamilyStyleList& list) {
    list.Clear();
    for (const QString& piece : text.split(';', Qt::SkipEmptyParts))
        // Without a colon, the index of what follows it is 0.
        list.AddUnique(LitMake<CLitPairFamilyGroupType>(ParseInteger(piece),
                                                        piece.mid(piece.indexOf(':') + 1)));
}

} // namespace

using Form = LitValueForm<CLitFamilyStyleList>;

void Form::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                    const CLitFamilyStyleList& list) {
    const platform::XmlElement element = parent.appendElement(property.GetName());
    // An empty list still leaves an element, which clears the list when it is read.
    if (!list.IsEmpty()) element.setText(ToText(list));
}

bool Form::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                   CLitFamilyStyleList& list) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (element) FromText(element.text(), list);
    return bool(element);
}

void Form::SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                          const CLitFamilyStyleList& list) {
    key.setValue(property.GetName(), ToText(list));
}

bool Form::LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                            CLitFamilyStyleList& list) {
    const std::optional<QString> text = key.text(property.GetName());
    if (text) FromText(*text, list);
    return text.has_value();
}

// The order counts: "1:A;2:B;" differs from "2:B;1:A;".
bool Form::IsEqual(const CLitFamilyStyleList& a, const CLitFamilyStyleList& b) {
    return ToText(a) == ToText(b);
}
