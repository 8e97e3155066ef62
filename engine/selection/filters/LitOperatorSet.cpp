#include "engine/selection/filters/LitOperatorSet.h"

#include "engine/selection/filters/LitPropOperator.h"
#include "engine/settings/profiles/LitProfileManager.h"
#include "Fennix/property/LitPropEnum.h"

#include "platform/Xml.h"

namespace {

constexpr QStringView FILTER_MODE_KEY = u"Filter.Mode";
constexpr std::int32_t FIRST_CONDITION_ID = 1 << 30;

} // namespace

CLitOperatorSet::CLitOperatorSet() { SetFilterMode(LIT_FILTER_ANY); }

// The members are copied here, where GetMemberID is already this class's.
CLitOperatorSet::CLitOperatorSet(const CLitOperatorSet& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties() {
    CLitProfileProperties::CopyFrom(other);
}

std::int32_t CLitOperatorSet::GetMemberID(const CLitProperty& property) const {
    if (!dynamic_cast<const CLitPropOperator*>(&property)) return property.GetNameID();
    const std::int32_t next = FIRST_CONDITION_ID + std::int32_t(m_conditionIds.size());
    return m_conditionIds.try_emplace(property.CLitObject::GetName(), next).first->second;
}

std::int32_t CLitOperatorSet::GetFilterMode() const {
    const auto* const mode = Find<CLitPropEnum>(FILTER_MODE_KEY);
    return mode ? std::int32_t(mode->GetValue()) : LIT_FILTER_ANY;
}

void CLitOperatorSet::SetFilterMode(std::int32_t mode) {
    const auto property = LitMake<CLitPropEnum>(FILTER_MODE_KEY);
    property->SetAnimatable(false);
    property->SetVisible(false);
    property->SetValue(std::uint32_t(mode));
    SetProperty(property);
}

std::vector<CLitPropOperator*> CLitOperatorSet::GetConditions() const {
    std::vector<CLitProperty*> members;
    GetProperties(members);
    std::vector<CLitPropOperator*> conditions;
    for (CLitProperty* const member : members)
        if (auto* const condition = dynamic_cast<CLitPropOperator*>(member))
            conditions.push_back(condition);
    return conditions;
}

CLitProperty* CLitOperatorSet::FindPropertyByName(QStringView name) const {
    CLitProperty* found = CLitProfileProperties::FindPropertyByName(name);
    for (CLitPropOperator* const condition : GetConditions())
        if (condition->GetName() == name) found = condition;
    return found;
}

bool CLitOperatorSet::RemovePropertyByName(QStringView name) {
    const CLitProperty* const member = FindPropertyByName(name);
    return member && RemoveProperty(GetMemberID(*member));
}

void CLitOperatorSet::ReadXml(const platform::XmlElement& element) {
    const LitRef<CLitPropertySet> known = BeginReading();
    CLitProfileProperties::ReadXml(element);
    ReadConditions(element, known);
}

void CLitOperatorSet::ReadXmlAndPrune(const platform::XmlElement& element,
                                      const CLitPropertyContext& context) {
    const LitRef<CLitPropertySet> known = BeginReading();
    CLitProfileProperties::ReadXmlAndPrune(element, context);
    ReadConditions(element, known);
}

LitRef<CLitPropertySet> CLitOperatorSet::BeginReading() {
    const auto known = LitMake<CLitPropertySet>();
    // After reading, a set that isn't pruned must still know the properties of its old conditions.
    for (const CLitPropOperator* const condition : GetConditions()) {
        known->AddProperty(condition->GetWrapped());
        RemoveProperty(GetMemberID(*condition));
    }
    m_conditionIds.clear();
    known->Merge(CLitPropertySet(*this));
    return known;
}

void CLitOperatorSet::ReadConditions(const platform::XmlElement& element,
                                     const LitRef<CLitPropertySet>& known) {
    for (const platform::XmlElement& child : element) {
        if (!child.isElement() || !child.baseName().startsWith(u"Operator")) continue;
        if (GetOwner()) GetOwner()->CollectObjectMetaProperties(child, *known);
        const auto condition = LitMake<CLitPropOperator>();
        condition->SetContext(known);
        if (condition->ReadXml(child)) AddProperty(condition);
    }
}
