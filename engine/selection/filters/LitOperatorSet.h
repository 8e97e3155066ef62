#pragma once

#include "engine/settings/profiles/LitProfileProperties.h"

#include <map>

class CLitPropOperator;

/// How the conditions of a filter combine. With any other number no object passes.
enum LitFilterMode : std::int32_t { LIT_FILTER_ALL = 0, LIT_FILTER_ANY = 1 };

/// A filter: conditions (CLitPropOperator) and the mode in which they combine. It is a profile, so
/// it can be kept in a file. Several conditions may test the same property.
class CLitOperatorSet : public CLitProfileProperties {
public:
    /// No conditions, LIT_FILTER_ANY.
    CLitOperatorSet();
    CLitOperatorSet(const CLitOperatorSet& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitOperatorSet); }
    CLitOperatorSet* Clone() const override { return new CLitOperatorSet(*this); }

    std::int32_t GetFilterMode() const;
    void SetFilterMode(std::int32_t mode);

    /// In the order in which they were added.
    std::vector<CLitPropOperator*> GetConditions() const;
    /// The last condition on the property of that name, else the plain member.
    CLitProperty* FindPropertyByName(QStringView name) const override;
    /// Removes what FindPropertyByName finds.
    bool RemovePropertyByName(QStringView name);

    /// Both replace the conditions. A condition is read only when its property is a member of the
    /// set, or a user property that the file defines.
    /// @{
    void ReadXml(const platform::XmlElement& element) override;
    void ReadXmlAndPrune(const platform::XmlElement& element,
                         const CLitPropertyContext& context = {}) override;
    /// @}

protected:
    std::int32_t GetMemberID(const CLitProperty& property) const override;

private:
    /// Removes the conditions; returns copies of the remaining members.
    LitRef<CLitPropertySet> BeginReading();
    void ReadConditions(const platform::XmlElement& element, const LitRef<CLitPropertySet>& known);

    // The member ids of conditions by object name, above all ids of property names.
    mutable std::map<QString, std::int32_t> m_conditionIds;
};
