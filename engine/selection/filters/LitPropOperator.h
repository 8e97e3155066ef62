#pragma once

#include "engine/selection/filters/LitMultiProperty.h"
#include "engine/selection/filters/LitOperator.h"
#include "Fennix/property/LitPropertySet.h"

/// A condition as a member of a filter: an operator, and as wrapped property its reference value.
/// Its object name, which copies keep, tells it from other conditions on the same property.
class CLitPropOperator : public CLitMultiProperty {
public:
    explicit CLitPropOperator(QStringView name = u"Unknown");
    /// Shares the operator.
    CLitPropOperator(const CLitPropOperator& other);

    /// A condition that compares with the reference's value; null when values of its class can't be
    /// compared that way.
    static LitRef<CLitPropOperator> Create(const LitRef<CLitProperty>& reference,
                                           std::int32_t kind);

    std::size_t GetObjectSize() const override { return sizeof(CLitPropOperator); }
    CLitPropOperator* Clone() const override { return new CLitPropOperator(*this); }

    CLitOperator* GetOperation() const { return m_operator.get(); }
    void SetOperation(const LitRef<CLitOperator>& operation) { m_operator = operation; }
    /// The properties that a reference value in XML may be; reading fails without them.
    void SetContext(const LitRef<CLitPropertySet>& known) { m_context = known; }

    void SaveToRegistry(const platform::RegistryKey&) const override {}
    bool LoadFromRegistry(const platform::RegistryKey&) override { return true; }
    void WriteXml(const platform::XmlElement& parent) const override;
    /// Reads the "Operator" element itself.
    bool ReadXml(const platform::XmlElement& element,
                 const CLitPropertyContext& context = {}) override;

private:
    LitRef<CLitOperator> m_operator;
    LitRef<CLitPropertySet> m_context;
};
