#include "engine/settings/profiles/LitProfileProperties.h"

#include "engine/settings/profiles/LitProfileManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include "platform/Xml.h"

namespace {

/// What the profile says of itself: neither animated nor offered as a choice.
template <class Property>
void SetNote(CLitPropertySet& set, std::int32_t id, const typename Property::ValueType& value) {
    LitRef<Property> property(set.Find<Property>(id));
    if (!property) {
        property = LitMake<Property>(id);
        property->SetAnimatable(false);
        property->SetVisible(false);
    }
    property->SetValue(value);
    set.SetProperty(property);
}

std::int32_t ModifiableID() {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Profile.Modifiable");
    return id;
}
std::int32_t AssociatedFileID() {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Profile.AssociatedFile");
    return id;
}

} // namespace

CLitProfileProperties::CLitProfileProperties() {
    SetModifiable(true);
    SetAssociatedFile({});
}

CLitProfileProperties::CLitProfileProperties(const CLitProfileProperties& other)
    : CLitObject(), CLitPropertySet() {
    CLitProfileProperties::CopyFrom(other);
}

CLitProfileProperties::~CLitProfileProperties() = default;

CLitProfileProperties* CLitProfileProperties::Clone() const {
    return new CLitProfileProperties(*this);
}

void CLitProfileProperties::CopyFrom(const CLitProfileProperties& source) {
    if (&source == this) return;
    m_pOwner = source.m_pOwner;
    CLitPropertySet::Assign(source);
    if (HasProperty(ModifiableID())) SetModifiable(true);
}

bool CLitProfileProperties::IsModifiable() const {
    const auto* const property = Find<CLitProp<bool>>(ModifiableID());
    return !property || property->GetValue();
}
void CLitProfileProperties::SetModifiable(bool on) {
    SetNote<CLitProp<bool>>(*this, ModifiableID(), on);
}

void CLitProfileProperties::SetAssociatedFile(const QString& file) {
    SetNote<CLitPropString>(*this, AssociatedFileID(), file);
}

void CLitProfileProperties::WriteXml(const platform::XmlElement& element) const {
    if (m_pOwner) m_pOwner->WriteDefinitionsXml(element);
    CLitPropertySet::WriteXml(element);
}

void CLitProfileProperties::ReadXml(const platform::XmlElement& element) {
    ReadDefinitions(element);
    CLitPropertySet::ReadXml(element);
    RenewProperties();
}

void CLitProfileProperties::ReadXmlAndPrune(const platform::XmlElement& element,
                                            const CLitPropertyContext& context) {
    ReadDefinitions(element);
    CLitPropertySet::ReadXmlAndPrune(element, context);
    RenewProperties();
}

void CLitProfileProperties::ReadDefinitions(const platform::XmlElement& element) {
    const platform::XmlElement definitions = m_pOwner ? element.child("Server") : element;
    if (!m_pOwner || !definitions || !m_pOwner->ReadDefinitionsXml(definitions)) return;
    LitValue<CLitPropertySet> found;
    m_pOwner->CollectObjectMetaProperties(element, *found);
    std::vector<CLitProperty*> properties;
    found->GetProperties(properties);
    for (CLitProperty* property : properties)
        AddProperty(LitRef(property));
}

void CLitProfileProperties::RenewProperties() {
    const CLitPropertySet copy(*this);
    CLitPropertySet::Assign(copy);
}
