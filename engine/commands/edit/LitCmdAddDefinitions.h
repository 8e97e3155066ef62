#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/meta/LitMetaPropertyManager.h"

class CLitVornic;

/// Objects that come from another document bring the definitions of their user properties along:
/// this adds those of names that are new here.
class CLitCmdAddDefinitions : public CLitCommand {
public:
    /// From a list that was written as below. `others` receives the definitions by whose names
    /// something else is meant here.
    CLitCmdAddDefinitions(CLitVornic& core, const platform::XmlElement& list,
                          CLitMetaPropertyManager::Definitions& others);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdAddDefinitions); }

    /// Appends those definitions to the list by which there are values in the element, or below it.
    static void WriteUsed(const CLitVornic& core, const platform::XmlElement& element,
                          const platform::XmlElement& list);

    bool IsEmpty() const { return m_definitions.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    CLitVornic& m_core;
    CLitMetaPropertyManager::Definitions m_definitions;
    bool m_bAdds = true;
};
