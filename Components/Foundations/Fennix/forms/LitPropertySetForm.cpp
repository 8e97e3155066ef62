#include "Fennix/forms/LitPropertySetForm.h"

#include "Fennix/property/LitPropertySet.h"
#include "platform/Xml.h"

using Form = LitValueForm<LitRef<CLitPropertySet>>;

void Form::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                    const Set& set) {
    if (set) set->WriteXml(parent.appendElement(property.GetXmlName().view()));
}

bool Form::ReadXml(CLitProperty& property, const platform::XmlElement& parent, Set& set) {
    const platform::XmlElement element =
        property.GetFlags() & LIT_PROP_OWN_ELEMENT ? parent.child(property.GetXmlName()) : parent;
    if (!set || !element) return false;
    set->ReadXml(element);
    return true;
}
