#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/selection/LitPropertyMap.h"

#include <cstdint>
#include <set>

class CLitModifiable;

/// The properties of the set, and those that only change together with them: a link goes with the
/// name of what it shows, a look with whether somebody has given it.
std::set<std::int32_t> LitListWithCompanions(const CLitPropertySet& values);

/// Changes the neutral values of objects; their present ones stay.
class CLitCmdChangeNeutralProperties : public CLitCommand {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeNeutralProperties); }
    std::size_t GetMemoryUsage() const override;

    /// Each object gets the values of the set for properties that it has. Objects without neutral
    /// values stay as they are.
    void SetValues(const std::vector<CLitModifiable*>& objects, const CLitPropertySet* values);
    /// Their present values become the neutral ones.
    void SetPresentValues(const std::vector<CLitModifiable*>& objects);

    bool Apply() override;
    bool Swap() override;
    /// The present values are taken down together with the new ones.
    void Capture() override {}

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    LitValue<CLitPropertyMap> m_target;
    LitValue<CLitPropertyMap> m_before;
};
