#include "Fennix/forms/LitPropertySetForm.h"

#include "Fennix/property/LitPropertySet.h"
#include "platform/Xml.h"

using PropertySetForm = LitValueForm<LitRef<CLitPropertySet>>;

void PropertySetForm::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                               const LitRef<CLitPropertySet>& set) {
    if (set) set->WriteXml(parent.appendElement(property.GetXmlName().view()));
}

bool PropertySetForm::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                              LitRef<CLitPropertySet>& set) {
    const platform::XmlElement element =
        property.GetFlags() & LIT_PROP_OWN_ELEMENT ? parent.child(property.GetXmlName()) : parent;
    if (!set || !element) return false;
    set->ReadXml(element);
    return true;
}
