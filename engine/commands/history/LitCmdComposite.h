#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitCommandInstanceFactory;

/// Several commands that are one step for the user.
class CLitCmdComposite : public CLitCommand {
public:
    /// The factory makes the commands that are read; it isn't owned.
    explicit CLitCmdComposite(CLitCommandInstanceFactory* factory = nullptr)
        : m_pFactory(factory) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdComposite); }
    std::size_t GetMemoryUsage() const override;

    /// Null is ignored.
    void AddCommand(const LitRef<CLitCommand>& command);
    const std::vector<LitRef<CLitCommand>>& GetCommands() const { return m_commands; }
    void SetCommandFactory(CLitCommandInstanceFactory* factory) { m_pFactory = factory; }

    /// All of the commands do that.
    bool KeepsRedo() const override;
    bool IsIndependent() const override;
    /// One of the commands does that.
    bool IsEdit() const override;
    /// All commands, whatever becomes of one of them; true when every one succeeded.
    bool Apply() override;
    /// Reverses the order too, so that the last change is undone first. False, and nothing changes,
    /// when one of the commands can't be undone.
    bool Swap() override;
    void Capture() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    std::vector<LitRef<CLitCommand>> m_commands;
    CLitCommandInstanceFactory* m_pFactory;
};
