#include "engine/selection/filters/LitPropOperator.h"

#include "engine/geometry/LitNewId.h"

#include "platform/Xml.h"

CLitPropOperator::CLitPropOperator(QStringView name) : CLitMultiProperty(name) {
    CLitObject::SetName(NewIdString());
}

CLitPropOperator::CLitPropOperator(const CLitPropOperator& other)
    : CLitMultiProperty(other), m_operator(other.m_operator), m_context(other.m_context) {
    CLitObject::SetName(other.CLitObject::GetName());
}

LitRef<CLitPropOperator> CLitPropOperator::Create(const LitRef<CLitProperty>& reference,
                                                  std::int32_t kind) {
    const LitRef<CLitOperator> operation = CLitOperator::CreateForProperty(reference.get(), kind);
    if (!operation) return nullptr;
    operation->SetOperand(CLitOperator::LIT_REFERENCE, reference);
    const auto condition = LitMake<CLitPropOperator>(reference->GetName());
    condition->SetWrapped(reference);
    condition->SetOperation(operation);
    return condition;
}

void CLitPropOperator::WriteXml(const platform::XmlElement& parent) const {
    if (m_operator) m_operator->SaveXml(parent);
}

bool CLitPropOperator::ReadXml(const platform::XmlElement& element, const CLitPropertyContext&) {
    const LitRef<CLitOperator> operation = CLitOperator::CreateByType(element.attribute("Type"));
    if (!operation || !operation->LoadXml(element, m_context.get())) return false;
    m_operator = operation;
    SetWrapped(operation->GetOperand(CLitOperator::LIT_REFERENCE));
    return true;
}
